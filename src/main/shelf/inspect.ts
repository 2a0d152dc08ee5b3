import { isAbsolute, join, relative, resolve, sep } from 'node:path';
import type { ShelfInfo } from '../../shared/settings/types.ts';
import { type Entry, exists, listFolder } from '../disk.ts';
import { mayBeBook } from '../library/folders.ts';
import { ARCHIVE, hasChapterFiles, MANIFEST } from '../library/index.ts';
import { isShelfThere } from '../library/shelfFolder.ts';
import { LibraryError } from '../libraryError.ts';
import { configDirFor, samePath, settingsPath } from '../settings/paths.ts';

/** Whether a path lies below a folder. */
export function isInside(path: string, folder: string): boolean {
  if (!path || !folder) return false;
  const way = relative(resolve(folder), resolve(path));
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

const isBookFolder = async (dir: string) => (await exists(join(dir, MANIFEST))) || (await hasChapterFiles(dir));

/** Whether an entry of a bookshelf is a book. */
export const isBook = async (shelf: string, entry: Entry): Promise<boolean> =>
  mayBeBook(entry) && isBookFolder(join(shelf, entry.name));

async function booksIn(shelf: string): Promise<number> {
  const entries = await listFolder(shelf).catch(() => []);
  return (await Promise.all(entries.map((entry) => isBook(shelf, entry)))).filter(Boolean).length;
}

/** Whether an open bookshelf is without books, archived ones included. One that was unpacked into it can take its place. */
const isEmpty = async (open: string): Promise<boolean> =>
  !(await booksIn(open)) && !(await booksIn(join(open, ARCHIVE)));

/** What a folder would be as a bookshelf, seen from the open one. Never fails, and writes nothing. */
export async function inspectShelf(folder: string, open: string): Promise<ShelfInfo> {
  const path = resolve(folder);
  const books = await booksIn(path);
  const chapters = join(path, 'chapters');
  return {
    path,
    exists: await exists(path),
    hasSettings: await exists(settingsPath(path)),
    books,
    // One that cannot be reached can be opened anew, as when its folder was removed for good.
    current: samePath(path, open) && (await isShelfThere(open)),
    isBook:
      (await exists(join(path, MANIFEST))) ||
      (!(await exists(join(chapters, MANIFEST))) && (await hasChapterFiles(chapters))),
    inside: isInside(path, open) && !(books && (await isEmpty(open))),
    contains: isInside(open, path),
    isConfig:
      samePath(path, configDirFor(open)) ||
      (/\.config$/i.test(path) && ((await exists(join(path, 'settings.xml'))) || (await exists(join(path, 'fonts'))))),
    configDir: configDirFor(path),
  };
}

/** Why a folder is no bookshelf to open; the first reason of several. */
export function shelfRefusal({ isBook, isConfig, inside, contains }: ShelfInfo): LibraryError | undefined {
  if (isBook)
    return new LibraryError(
      'IS_BOOK',
      'That folder is a book, not a bookshelf. Choose the folder that holds your book folders.',
    );
  if (isConfig)
    return new LibraryError(
      'IS_CONFIG',
      "That is a bookshelf's settings folder. Choose the bookshelf folder it belongs to.",
    );
  if (inside)
    return new LibraryError('INSIDE', 'That folder is inside the open bookshelf. Choose a folder outside it.');
  if (contains)
    return new LibraryError(
      'CONTAINS',
      'That folder holds the open bookshelf. Choose the bookshelf folder itself, or a folder outside it.',
    );
  return undefined;
}
