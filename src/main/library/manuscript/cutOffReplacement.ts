import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { allChapters } from '../../../shared/book/structure/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { exists } from '../../disk.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { putBack } from '../moves.ts';
import { chapterFile } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { readManifest } from '../record/manifest.ts';
import { discard } from '../trash.ts';

/** Hidden folders of a book: the new texts before they take their place, and the old ones after they left it. */
export const ARRIVING = '.manuscript-new-';
export const REPLACED = '.manuscript-replaced-';

const isTrace = (name: string) => name.startsWith(ARRIVING) || name.startsWith(REPLACED);

/**
 * Whether the replacing of a book's manuscript was cut off, as by a power cut. It can only have been an earlier run of
 * the program, so each book is looked at once.
 */
export async function isCutOff(shelf: Bookshelf, dir: string): Promise<boolean> {
  if (shelf.lookedThrough.has(dir)) return false;
  if ((await readdir(dir)).some(isTrace)) return true;
  shelf.lookedThrough.add(dir);
  return false;
}

/** Ends a replacement that was cut off: the old text comes back, unless the record lists the new one already. */
export async function _settleReplacement(shelf: Bookshelf, _token: QueueToken, dir: string): Promise<void> {
  const m = await readManifest(dir);
  const traces = (await readdir(dir)).filter(isTrace);
  for (const name of traces)
    if (name.startsWith(REPLACED) && !(await isOutOfUse(join(dir, name), m))) await bringBack(shelf, dir, name, m);
  for (const name of traces) if (await exists(join(dir, name))) await discard(shelf, dir, join(dir, name), name);
  shelf.lookedThrough.add(dir);
}

const isOutOfUse = async (folder: string, m: Manifest): Promise<boolean> =>
  !(await holdsListed(folder, m)) && exists(join(folder, 'chapters'));

/** Whether a folder has any chapter of the record in its place. */
async function holdsListed(folder: string, m: Manifest): Promise<boolean> {
  for (const { chapter } of allChapters(m)) {
    const file = chapterFile(folder, m, chapter.file);
    if (file && (await exists(file))) return true;
  }
  return false;
}

async function bringBack(shelf: Bookshelf, dir: string, name: string, m: Manifest): Promise<void> {
  const folder = join(dir, name);
  // New chapters that no record lists would be taken in beside the old ones, unless some of those are back already.
  const [old, current] = [join(folder, 'chapters'), join(dir, 'chapters')];
  if ((await exists(old)) && (await exists(current)) && !(await holdsListed(dir, m)))
    await discard(shelf, dir, current, `${name}-chapters`);
  await putBack(folder, dir);
}
