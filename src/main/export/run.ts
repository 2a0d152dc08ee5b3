import { basename, dirname, join } from 'node:path';
import { DOC_PAGE_SIZES, docPage } from '../../shared/book/docPages.ts';
import { allChapters } from '../../shared/book/structure/index.ts';
import { textOf } from '../../shared/book/values.ts';
import { backupName } from '../../shared/export/formats.ts';
import {
  type Canceled,
  type ExportFormat,
  type ExportRequest,
  type ExportResult,
  FORMATS,
} from '../../shared/export/types.ts';
import type { FileType } from '../../shell/index.ts';
import { asWriting, type Program } from '../app/program.ts';
import { isThere } from '../disk.ts';
import { requireAllRead } from '../library/index.ts';
import { LibraryError, messageOf } from '../libraryError.ts';
import { logFailure } from '../log.ts';
import { documentsDir, samePath } from '../settings/paths.ts';
import { controlNumber, exportName, isSameNumber, type NumberedBook } from './controlNumber.ts';
import { exportBook } from './exportBook.ts';
import { PDF_CANCELED, type PdfBuilds } from './pdfBuilds.ts';
import { pdfDefaults } from './preview.ts';
import { printedBook } from './printedBook.ts';

const FILE_TYPES: Record<ExportFormat, FileType> = {
  docx: { name: 'Word document', extensions: ['docx'] },
  odt: { name: 'OpenDocument text', extensions: ['odt'] },
  md: { name: 'Markdown', extensions: ['md'] },
  txt: { name: 'Plain text', extensions: ['txt'] },
  pdf: { name: 'PDF (print-ready)', extensions: ['pdf'] },
  epub: { name: 'EPUB e-book', extensions: ['epub'] },
};

/** Formats whose options belong to the bookshelf; those of PDFs and e-books are the book's own. */
const isManuscript = (format: ExportFormat): boolean => format !== 'pdf' && format !== 'epub';

/**
 * Exports a book as the dialog asks for it, and remembers the writer's choices. What makes an export impossible comes up
 * before they are asked for a file.
 */
export async function runExport(
  program: Program,
  builds: PdfBuilds,
  id: string,
  format: ExportFormat,
  request: ExportRequest,
): Promise<ExportResult | Canceled> {
  if (!FORMATS.includes(format)) throw new Error('Unknown export format');
  const { library } = program;
  if (format === 'pdf' && request.pdf) await library.updateMeta(id, { pdf: request.pdf });
  if (format === 'epub' && request.epub) await library.updateMeta(id, { epub: request.epub });
  takeChoices(program, format, request);

  const book = await controlNumber(library, id);
  const { manifest, issued } = book;
  requireAllRead(manifest, book.unread);
  if (issued && !issued.pcn)
    throw new LibraryError(
      'NO_PCN',
      'This book uses a fixed Publisher Control Number, but none has been entered. Add it in Book details → Copyright page, or switch the number off.',
    );

  const file = request.filePath || (await askForFile(program, book, format, request.backupDate));
  if (!file) return { canceled: true };
  if (format === 'md') await keepFromBooks(program, file);
  if (isManuscript(format) && typeof request.banner === 'boolean') program.settings.exportBanner = request.banner;

  return asWriting(program, makeFile(program, builds, id, { book, format, request, file }));
}

interface ChosenExport {
  book: NumberedBook;
  format: ExportFormat;
  request: ExportRequest;
  file: string;
}

