import type { Manifest } from '../../shared/book/types.ts';
import type { ExportFormat } from '../../shared/export/types.ts';
import { type ReferenceData, referenceData } from '../../shared/references/bookReferences.ts';
import { JobThreads } from '../threads/jobThreads.ts';
import type { ExportOptions } from './exportOptions.ts';
import type { MadeBook } from './writers.ts';

export type WrittenFormat = Exclude<ExportFormat, 'pdf'>;

/** What goes to the thread that writes a book: plain data. */
export interface WritingJob {
  format: WrittenFormat;
  manifest: Manifest;
  texts: Record<string, string>;
  options: Omit<ExportOptions, 'refs' | 'pictures' | 'onProgress' | 'signal'>;
  refs: ReferenceData | null;
}

export interface WrittenBook extends MadeBook {
  missingImages: string[];
}

const threads = new JobThreads({
  module: new URL('./writingThread.ts', import.meta.url),
  // The smaller pictures of an e-book are kept there, while its writer tries the options.
  idleMs: 5 * 60_000,
  broken: { code: 'EXPORT_FAILED', message: 'The book could not be finished. Close other programs and try again.' },
});

/** Makes the file of any format but the print PDF, in a thread of its own. Nothing is written to disk. */
export const makeBook = (
  manifest: Manifest,
  texts: Record<string, string>,
  format: WrittenFormat,
  { refs, pictures: _, onProgress: __, signal: ___, ...options }: ExportOptions,
): Promise<WrittenBook> =>
  threads.run({
    format,
    manifest,
    texts,
    options,
    refs: refs ? referenceData(refs) : null,
  } satisfies WritingJob);
