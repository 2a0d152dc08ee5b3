import { mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { exists } from '../../disk.ts';
import { messageOf } from '../../libraryError.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { folderNameFor } from '../names.ts';
import { noteKeptEdits } from './keptEditsList.ts';
import { keepVersion } from './textCopies.ts';
import { namesOf, SAVED, VERSIONS } from './versionsFolder.ts';

/** Makes a copy among the versions in a folder. Gives its path there; the empty text when it could not, null when none is needed. */
type CopyMaker = (dir: string) => Promise<string | null>;

/** Keeps a text that the writer saved in a file, and the one that they had gone on from. Gives the copy's path. */
export async function keepSavedText(
  shelf: Bookshelf,
  dir: string,
  file: string,
  text: string,
  from?: string,
): Promise<string> {
  if (!text.trim() && !from?.trim()) return '';
  return (await keepSomewhere(shelf, dir, (at) => keepVersion(at, file, text, SAVED, from))) ?? '';
}

/**
 * Makes a copy of what the writer had saved. Where the folder takes none, the copy goes to the program's own, and the writer
 * is told so once. Only that path is absolute.
 */
export async function keepSomewhere(shelf: Bookshelf, dir: string, copyIn: CopyMaker): Promise<string | null> {
  const failed = (error: unknown) => {
    console.error('[library] could not keep a copy', messageOf(error));
    return '';
  };
  const path = await copyIn(dir).catch(failed);
  const { userData } = shelf.host;
  if (path !== '' || !userData || !(await exists(dir))) return path; // or the book itself is gone
  const own = join(userData(), 'Earlier texts', folderNameFor(`${basename(dirname(dir))} ${basename(dir)}`));
  const isFirst = !(await namesOf(own).catch(() => [])).length;
  const copy = await mkdir(own, { recursive: true })
    .then(() => copyIn(own))
    .catch(failed);
  if (copy && isFirst) {
    const told = { bookId: '', chapterId: '', book: join(dir, VERSIONS), chapter: '', path: join(own, VERSIONS) };
    await noteKeptEdits(shelf, told).catch(failed);
  }
  return copy && join(own, copy);
}