async function makeFile(
  program: Program,
  builds: PdfBuilds,
  id: string,
  { book, format, request, file }: ChosenExport,
): Promise<ExportResult | Canceled> {
  const { library } = program;
  const { manifest, issued, hash } = book;
  const index = format === 'pdf' && pdfDefaults(manifest).index.enabled ? await library.readIndex(id) : undefined;
  const build = format === 'pdf' ? builds.start(id, request.buildToken) : undefined;
  try {
    const printed = await printedBook(program, id, book, format, request);
    const notices = await exportBook(printed.manifest, printed.texts, format, file, {
      ...printed.options,
      indexTerms: index?.terms ?? null,
      ...(build && { onProgress: build.onProgress, signal: build.signal }),
    });
    if (issued) await library.recordPcn(id, issued, format, file, hash).catch((error) => notRecorded(file, error));
    await rememberPlace(program, format, file);
    return {
      file,
      pcn: issued?.pcn ?? '',
      pcnReused: isSameNumber(book),
      indexWanted: index !== undefined,
      indexMissing: index !== undefined && !index?.terms?.length && canMakeIndex(program),
      ...notices,
      ...printed.notices,
    };
  } catch (error) {
    if (error === PDF_CANCELED) return { canceled: true };
    throw error;
  } finally {
    build?.done();
  }
}

/** Whether there is a service that would make an index: without one, a writer who misses it has nothing to press. */
const canMakeIndex = ({ settings }: Program): boolean =>
  Object.values(settings.providers).some(({ apiKey }) => apiKey.trim() !== '');

/** Puts the writer's choices for manuscripts and texts in force; they are saved with the export. */
function takeChoices({ settings }: Program, format: ExportFormat, { sceneBreaks, docPage: page }: ExportRequest): void {
  if (!isManuscript(format)) return;
  if (sceneBreaks) settings.exportSceneBreaks = sceneBreaks === 'escaped' ? 'escaped' : 'standard';
  const hasPages = format === 'docx' || format === 'odt';
  if (hasPages && DOC_PAGE_SIZES.some((size) => size.id === page)) settings.exportDocPage = docPage(page).id;
}

/** Refuses a place where a Markdown file would become a chapter or a book, or replace a chapter. */
async function keepFromBooks({ library, settings }: Program, file: string): Promise<void> {
  const folder = dirname(file);
  const refuse = (reason: string): never => {
    throw new LibraryError('AMONG_CHAPTERS', `${reason} Choose another folder.`);
  };
  if (/^chapters$/i.test(basename(folder)) && (await isThere(join(folder, '../book.json'))))
    refuse('That folder holds the chapters of a book, and the exported file would become one of them.');
  if (await isThere(join(folder, 'book.json'))) {
    const chapters = allChapters(await library.readManifest(folder));
    if (chapters.some(({ chapter }) => samePath(join(folder, chapter.file), file)))
      refuse(`"${basename(file)}" is a chapter of the book in that folder, so it was not replaced.`);
  } else if (samePath(dirname(folder), settings.libraryPath))
    refuse('That folder is on the bookshelf, and the exported file would make it a book of its own.');
}

async function askForFile(
  { desktop, settings }: Program,
  { manifest, issued }: NumberedBook,
  format: ExportFormat,
  backupDate = '',
): Promise<string | undefined> {
  const name = exportName(manifest, issued?.pcn ?? '', format);
  const isBackup = /^\d{4}-\d\d-\d\d$/.test(backupDate);
  const [file] = await desktop.showDialog({
    kind: 'save',
    title: `Export "${textOf(manifest.title)}"`,
    at: join(settings.lastExportDir || documentsDir(), isBackup ? backupName(name, backupDate) : name),
    types: [FILE_TYPES[format]],
  });
  return file;
}

function notRecorded(file: string, error: unknown): never {
  throw new LibraryError(
    'PCN_NOT_KEPT',
    `"${basename(file)}" was written, but its Publisher Control Number could not be noted in the book, so the next export may get the same one. ${messageOf(error)}`,
  );
}

/** The next export begins where this one ended. It has come about, whatever becomes of the settings. */
async function rememberPlace({ settings, stores }: Program, format: ExportFormat, file: string): Promise<void> {
  settings.lastExportDir = dirname(file);
  settings.lastExportFormat = format;
  await stores.saveSettings(settings).catch((error) => logFailure('export:run', error));
}
