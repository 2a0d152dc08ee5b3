import { dirname } from 'node:path';
import { ensure } from '../agentGuide.ts';
import { withOwnIds } from './bookIds.ts';
import type { BookLocation, Bookshelf } from './bookshelf.ts';
import { type FoundFolder, type InTurn, scanFolder } from './folders.ts';
import type { Library } from './index.ts';
import type { QueueToken } from './queue.ts';
import { requireShelf } from './shelfFolder.ts';
import { clearUnfinished } from './unfinished.ts';

const fromOutside =
  (library: Library): InTurn =>
  (repair) =>
    library.serial(repair);
const fromInside =
  (token: QueueToken): InTurn =>
  (repair) =>
    repair(token);

/** Finds the books on the bookshelf again, and repairs what outside hands left behind. */
export const findBooks = (library: Library): Promise<FoundFolder[]> => scan(library, fromOutside(library));
export const _findBooks = (shelf: Bookshelf, token: QueueToken): Promise<FoundFolder[]> =>
  scan(shelf, fromInside(token));

async function scan(shelf: Bookshelf, inTurn: InTurn): Promise<FoundFolder[]> {
  const root = shelf.root();
  const before = new Map(shelf.index);
  await ensure(shelf);
  await clearUnfinished(shelf).catch(() => {});
  const active = await scanFolder(shelf, root, 'active', inTurn);
  const archived = await scanArchive(shelf, inTurn);
  await requireShelf(shelf); // it may have gone meanwhile, which does not mean that the books are deleted
  const found = await withOwnIds(shelf, [...active, ...archived], inTurn);
  // The writer may have opened another bookshelf meanwhile.
  if (shelf.root() === root) shelf.index = indexOf(found, before, shelf.index);
  return found;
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
