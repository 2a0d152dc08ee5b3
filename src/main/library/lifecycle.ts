import { mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { manifestText, newId } from '../../shared/book/record.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import type { NewBook, StructureSpec } from '../../shared/library/types.ts';
import { ensure } from '../agentGuide.ts';
import { isThere, makeFolder } from '../disk.ts';
import { codeOf, LibraryError, messageOf } from '../libraryError.ts';
import type { Bookshelf } from './bookshelf.ts';
import { fillStructure } from './chapters/newChapters.ts';
import { noteManuscript } from './copies/chapterCopies.ts';
import { VERSIONS } from './copies/index.ts';
import { forgetUncopied } from './copies/uncopiedOnDisk.ts';
import { _locate, _readBook } from './locate.ts';
import { appearWhole, carryKnown, copyBook, hiddenBeside, moveDir, type Purpose, unwatched } from './moveFolder.ts';
import { nameStatus } from './nameStatus.ts';
import { folderNameFor, isSameName, uniqueTarget } from './names.ts';
import type { QueueToken } from './queue.ts';
import { forgetRecord } from './record/knownRecords.ts';
import { asFirst, readManifest, restoreManifest, storedBytes, writeManifest } from './record/manifest.ts';
import { normalizeManifest } from './record/normalizeManifest.ts';
import { undisturbed, writeFileTracked } from './trackedWrites.ts';
import { recycle } from './trash.ts';

const nameTaken = (title: string, status?: unknown) =>
  new LibraryError('EXISTS', `A book named "${title}" already exists.`, { status });

/** Where a new book with a title goes; fails when that folder is taken. */
async function freeFolder(shelf: Bookshelf, title: string): Promise<string> {
  const status = await nameStatus(shelf, title);
  if (status.activeId !== null || status.folderTaken) throw nameTaken(title, status);
  return join(shelf.root(), status.folder);
}

/** Makes a book's folder whole, and knows the book from then on. */
async function appear(
  shelf: Bookshelf,
  dir: string,
  purpose: Purpose,
  make: (hidden: string) => Promise<Manifest>,
): Promise<Manifest> {
  const m = await appearWhole(dir, purpose, make);
  carryKnown(shelf, hiddenBeside(dir, purpose), dir);
  shelf.index.set(m.id, { dir, location: 'active' });
  return m;
}

/** A book that has the title of a new one, and where it goes: to the recycle bin, the Archive, or under another title. */
export interface Predecessor {
  id: string;
  goesTo: 'bin' | 'archive' | { title: string };
}

export interface BookSpec extends NewBook {
  /** More keys of the record. */
  meta?: object;
  /** One untitled, empty chapter when left out. */
  structure?: StructureSpec;
  /** Its cover and pictures by their paths in it: a book appears with all of them or not at all. */
  files?: ReadonlyMap<string, Uint8Array>;
  /** Leaves only when the new book is whole. */
  predecessor?: Predecessor | undefined;
}

export async function _createBook(
  shelf: Bookshelf,
  token: QueueToken,
  { title: givenTitle, author = '', subtitle = '', meta, structure = { body: [{}] }, files, predecessor }: BookSpec,
): Promise<Manifest> {
  const title = textOf(givenTitle).trim();
  await ensure(shelf);
  const dir = predecessor ? join(shelf.root(), folderNameFor(title)) : await freeFolder(shelf, title);
  let texts: [file: string, text: string][] = [];
  const created = await appear(shelf, dir, 'new', async (hidden) => {
    const details = { title, author, subtitle, fictionStatement: { enabled: true, text: '' }, ...meta };
    const m = asFirst(normalizeManifest(details, dir));
    texts = fillStructure(m, structure);
    await mkdir(join(hidden, 'chapters'), { recursive: true });
    await writeManifest(shelf, hidden, m);
    for (const [file, content] of [...texts, ...(files ?? [])])
      await writeFileTracked(shelf, join(hidden, file), content);
    if (predecessor) {
      await _makeRoom(shelf, token, predecessor);
      if (await isThere(dir)) throw nameTaken(title);
    }
    return m;
  });
  noteManuscript(shelf, dir, created, texts);
  return created;
}

async function _makeRoom(shelf: Bookshelf, token: QueueToken, { id, goesTo }: Predecessor): Promise<void> {
  if (goesTo === 'bin') await _deleteBook(shelf, token, id);
  else if (goesTo === 'archive') await _archiveBook(shelf, token, id);
  else await _renameBook(shelf, token, id, goesTo.title);
}

/** Gives a book a new title, and its folder the name that goes with it. */
export const _renameBook = (shelf: Bookshelf, token: QueueToken, id: string, newTitle: string): Promise<Manifest> =>
  _changeWithTitle(shelf, token, id, () => textOf(newTitle).trim());

/**
 * Changes a book's record in one write, or not at all when that changes nothing. `change` gives the book's new title,
 * which its folder and its cast then follow; `undefined` leaves all three as they are.
 */
export async function _changeWithTitle(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  change: (m: Manifest) => string | undefined,
): Promise<Manifest> {
  const { dir, target, m, oldTitle } = await undisturbed(async () => {
    const { dir, m } = await _readBook(shelf, token, id);
    const before = manifestText(m);
    const oldTitle = textOf(m.title);
    const title = change(m);
    const target = title === undefined ? dir : await freeFolderForTitle(dir, title);
    if (title !== undefined) m.title = title;
    if (manifestText(m) !== before) await writeManifest(shelf, dir, m);
    return { dir, target, m, oldTitle };
  });
  try {
    if (target !== dir) await moveDir(shelf, dir, target);
  } catch (error) {
    if (oldTitle === textOf(m.title)) throw error;
    throw new LibraryError('IO', `${messageOf(error)} The book has its new title already.`);
  } finally {
    await _tellCast(shelf, token, id, oldTitle, textOf(m.title));
  }
  return m;
}

/** Where the book in `dir` goes with a new title; fails when another book or folder has the name. */
export async function freeFolderForTitle(dir: string, newTitle: string): Promise<string> {
  const target = join(dirname(dir), folderNameFor(newTitle));
  if (!isSameName(basename(target), basename(dir)) && (await isThere(target))) throw nameTaken(newTitle);
  return target;
}

/** Lets the book's cast follow a new title. The title stands whatever comes of it. */
export async function _tellCast(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  oldTitle: string,
  newTitle: string,
): Promise<void> {
  if (oldTitle === newTitle) return;
  await shelf.characters
    .doBookRenamed(token, id, oldTitle, newTitle)
    .catch((error: Error) => console.error('[library] characters not updated for the new title:', error.message));
}

/** Copies a book, archived or not, to the bookshelf under a new title. Earlier texts stay with the first book. */
export async function _cloneBook(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  givenTitle: string,
): Promise<Manifest> {
  const newTitle = textOf(givenTitle).trim();
  const { dir: original } = await _locate(shelf, token, id);
  const dir = await freeFolder(shelf, newTitle);
  let oldTitle = '';
  const clone = await appear(shelf, dir, 'clone', async (hidden) => {
    await copyBook(original, hidden, [VERSIONS]);
    const m = await readManifest(hidden);
    oldTitle = textOf(m.title);
    Object.assign(m, { id: newId(), title: newTitle, created: new Date().toISOString(), pcnLast: '', pcnHistory: [] });
    // A series lists its own books; the copy joins when the writer asks for it.
    delete m.seriesId;
    await writeManifest(shelf, hidden, m);
    return m;
  });
  await _tellCast(shelf, token, clone.id, oldTitle, newTitle);
  return clone;
}

export async function _archiveBook(shelf: Bookshelf, token: QueueToken, id: string): Promise<void> {
  const { dir, location } = await _locate(shelf, token, id);
  if (location === 'archive') return;
  await makeFolder(shelf.archiveRoot());
  const target = await uniqueTarget(shelf.archiveRoot(), basename(dir));
  await moveDir(shelf, dir, target);
}

/**
 * Brings an archived book back to the bookshelf, under a new title when its own is taken there. Who cannot be asked for one
 * has it take `anyFolder`.
 */
export async function _restoreBook(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  newTitle?: string,
  { anyFolder = false } = {},
): Promise<void> {
  const { dir, location, m } = await _readBook(shelf, token, id);
  if (location === 'active') return;
  const oldTitle = textOf(m.title);
  const title = newTitle?.trim() || oldTitle;
  const folder = folderNameFor(title);
  const target = anyFolder ? await uniqueTarget(shelf.root(), folder) : join(shelf.root(), folder);
  if (await isThere(target)) {
    throw new LibraryError('EXISTS', `A book named "${title}" is already on the bookshelf.`);
  }
  const before = storedBytes(m);
  if (title !== oldTitle) {
    m.title = title;
    await writeManifest(shelf, dir, m);
  }
  try {
    await moveDir(shelf, dir, target);
  } catch (error) {
    if (title !== oldTitle) await restoreManifest(shelf, dir, before!, m).catch(() => {});
    throw error;
  }
  await _tellCast(shelf, token, id, oldTitle, title);
}

/** Where its drive has no recycle bin, the writer may be asked, but for a deletion that comes from another computer. */
export async function _deleteBook(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  { mayAsk = true }: { mayAsk?: boolean } = {},
): Promise<void> {
  const { dir } = await _locate(shelf, token, id);
  await unwatched(shelf, async () => {
    try {
      await recycle(shelf, dir, mayAsk);
    } catch (error) {
      if (codeOf(error) === 'ECANCELED') throw new LibraryError('CANCELED', 'The book was not deleted.');
      throw new LibraryError('IO', `Could not move the book to the Recycle Bin: ${messageOf(error)}`);
    }
  });
  shelf.index.delete(id);
  forgetRecord(dir);
  forgetUncopied(shelf, id);
}
