import { basename, join } from 'node:path';
import { MANIFEST } from '../../shared/book/record.ts';
import type { Manifest } from '../../shared/book/types.ts';
import type { BookList, BookSummary, BrokenBook, NameStatus } from '../../shared/library/types.ts';
import { ensure } from '../agentGuide.ts';
import { LibraryError } from '../libraryError.ts';
import { withOwnIds } from './bookIds.ts';
import type { BookLocation, Bookshelf } from './bookshelf.ts';
import { exists } from './disk.ts';
import { type FoundFolder, type InTurn, scanFolder } from './folders.ts';
import type { Library } from './index.ts';
import { readManifest } from './manifest.ts';
import { folderNameFor, isSameName } from './names.ts';
import { mapParallel } from './parallel.ts';
import type { QueueToken } from './queue.ts';
import { summary } from './summary.ts';

/** Books whose cards are made at once. */
const WIDTH = 8;

const fromOutside =
  (library: Library): InTurn =>
  (repair) =>
    library.serial(repair);
const fromInside =
  (token: QueueToken): InTurn =>
  (repair) =>
    repair(token);

/** Finds the books on the bookshelf again, repairs what outside hands left behind, and gives the bookshelf's cards. */
export const listBooks = (library: Library): Promise<BookList> => rescan(library, fromOutside(library));
export const _listBooks = (shelf: Bookshelf, token: QueueToken): Promise<BookList> => rescan(shelf, fromInside(token));

/** The book folders directly in a folder. */
export const scanDir = (library: Library, base: string, location: BookLocation['location']): Promise<FoundFolder[]> =>
  scanFolder(library, base, location, fromOutside(library));

async function rescan(shelf: Bookshelf, inTurn: InTurn): Promise<BookList> {
  const root = shelf.root();
  await ensure(shelf);
  const found = await withOwnIds(
    shelf,
    [
      ...(await scanFolder(shelf, root, 'active', inTurn)),
      ...(await scanFolder(shelf, shelf.archiveRoot(), 'archive', inTurn)),
    ],
    inTurn,
  );

  const cards = await mapParallel(found, WIDTH, (folder) => cardOf(shelf, folder));
  // The writer may have opened another bookshelf meanwhile.
  if (shelf.root() === root) shelf.index = indexOf(found, shelf.index);
  const listed = (location: BookLocation['location']) =>
    cards.filter((card) => card.location === location).sort(newestFirst);
  return { active: listed('active'), archived: listed('archive'), root };
}

function indexOf(found: FoundFolder[], previous: ReadonlyMap<string, BookLocation>): Map<string, BookLocation> {
  const broken = new Set(found.filter(({ m }) => !m).map(({ dir }) => dir));
  // A book whose record is damaged for a moment is still where it was, and texts can be kept there.
  const index = new Map([...previous].filter(([, { dir }]) => broken.has(dir)));
  for (const { dir, location, m } of found) if (m) index.set(m.id, { dir, location });
  return index;
}

async function cardOf(shelf: Bookshelf, { dir, location, m, error }: FoundFolder): Promise<BookSummary | BrokenBook> {
  try {
    if (!m) throw error;
    return await summary(shelf, m, dir, location);
  } catch (failure) {
    const folder = basename(dir);
    const reason = (failure as Error | undefined)?.message || 'This book could not be read.';
    return { id: `broken:${folder}`, title: folder, folder, location, broken: true, error: reason };
  }
}

const newestFirst = (a: BookSummary | BrokenBook, b: BookSummary | BrokenBook): number => {
  const [first, second] = [a, b].map((card) => (card.broken ? '' : card.modified)) as [string, string];
  return first === second ? 0 : first < second ? 1 : -1;
};

/** Where a book is. When it is not where the last scan found it, the bookshelf is scanned again. */
export const locate = (library: Library, id: string): Promise<BookLocation> =>
  find(library, id, () => scanForAll(library));
export const _locate = (shelf: Bookshelf, token: QueueToken, id: string): Promise<BookLocation> =>
  find(shelf, id, () => _listBooks(shelf, token));

async function find(shelf: Bookshelf, id: string, rescan: () => Promise<unknown>): Promise<BookLocation> {
  for (const search of [async () => {}, rescan]) {
    await search();
    const book = shelf.index.get(id);
    if (book && (await exists(join(book.dir, MANIFEST)))) return book;
  }
  throw notFound();
}

const notFound = () =>
  new LibraryError('NOT_FOUND', 'That book could not be found. It may have been moved or deleted.');

const scans = new WeakMap<Library, Promise<unknown>>();

/** The window may ask for a dozen things of a book that is not known yet: one scan answers them all. */
function scanForAll(library: Library): Promise<unknown> {
  const scan = scans.get(library) ?? listBooks(library).finally(() => scans.delete(library));
  scans.set(library, scan);
  return scan;
}

export type BookRecord = BookLocation & { m: Manifest };

/** A book with its record. A folder that holds another book by now is not taken for it. */
export const readBook = (library: Library, id: string): Promise<BookRecord> =>
  read(
    id,
    () => locate(library, id),
    () => scanForAll(library),
  );
export const _readBook = (shelf: Bookshelf, token: QueueToken, id: string): Promise<BookRecord> =>
  read(
    id,
    () => _locate(shelf, token, id),
    () => _listBooks(shelf, token),
  );

async function read(id: string, locate: () => Promise<BookLocation>, rescan: () => Promise<unknown>) {
  for (const search of [async () => {}, rescan]) {
    await search();
    const book = await locate();
    const m = await readManifest(book.dir);
    if (m.id === id) return { ...book, m };
  }
  throw notFound();
}

/** Whether the folder that a title would get is free, but for the book that is getting the title. */
export const nameStatus = (library: Library, title: string, excludeId?: string): Promise<NameStatus> =>
  listBooks(library).then(() => statusOf(library, title, excludeId));
export const _nameStatus = (shelf: Bookshelf, token: QueueToken, title: string): Promise<NameStatus> =>
  _listBooks(shelf, token).then(() => statusOf(shelf, title));

async function statusOf(shelf: Bookshelf, title: string, excludeId?: string): Promise<NameStatus> {
  const folder = folderNameFor(title);
  const holds = ({ dir }: BookLocation) => isSameName(basename(dir), folder);
  const idAt = (location: BookLocation['location']) =>
    [...shelf.index].find(([id, book]) => id !== excludeId && book.location === location && holds(book))?.[0] ?? null;
  const own = excludeId === undefined ? undefined : shelf.index.get(excludeId);
  const isOwn = own?.location === 'active' && holds(own);
  return {
    folder,
    activeId: idAt('active'),
    archivedId: idAt('archive'),
    folderTaken: !isOwn && (await exists(join(shelf.root(), folder))),
  };
}
