import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { IDS_MADE_UP, type Manifest, OTHER_FORMAT } from '../../shared/book/types.ts';
import { type Entry, entriesIn, orMissing } from '../disk.ts';
import { mapParallel } from '../parallel.ts';
import { _adoptFolder, hasChapterFiles } from './adoptFolder.ts';
import type { BookLocation, Bookshelf } from './bookshelf.ts';
import { _settleReplacement, isCutOff } from './manuscript/cutOffReplacement.ts';
import { isSystemFolder } from './names.ts';
import type { QueueToken } from './queue.ts';
import { readManifest, writeManifest } from './record/manifest.ts';
import { undisturbed } from './trackedWrites.ts';

/** Folders that are read at once. */
const WIDTH = 8;
/** Some programs replace a file by removing it first. A record that is missing for longer than this is not there. */
const REPLACING_MS = 200;

/** A folder of the bookshelf that is a book, or that failed to be read as one. */
export type FoundFolder = BookLocation & ({ m: Manifest; error?: undefined } | { m?: undefined; error: unknown });

/** Has a repair made in the queue: in a turn of its own, or in the one from which the scan was started. */
export type InTurn = <Result>(repair: (token: QueueToken) => Promise<Result>) => Promise<Result>;

/** Whether an entry of a bookshelf can be a book: the system, the program and others have folders there, too. */
export const mayBeBook = (entry: Entry): boolean =>
  entry.isDirectory() && !/^[_.]/.test(entry.name) && !isSystemFolder(entry.name);

/** The book folders directly in a folder. */
export async function scanFolder(
  shelf: Bookshelf,
  base: string,
  location: BookLocation['location'],
  inTurn: InTurn,
): Promise<FoundFolder[]> {
  const tryOut = async (dir: string, read: () => Promise<Manifest | null>): Promise<FoundFolder | null> => {
    try {
      const m = await read();
      return m && { dir, location, m };
    } catch (error) {
      return { dir, location, error };
    }
  };
  // Only a folder that does not exist holds no books: what cannot be listed now must not look like an emptied shelf.
  const folders = (await entriesIn(base)).filter(mayBeBook).map(({ name }) => join(base, name));
  const found = await mapParallel(folders, WIDTH, (dir) => tryOut(dir, () => readFolder(shelf, dir, inTurn)));

  const unknown = await mapParallel(
    folders,
    WIDTH,
    async (dir, place) => !found[place] && (await hasChapterFiles(dir)),
  );
  if (unknown.includes(true)) await sleep(REPLACING_MS);
  for (const [place, dir] of folders.entries())
    if (unknown[place]) found[place] = await tryOut(dir, () => inTurn((token) => _adoptFolder(shelf, token, dir)));
  return found.filter((folder) => folder !== null);
}

/** The record of a folder, put in order where that is needed; null for a folder without one. */
const readFolder = (shelf: Bookshelf, dir: string, inTurn: InTurn): Promise<Manifest | null> =>
  orMissing(readInOrder(shelf, dir, inTurn), null);

async function readInOrder(shelf: Bookshelf, dir: string, inTurn: InTurn): Promise<Manifest> {
  const m = await readManifest(dir);
  if (await isCutOff(shelf, dir)) await inTurn((token) => _settleReplacement(shelf, token, dir));
  return needsStoring(m) ? inTurn((token) => _storeAsRead(shelf, token, dir)) : m;
}

const needsStoring = (m: Manifest) => m[IDS_MADE_UP] || m[OTHER_FORMAT];

/**
 * Stores made-up ids, and a record from another text format, so that every later reading finds the same. A book whose
 * record another program wrote anew, without an id, keeps the one that it had: it may be open.
 */
const _storeAsRead = (shelf: Bookshelf, _token: QueueToken, dir: string): Promise<Manifest> =>
  undisturbed(async () => {
    const [id] = [...shelf.index].find(([, book]) => book.dir === dir) ?? [];
    const m = await readManifest(dir, id);
    if (needsStoring(m)) await writeManifest(shelf, dir, m, { touch: false, isRepair: true });
    return m;
  });
