import { join } from 'node:path';
import { MANIFEST } from '../../../shared/book/record.ts';
import { isMissing, readWhole, reasonOf } from '../../disk.ts';
import { _deleteBook } from '../../library/lifecycle.ts';
import { decodeText } from '../../textFile/index.ts';
import type { Engine } from '../engine.ts';
import { isJson } from '../files/jobs.ts';
import { scanFolder } from '../files/scan.ts';
import { isTombstone, type ListedRecord } from '../library/records.ts';
import { followDeletion, syncAbsent } from './deletions.ts';
import { downloadBook } from './download.ts';
import { type Outcome, type PassKind, syncFiles } from './syncFiles.ts';
import { type BookHere, bookTarget } from './target.ts';
import { uploadAll } from './uploadAll.ts';

/** The first id in a record that another program is writing, or left broken. */
export const idInText = (text: string): string | undefined => /"id"\s*:\s*"([^"]*)"/.exec(text)?.[1];

/** Decides what a book needs: whether it is here, in the cloud, or was deleted on one side. */
export async function syncBook(
  engine: Engine,
  bookId: string,
  book: BookHere | undefined,
  record: ListedRecord | undefined,
  kind: PassKind,
): Promise<Outcome> {
  if (book) return syncHere(engine, book, record, kind);
  const absent = { key: bookId, owner: 'bookId', kind: 'b', known: engine.state.books } as const;
  return syncAbsent(engine, absent, record, kind, async (arriving) => {
    if (!(await isStillHere(engine, bookId))) return downloadBook(engine, bookId, arriving);
    engine.log(`book ${bookId}: its folder is here but book.json cannot be read; skipped`);
    return 'deferred';
  });
}

async function syncHere(
  engine: Engine,
  book: BookHere,
  record: ListedRecord | undefined,
  kind: PassKind,
): Promise<Outcome> {
  const { library, send } = engine.deps;
  const known = engine.state.books.get(book.id);
  if (record && isTombstone(record)) {
    if (engine.openBook?.bookId === book.id) return 'deferred'; // nobody loses the book that they are writing in
    const outcome = await followDeletion(engine, bookTarget(engine, book), record, (token) =>
      _deleteBook(library, token, book.id, { mayAsk: false }),
    );
    if (!engine.state.books.has(book.id)) send('library:changed', {});
    return outcome;
  }
  if (!record) {
    if (kind.exit && known) return 'deferred';
    const target = bookTarget(engine, book);
    const scan = await scanFolder(engine.scanner, target, { read: false });
    return scan ? uploadAll(engine, target, scan) : 'deferred';
  }
  if (kind.exit && known && known.recordVersion !== record.version) return 'deferred';
  const there = record.payload.location;
  const isMovedElsewhere = there !== book.location && book.location === (known?.location ?? book.location);
  if (!isMovedElsewhere || (there !== 'archive' && there !== 'active'))
    return syncFiles(engine, bookTarget(engine, book), record, kind);
  const isFollowed = !kind.exit && (await follow(engine, book.id, there));
  const { dir } = await library.locate(book.id);
  try {
    const outcome = await syncFiles(engine, bookTarget(engine, { ...book, dir, location: there }), record, kind);
    return isFollowed ? outcome : 'deferred';
  } finally {
    // Until the book could follow, its old place is what is known. Else it would count as moved back here.
    const now = engine.state.books.get(book.id);
    if (now && !isFollowed) engine.state.books.set(book.id, { ...now, location: book.location });
  }
}

/** Archives a book that was archived on another computer, or takes it back. False when its folder cannot be moved now. */
async function follow(engine: Engine, id: string, place: BookHere['location']): Promise<boolean> {
  const { library, send } = engine.deps;
  try {
    if (place === 'archive') await library.archiveBook(id);
    else await library.restoreBook(id, '', { anyFolder: true });
    send('library:changed', {});
    return true;
  } catch (error) {
    engine.log(`book ${id}: archived or taken back elsewhere, and not here yet (${reasonOf(error)})`);
    return false;
  }
}

/**
 * Whether a book that the bookshelf does not list lies in its folder all the same, with a record that is being written or
 * broken. A second copy is never put beside it.
 */
async function isStillHere({ deps: { library }, state }: Engine, bookId: string): Promise<boolean> {
  const known = state.books.get(bookId);
  if (!known?.folder) return false;
  const parent = known.location === 'archive' ? library.archiveRoot() : library.root();
  try {
    const bytes = await readWhole(join(parent, known.folder, MANIFEST));
    const id = idInText(decodeText(bytes).text);
    return id === bookId || (id === undefined && !isJson(bytes));
  } catch (error) {
    return !isMissing(error);
  }
}
