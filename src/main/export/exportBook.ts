import { mkdir, realpath, rm, stat } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import type { Manifest } from '../../shared/book/types.ts';
import type { ExportFormat, ExportResult } from '../../shared/export/types.ts';
import { exists, isMissing, makeFoldersTo } from '../disk.ts';
import { extendedName } from '../fittingName.ts';
import { codeOf, LibraryError } from '../libraryError.ts';
import { type TypesetJob, typeset } from '../pdf/threads/typesetJob.ts';
import { removeCutOffWrites, writeFileAtomic } from '../textFile/index.ts';
import type { ExportOptions } from './exportOptions.ts';
import { makeBook } from './makeBook.ts';
import type { Pieces } from './packed.ts';

/** What an export met, for the writer. */
export type ExportNotices = Omit<
  ExportResult,
  'canceled' | 'file' | 'pcn' | 'pcnReused' | 'indexWanted' | 'indexMissing'
>;

/** Writes a book to a file, and tells what the writer should know of it. `texts` has the chapters by id. */
export async function exportBook(
  m: Manifest,
  texts: Record<string, string>,
  format: ExportFormat,
  filePath: string,
  options: ExportOptions,
): Promise<ExportNotices> {
  if (format === 'pdf') return exportPdf(m, texts, filePath, options);
  if (format === 'md') return exportMarkdown(m, texts, filePath, options);
  const { data, ...notices } = await makeBook(m, texts, format, options);
  await writeExport(filePath, data);
  return notices;
}

async function exportPdf(
  m: Manifest,
  texts: Record<string, string>,
  filePath: string,
  { pdf, bookDir = '', pcn, coverPath, indexTerms, notes, banner, refs, onProgress, signal, isPassing }: ExportOptions,
): Promise<ExportNotices> {
  const context: TypesetJob['context'] = {
    ...{ pcn: pcn ?? '', coverPath: coverPath ?? null, imageDir: bookDir, notes: notes ?? null, refs: refs ?? null },
    indexTerms: indexTerms ?? null,
    banner: banner ? { text: banner.text, url: banner.url } : null,
  };
  const job = { manifest: m, texts, options: pdf ?? m.pdf, context };
  const { buffer, inside: _, trim: __, ...notices } = await typeset('pdf', job, { onProgress, signal });
  // The last moment at which a build can be stopped.
  onProgress?.(0.99, 'save');
  await writeExport(filePath, buffer, !isPassing);
  return notices;
}

/** A Markdown file has its pictures in a folder beside it, which is named after it. */
async function exportMarkdown(
  m: Manifest,
  texts: Record<string, string>,
  filePath: string,
  options: ExportOptions,
): Promise<ExportNotices> {
  const { dir, name } = parse(filePath);
  const imageFolder = extendedName(name, '_images');
  const made = await makeBook(m, texts, 'md', { ...options, imagePrefix: `${imageFolder}/` });
  const { data, beside = new Map<string, Uint8Array>(), missingImages } = made;
  const folder = join(dir, imageFolder);
  const isNew = !(await exists(folder));
  try {
    await mkdir(dir, { recursive: true });
    for (const [path, bytes] of beside) {
      const picture = join(folder, path);
      await makeFoldersTo(picture, dir); // one by one: only so does a write-protected disk say what it is
      await writeFileAtomic(picture, bytes);
    }
    await replaceExport(filePath, data);
  } catch (error) {
    if (isNew) await rm(folder, { recursive: true, force: true }).catch(() => {});
    throw notWritten(filePath, error);
  }
  return { missingImages, imageFolder: beside.size > 0 ? imageFolder : null };
}

const HELD = new Set(['EBUSY', 'EPERM', 'EACCES']);

function notWritten(file: string, error: unknown): unknown {
  const failure = `Could not write "${basename(file)}"`;
  if (HELD.has(codeOf(error)))
    return new LibraryError('IO', `${failure}. If it is open in another program, close it and try again.`);
  if (isMissing(error))
    return new LibraryError('IO', `${failure}, because its folder no longer exists. Choose another one.`);
  return error;
}

/** Puts a finished export in its place. When that fails, what was there stays as it was. */
const writeExport = (file: string, data: Uint8Array | Pieces, flush = true): Promise<void> =>
  replaceExport(file, data, flush).catch((error) => {
    throw notWritten(file, error);
  });

/**
 * A link stays one: the writer expects the book where it leads. A write-protected file stays, too, though a Linux system
 * lets another one take its place.
 */
async function replaceExport(file: string, data: Uint8Array | Pieces, flush = true): Promise<void> {
  const target = await realpath(file).catch(() => file);
  const old = await stat(target).catch(() => null);
  if (old?.isFile() && !(old.mode & 0o222))
    throw new LibraryError(
      'IO',
      `"${basename(file)}" is write-protected, so it was not replaced. Choose another name.`,
    );
  await writeFileAtomic(target, data, { flush });
  await removeCutOffWrites(target); // half a book, where the program was killed
}
