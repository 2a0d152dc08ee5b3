import { rm } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { SERIES_ROOT } from '../../shared/characters/set.ts';
import { flushFolder, makeFolder, moveOnce, retry } from '../disk.ts';
import { codeOf } from '../libraryError.ts';
import { sha1 } from '../sha1.ts';
import { temporaryFor, writeSuccessor } from '../textFile/index.ts';
import type { Bookshelf } from './bookshelf.ts';
import { ARCHIVE } from './paths.ts';
import { ChangedMeanwhile, putInPlace } from './putInPlace.ts';

/** For so long a change on disk that holds what was written last counts as the program's own. */
const SELF_WRITE_MS = 30_000;

/** Remembers a write, so that the watcher drops its echo. A removal is remembered as a write of the empty text. */
export function noteSelfWrite(shelf: Bookshelf, file: string, content: string | Uint8Array): void {
  shelf.selfWrites.set(resolve(file), { hash: sha1(content), at: Date.now() });
}

/** A change from outside has come into a file by way of the program, and is to be told like any other. */
export const forgetSelfWrite = (shelf: Bookshelf, file: string): boolean => shelf.selfWrites.delete(resolve(file));

export interface TrackedWriteOptions {
  /** With a single try, a text never lands on top of what the program that holds the file open is about to write. */
  tries?: number;
  /**
   * What the file held when it was read for this change, null for no file. When it holds anything else by the time the
   * new content would take its place, the write fails with `ChangedMeanwhile`.
   */
  read?: Uint8Array | null;
}

/** Writes a file of the bookshelf in one piece, as the program's own. */
export async function writeFileTracked(
  shelf: Bookshelf,
  file: string,
  content: string | Uint8Array,
  { tries = 6, read }: TrackedWriteOptions = {},
): Promise<void> {
  const path = resolve(file);
  const before = shelf.selfWrites.get(path);
  noteSelfWrite(shelf, file, content);
  const temporary = temporaryFor(file);
  try {
    await writeInFolder(shelf, () => writeSuccessor(temporary, path, content), dirname(path));
    const bytes = Buffer.from(content);
    await retry(
      () => (read === undefined ? moveOnce(temporary, file) : putInPlace(temporary, file, bytes, read)),
      tries,
    );
    if (read !== undefined) void flushFolder(dirname(path)); // it takes as long as the write did: nobody waits for it
  } catch (error) {
    // The one before stays the last write, of which the watcher may still have to hear.
    if (before) shelf.selfWrites.set(path, before);
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

/** Writes into a folder, which is made when there is none yet. A book's own is not: it has another name by now. */
async function writeInFolder(shelf: Bookshelf, write: () => Promise<void>, folder: string): Promise<void> {
  try {
    await write();
  } catch (error) {
    if (codeOf(error) !== 'ENOENT' || isHome(shelf, folder)) throw error;
    await makeFolder(folder);
    await write();
  }
}

/** Whether a folder's place is that of a book or a series. */
function isHome(shelf: Bookshelf, folder: string): boolean {
  const root = resolve(shelf.root());
  return [root, join(root, ARCHIVE), join(root, SERIES_ROOT)].includes(dirname(folder));
}

/**
 * Runs a change that finds its book, reads, works and writes. It is started again when another program got in between, and
 * wrote the same file or gave the book's folder another name.
 */
export async function undisturbed<Result>(change: () => Promise<Result>): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await change();
    } catch (error) {
      const isOvertaken = error instanceof ChangedMeanwhile || codeOf(error) === 'ENOENT';
      if (!isOvertaken || attempt === 5) throw error;
    }
  }
}

/** Whether a content seen on disk is the program's own recent write. Any other content ends that time early. */
export function isSelfWrite(shelf: Bookshelf, file: string, content: string | Uint8Array): boolean {
  const path = resolve(file);
  const own = shelf.selfWrites.get(path);
  if (!own) return false;
  if (sha1(content) === own.hash && Date.now() - own.at < SELF_WRITE_MS) return true;
  shelf.selfWrites.delete(path);
  return false;
}
