import { bookReferences } from '../../shared/references/bookReferences.ts';
import { answerJobs } from '../threads/answerJobs.ts';
import { loadPictures } from './loadPictures.ts';
import type { WritingJob, WrittenBook } from './makeBook.ts';
import { WRITERS } from './writers.ts';

// The thread that writes books in every format but the print PDF.

async function write({ format, manifest, texts, options, refs }: WritingJob): Promise<WrittenBook> {
  const writer = await WRITERS[format]();
  const pictures = await loadPictures(options.bookDir, texts);
  const made = await writer(manifest, texts, { ...options, pictures, refs: refs && bookReferences(refs) });
  const missingImages = Array.from(pictures).flatMap(([src, picture]) => (picture ? [] : src));
  return { ...made, missingImages };
}

answerJobs(write, ({ data, beside }) => [...data, ...(beside?.values() ?? [])]);
