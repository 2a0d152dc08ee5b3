import { join } from 'node:path';
import { MANIFEST } from '../../shared/book/record.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { exists, orMissing } from '../disk.ts';
import { LibraryError } from '../libraryError.ts';
import type { BookLocation, Bookshelf } from './bookshelf.ts';
import { _findBooks, findBooks } from './findBooks.ts';
import type { Library } from './index.ts';
import type { QueueToken } from './queue.ts';
import { readManifest } from './record/manifest.ts';

/** Where a book is. When it is not where the last scan found it, the bookshelf is scanned again. */
export const locate = (library: Library, id: string): Promise<BookLocation> =>
  find(library, id, () => scanForAll(library));
export const _locate = (shelf: Bookshelf, token: QueueToken, id: string): Promise<BookLocation> =>
  find(shelf, id, () => _findBooks(shelf, token));

const find = (shelf: Bookshelf, id: string, rescan: () => Promise<unknown>): Promise<BookLocation> =>
  lookAgain(rescan, async () => {
    const book = shelf.index.get(id);
    return book && (await exists(join(book.dir, MANIFEST))) ? book : null;
  });

/** Looks for a book, and again after a scan. Others may share that one, and it may have come by before the book changed. */
async function lookAgain<Found>(rescan: () => Promise<unknown>, look: () => Promise<Found | null>): Promise<Found> {
  const afterScan = () => rescan().then(look);
  const found = (await look()) ?? (await afterScan()) ?? (await afterScan());
  if (found) return found;
  throw new LibraryError('NOT_FOUND', 'That book could not be found. It may have been moved or deleted.');
}

const scans = new WeakMap<Library, Promise<unknown>>();

/** The window may ask for a dozen things of a book that is not known yet: one scan answers them all. */
function scanForAll(library: Library): Promise<unknown> {
  const scan = scans.get(library) ?? findBooks(library).finally(() => scans.delete(library));
  scans.set(library, scan);
  return scan;
}

export type BookRecord = BookLocation & { m: Manifest };

/**
 * Does something outside the queue that leaves a book's files as they are: reads them, or adds one. While the book's
 * folder is moved, its files seem to be missing: then all is done again at the new place.
 */
async function whereItStays<Place extends BookLocation, Result>(
  find: () => Promise<Place>,
  work: (book: Place) => Promise<Result>,
): Promise<Result> {
  for (;;) {
    const book = await find();
    const [outcome] = await Promise.allSettled([work(book)]);
    if (!(await exists(join(book.dir, MANIFEST)))) continue;
    if (outcome.status === 'rejected') throw outcome.reason;
    return outcome.value;
  }
}

/** How a book's record is read. `readLastManifest` is for work that goes on while it cannot be. */
type RecordReader = typeof readManifest;

export const readBook = <Result>(
  library: Library,
  id: string,
  readFrom: (book: BookRecord) => Promise<Result>,
  readRecord: RecordReader = readManifest,
): Promise<Result> =>
  whereItStays(
    () =>
      read(
        id,
        () => locate(library, id),
        () => scanForAll(library),
        readRecord,
      ),
    readFrom,
  );

/** Adds to a book's folder, also when its record cannot be read. */
export const addToBook = <Result>(
  library: Library,
  id: string,
  addTo: (book: BookLocation) => Promise<Result>,
): Promise<Result> => whereItStays(() => locate(library, id), addTo);

/** A book with its record, for a change. */
export const _readBook = (
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  readRecord: RecordReader = readManifest,
): Promise<BookRecord> =>
  read(
    id,
    () => _locate(shelf, token, id),
    () => _findBooks(shelf, token),
    readRecord,
  );

/** A folder that holds another book by now is not taken for the one that was there. */
const read = (
  id: string,
  locate: () => Promise<BookLocation>,
  rescan: () => Promise<unknown>,
  readRecord: RecordReader,
): Promise<BookRecord> =>
  lookAgain(rescan, async () => {
    const book = await locate();
    const m = await orMissing(readRecord(book.dir, id), null); // None when it was moved in this very moment.
    return m?.id === id ? { ...book, m } : null;
  });
