import { basename } from 'node:path';
import type { Manifest } from '../../shared/book/types.ts';
import type { ExportFormat, ExportResult } from '../../shared/export/types.ts';
import { codeOf, LibraryError } from '../libraryError.ts';
import { typeset } from '../pdf/threads/typesetJob.ts';
import { writeFileAtomic } from '../textFile/write.ts';
import type { ExportOptions } from './exportOptions.ts';

/** What an export met, for the writer. */
export type ExportNotices = Omit<
  ExportResult,
  'canceled' | 'file' | 'pcn' | 'pcnReused' | 'indexWanted' | 'indexMissing'
>;

/** Writes a book to a file, and tells what the writer should know of it. */
export async function exportBook(
  m: Manifest,
  texts: Record<string, string>,
  format: ExportFormat,
  filePath: string,
  options: ExportOptions,
): Promise<ExportNotices> {
  if (format === 'pdf') return exportPdf(m, texts, filePath, options);
  throw new LibraryError('NOT_BUILT', `Exporting as ${format} is not part of this version yet.`);
}

async function exportPdf(
  m: Manifest,
  texts: Record<string, string>,
  filePath: string,
  options: ExportOptions,
): Promise<ExportNotices> {
  const { pcn = '', coverPath = null, indexTerms = null, bookDir = '', notes = null, banner, onProgress } = options;
  const context = {
    pcn,
    coverPath,
    indexTerms,
    imageDir: bookDir,
    notes,
    banner: banner ? { text: banner.text, url: banner.url } : null,
  };
  const job = { manifest: m, texts, options: options.pdf ?? m.pdf, context };
  const { buffer, inside: _, trim: __, ...notices } = await typeset('pdf', job, onProgress && { onProgress });
  // The last moment at which a build can be stopped.
  onProgress?.(0.99, 'save');
  await writeExport(filePath, buffer);
  return notices;
}

const HELD = new Set(['EBUSY', 'EPERM', 'EACCES']);

/** Puts a finished export in its place. When that fails, what was there stays as it was. */
export async function writeExport(file: string, data: string | Uint8Array): Promise<void> {
  try {
    await writeFileAtomic(file, data);
  } catch (error) {
    if (!HELD.has(codeOf(error))) throw error;
    throw new LibraryError(
      'IO',
      `Could not write "${basename(file)}". If it is open in another program, close it and try again.`,
    );
  }
}
