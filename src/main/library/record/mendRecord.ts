import { allChapters, updateItem } from '../../../shared/book/structure/index.ts';
import { IDS_MADE_UP, type Manifest } from '../../../shared/book/types.ts';
import { exists } from '../../disk.ts';
import { chaptersToTakeIn, naturalOrder } from '../adoptFolder.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { newNameOf } from '../chapters/newNames.ts';
import type { Library } from '../index.ts';
import { _readBook } from '../locate.ts';
import { isMadeFor } from '../names.ts';
import { chapterFile, listedName } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { _changeBook } from './changeBook.ts';

/** The files in a book's folder for chapters, in the order a person would put them. */
export const chapterFilesOf = async (dir: string): Promise<string[]> => naturalOrder(await chaptersToTakeIn(dir));

/**
 * Stores where a book's chapters are when the record says it wrong: another program may have written back one that it had
 * read before a chapter got a new title, or this one was cut off between the new name of the file and the record. The ids
 * that chapters got back are stored along with it.
 */
export async function _mendRecord(shelf: Bookshelf, token: QueueToken, id: string): Promise<Manifest> {
  const { dir, m } = await _readBook(shelf, token, id);
  const found = await renamedFiles(shelf, dir, m);
  if (!found.size && !m[IDS_MADE_UP]) return m;
  return _changeBook(
    shelf,
    token,
    id,
    (now) => [...found].reduce((changed, [chapterId, file]) => updateItem(changed, chapterId, { file }), now),
    { touch: false, isRepair: true },
  );
}

/**
 * The files of chapters that are not where the record has them, by the chapters' ids. The id in its name tells whose a file
 * is. One that differs from the record only in its letter case is the chapter's, too: the book may come from a computer
 * that finds it under either name. An old name at which another program has put a text again is not the chapter's either.
 */
async function renamedFiles(shelf: Bookshelf, dir: string, m: Manifest): Promise<Map<string, string>> {
  const found = new Map<string, string>();
  const listed = new Set(allChapters(m).map(({ chapter }) => chapter.file));
  const others = (await chapterFilesOf(dir)).filter((file) => !listed.has(file));
  if (!others.length) return found;
  const byName = new Map(others.map((file) => [listedName(file), file]));
  for (const { chapter } of allChapters(m)) {
    const newName = newNameOf(shelf, m.id, chapter.file);
    if (newName && others.includes(newName)) {
      found.set(chapter.id, newName);
      continue;
    }
    const file = byName.get(listedName(chapter.file)) ?? others.find((file) => isMadeFor(file, chapter.id));
    const path = file && chapterFile(dir, m, chapter.file);
    if (path && !(await exists(path))) found.set(chapter.id, file);
  }
  return found;
}

/** Reads from a book, and once more with the record mended when a chapter's file is not where the record has it. */
export async function readMended<Result>(
  library: Library,
  id: string,
  read: () => Promise<Result>,
  lacksFiles: (result: Result) => boolean,
): Promise<Result> {
  const result = await read();
  if (!lacksFiles(result)) return result;
  // In its turn: the file may be getting another name right now, which the record says only afterwards.
  await library.serial((token) => _mendRecord(library, token, id)).catch(() => {});
  return read();
}
