import { isAbsolute, join } from 'node:path';
import { normalizeMd } from '../../../shared/book/markdown/index.ts';
import type { KeptEdits } from '../../../shared/library/types.ts';
import { namesIn, readIfThere } from '../../disk.ts';
import { readChapter } from '../chapters/chapterText.ts';
import { findBooks } from '../findBooks.ts';
import type { Library } from '../index.ts';
import { locate } from '../locate.ts';
import { allKeptEdits, forgetKeptEdits } from './keptEditsList.ts';

/** What the writer is to be told of as a book opens; without a book, of those books that cannot be opened. */
export async function keptEdits(library: Library, bookId?: string): Promise<KeptEdits[]> {
  const noted = await allKeptEdits(library);
  const wanted = bookId
    ? noted.filter((edits) => [bookId, ''].includes(edits.bookId))
    : await withoutBook(library, noted);
  const found = await Promise.all(wanted.map((edits) => findCopy(library, edits)));
  return found.filter((edits) => edits !== null);
}

async function withoutBook(library: Library, noted: KeptEdits[]): Promise<KeptEdits[]> {
  if (!noted.length) return [];
  const books = new Set((await findBooks(library).catch(() => [])).map(({ m }) => m?.id));
  return noted.filter((edits) => !books.has(edits.bookId));
}

/** Null when there is nothing to tell: the copy is gone, or a slow disk has saved the text after the window closed. */
async function findCopy(library: Library, edits: KeptEdits): Promise<KeptEdits | null> {
  const { bookId, chapterId, path } = edits;
  if (!bookId) {
    const copy = (await namesIn(path)).sort().at(-1);
    return copy ? { ...edits, file: join(path, copy) } : null;
  }
  const dir = await locate(library, bookId).then(
    (book) => book.dir,
    () => undefined,
  );
  if (!dir && !isAbsolute(path)) return edits;
  const file = isAbsolute(path) ? path : join(dir!, path);
  const copy = await readIfThere(file).catch(() => undefined);
  const chapter = dir && (await readChapter(library, bookId, chapterId).catch(() => undefined));
  const isSaved = copy && chapter && normalizeMd(chapter.md) === normalizeMd(copy.toString());
  if (copy !== null && !isSaved) return { ...edits, file };
  await forgetKeptEdits(library, bookId, path).catch(() => {});
  return null;
}
