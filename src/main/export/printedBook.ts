import { openNotes } from '../../shared/book/comments.ts';
import { docPage } from '../../shared/book/docPages.ts';
import { mergeEpubOptions } from '../../shared/book/epubOptions.ts';
import type { EpubOptions, Manifest } from '../../shared/book/types.ts';
import type { EpubSize, ExportFormat, ExportRequest, ExportResult } from '../../shared/export/types.ts';
import type { Program } from '../app/program.ts';
import { exportReferences } from '../references/exportReferences.ts';
import { leftOutReferences } from '../references/leftOut.ts';
import { loadBanner } from './banner.ts';
import { controlNumber, type NumberedBook } from './controlNumber.ts';
import { type ExportOptions, epubExportOptions } from './exportOptions.ts';
import { makeBook } from './makeBook.ts';
import { pdfDefaults } from './preview.ts';
import { seriesTextFor, withSeriesPage } from './series.ts';

export interface PrintedBook {
  manifest: Manifest;
  texts: Record<string, string>;
  options: ExportOptions;
  /** What its text cites or notes that does not print as the writer expects; only what there is. */
  notices: Pick<ExportResult, 'leftOut' | 'missingSources'>;
}

/** A book as it leaves: with the page about its series, its references, and all that its writers are given. */
export async function printedBook(
  program: Program,
  id: string,
  book: NumberedBook,
  format: ExportFormat,
  request: Partial<ExportRequest> = {},
): Promise<PrintedBook> {
  const { library } = program;
  const printed = await withSeriesPage(library, id, book.manifest, book.texts);
  const [options, refs] = await Promise.all([
    exportOptions(program, id, book, format, request),
    exportReferences(library, id, printed.manifest, printed.texts),
  ]);
  const leftOut = leftOutReferences(printed.manifest, printed.texts);
  const missingSources = refs?.missing ?? [];
  const notices = { ...(leftOut && { leftOut }), ...(missingSources.length > 0 && { missingSources }) };
  return { ...printed, options: { ...options, refs }, notices };
}

async function exportOptions(
  { library, settings }: Program,
  id: string,
  { manifest, issued, dir }: NumberedBook,
  format: ExportFormat,
  { includeTitlePage = true, includeNotes = false }: Partial<ExportRequest>,
): Promise<ExportOptions> {
  const pdf = format === 'pdf' ? pdfDefaults(manifest) : null;
  const epub = format === 'epub' ? mergeEpubOptions(manifest.epub) : null;
  return {
    pcn: issued?.pcn ?? '',
    bookDir: dir,
    coverPath: await library.coverFile(id),
    notes: openNotes(await library.getNotes(id)),
    banner: ((pdf ?? epub)?.banner ?? settings.exportBanner !== false) ? await loadBanner() : null,
    pdf,
    page: docPage(settings.exportDocPage),
    sceneBreaks: settings.exportSceneBreaks,
    includeNotes,
    includeTitlePage,
    ...(epub && epubExportOptions(manifest, epub, await seriesTextFor(library, id, manifest))),
  };
}

/** How large the book's e-book is with these options. Nothing is written, and the options are not kept. */
export async function epubSize(program: Program, id: string, epub: EpubOptions): Promise<EpubSize> {
  const book = await controlNumber(program.library, id);
  const { manifest, texts, options } = await printedBook(
    program,
    id,
    { ...book, manifest: { ...book.manifest, epub } },
    'epub',
  );
  const { bytes = 0, pictureBytes = 0, originalPictureBytes = 0 } = await makeBook(manifest, texts, 'epub', options);
  return { bytes, pictureBytes, originalPictureBytes };
}
