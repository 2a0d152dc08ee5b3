import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { exists, isBehindLink, move } from '../disk.ts';
import { extendedName, splitName } from '../fittingName.ts';
import type { Bookshelf } from './bookshelf.ts';
import { uniqueTarget } from './names.ts';
import { pathInside } from './paths.ts';

/** Holds what the recycle bin did not take, and the chapters that AI agents take out of a book. */
export const DELETED = '.deleted';

/** Moves a file or folder to the system's recycle bin. What has left its place is there, whatever the system reports. */
export async function recycle(shelf: Bookshelf, path: string, mayAsk = false): Promise<void> {
  try {
    await shelf.host.moveToTrash(path, mayAsk);
  } catch (error) {
    if (await exists(path)) throw error;
  }
}

/** Moves a file or folder to the recycle bin, else under `name` to the hidden folder that `dir` has for it. */
export async function discard(shelf: Bookshelf, dir: string, path: string, name: string): Promise<void> {
  try {
    await recycle(shelf, path);
  } catch {
    const deleted = join(dir, DELETED);
    await mkdir(deleted, { recursive: true });
    const kept = await uniqueTarget(deleted, name);
    await move(path, kept);
  }
}

/**
 * Removes a file or folder inside `dir`. A path that leads outside `dir`, be it through a link, or to `dir` itself, is left
 * alone.
 */
export async function trashChapterFile(shelf: Bookshelf, dir: string, file: string): Promise<void> {
  const path = pathInside(dir, file);
  if (!path || (await isBehindLink(dir, path)) || !(await exists(path))) return;
  const [name, type] = splitName(basename(path));
  await discard(shelf, dir, path, extendedName(`${Date.now()}-${name}`, type));
}
