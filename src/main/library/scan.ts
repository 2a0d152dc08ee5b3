import { basename, dirname } from 'node:path';
import type { BookList, BookSummary, BrokenBook } from '../../shared/library/types.ts';
import { ensure } from '../agentGuide.ts';
import { codeOf } from '../libraryError.ts';
import { ARRIVING } from './arriving.ts';
import { withOwnIds } from './bookIds.ts';
import type { BookLocation, Bookshelf } from './bookshelf.ts';
import { keepCounts } from './chapters/keptCounts.ts';
import { type FoundFolder, type InTurn, scanFolder } from './folders.ts';
import type { Library } from './index.ts';
import { mapParallel } from './parallel.ts';
import type { QueueToken } from './queue.ts';
import { requireShelf } from './shelfFolder.ts';
import { summary } from './summary.ts';
import { clearUnfinished } from './unfinished.ts';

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
  const before = new Map(shelf.index);
  await ensure(shelf);
  await clearUnfinished(shelf).catch(() => {});
  const active = await scanFolder(shelf, root, 'active', inTurn);
  const archived = await scanArchive(shelf, inTurn);
  await requireShelf(shelf); // it may have gone meanwhile, which does not mean that the books are deleted
  const found = await withOwnIds(shelf, [...active, ...archived], inTurn);

  const cards = await mapParallel(found, WIDTH, (folder) => cardOf(shelf, folder));
  await keepCounts(shelf);
  // The writer may have opened another bookshelf meanwhile.
  if (shelf.root() === root) shelf.index = indexOf(found, before, shelf.index);
  const listed = (location: BookLocation['location']) =>
    cards.filter((card) => card.location === location).sort(newestFirst);
  return { active: listed('active'), archived: listed('archive'), root };
}

/** An archive that cannot be read says so in its list. The books on the bookshelf stay in reach. */
async function scanArchive(shelf: Bookshelf, inTurn: InTurn): Promise<FoundFolder[]> {
  const dir = shelf.archiveRoot();
  try {
    return await scanFolder(shelf, dir, 'archive', inTurn);
  } catch (error) {
    return [{ dir, location: 'archive', error }];
  }
}

type Index = ReadonlyMap<string, BookLocation>;

/** Where the books are, by what a scan found. `before` and `now` are the index when it began and when it ended. */
function indexOf(found: FoundFolder[], before: Index, now: Index): Map<string, BookLocation> {
  const broken = new Set(found.filter(({ m }) => !m).map(({ dir }) => dir));
  // A book that cannot be read for a moment is still where it was, and texts can be kept there.
  const index = new Map([...now].filter(([, { dir }]) => broken.has(dir) || broken.has(dirname(dir))));
  for (const { dir, location, m } of found) if (m) index.set(m.id, { dir, location });
  // Books that were made, moved or removed meanwhile may have been seen at their old places, or not at all.
  for (const id of new Set([...before.keys(), ...now.keys()])) {
    const book = now.get(id);
    if (book?.dir === before.get(id)?.dir) continue;
    if (book) index.set(id, book);
    else index.delete(id);
  }
  return index;
}

async function cardOf(shelf: Bookshelf, { dir, location, m, error }: FoundFolder): Promise<BookSummary | BrokenBook> {
  try {
    if (!m) throw error;
    return await summary(shelf, m, dir, location);
  } catch (failure) {
    const folder = basename(dir);
    const reason = (failure as Error | undefined)?.message || 'This book could not be read.';
    return {
      id: `broken:${folder}`,
      title: folder,
      folder,
      location,
      broken: true,
      error: reason,
      ...(codeOf(failure) === ARRIVING && { isArriving: true }),
    };
  }
}

const newestFirst = (a: BookSummary | BrokenBook, b: BookSummary | BrokenBook): number => {
  const [first, second] = [a, b].map((card) => (card.broken ? '' : card.modified)) as [string, string];
  return first === second ? 0 : first < second ? 1 : -1;
};
