import { isAbsolute, join } from 'node:path';
import { normalizeMd } from '../../../shared/book/markdown/index.ts';
import { isRecord, textOf } from '../../../shared/book/values.ts';
import { takingTurns } from '../../../shared/inTurn.ts';
import type { KeptEdits } from '../../../shared/library/types.ts';
import { namesIn, readIfThere } from '../../disk.ts';
import { writeFileAtomic } from '../../textFile/index.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { findBooks } from '../findBooks.ts';
import type { Library } from '../index.ts';
import { locate } from '../locate.ts';
import { readChapter } from './chapterText.ts';

/**
 * Edits that could not be saved, and the copies made of them. A notice that closes with its window has told nobody, so
 * they are noted on this computer until the text is saved after all, or the writer has dismissed what they were told.
 */
const fileOf = ({ host: { userData } }: Bookshelf) => userData && join(userData(), 'kept-edits.json');

/** Not the library's queue: edits are kept when that one is stuck. */
const inTurn = takingTurns();

async function readNoted(shelf: Bookshelf): Promise<KeptEdits[]> {
  const file = fileOf(shelf);
  const bytes = file && (await readIfThere(file));
  const noted = bytes && JSON.parse(bytes.toString());
  return (Array.isArray(noted) ? noted : []).filter(isRecord).map(({ bookId, chapterId, book, chapter, path }) => ({
    bookId: textOf(bookId),
    chapterId: textOf(chapterId),
    book: textOf(book),
    chapter: textOf(chapter),
    path: textOf(path),
  }));
}

async function writeNoted(shelf: Bookshelf, noted: KeptEdits[]): Promise<void> {
  const file = fileOf(shelf);
  if (file) await writeFileAtomic(file, JSON.stringify(noted));
}

const isSame = (a: KeptEdits, b: Pick<KeptEdits, 'bookId' | 'path'>) => a.bookId === b.bookId && a.path === b.path;

/** Has the writer told of a copy when the window opens again, in place of those at the paths `insteadOf`. */
export const noteKeptEdits = (shelf: Bookshelf, edits: KeptEdits, insteadOf: readonly string[] = []): Promise<void> =>
  inTurn(async () => {
    // What cannot be read tells nobody anything any more.
    const paths = [edits.path, ...insteadOf];
    const others = (await readNoted(shelf).catch(() => [])).filter(
      ({ bookId, path }) => bookId !== edits.bookId || !paths.includes(path),
    );
    await writeNoted(shelf, [...others, edits]);
  });

/** The text was saved after all, or the writer knows where it is. */
export const forgetKeptEdits = (library: Library, bookId: string, path: string): Promise<void> =>
  inTurn(async () => {
    const noted = await readNoted(library);
    const others = noted.filter((edits) => !isSame(edits, { bookId, path }));
    if (others.length < noted.length) await writeNoted(library, others);
  });

/** What the writer is to be told of as a book opens; without a book, of those books that cannot be opened. */
export async function keptEdits(library: Library, bookId?: string): Promise<KeptEdits[]> {
  const noted = await inTurn(() => readNoted(library));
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
