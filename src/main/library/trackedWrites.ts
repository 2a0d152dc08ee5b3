import { readFileSync, renameSync } from 'node:fs';
import { link, rm } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { areOneFile, isMissing, makeFolder, moveOnce, retry } from '../disk.ts';
import { codeOf, LibraryError } from '../libraryError.ts';
import { sha1 } from '../sha1.ts';
import { temporaryFor, writeSuccessor } from '../textFile/index.ts';
import type { Bookshelf } from './bookshelf.ts';

/** For so long a change on disk that holds what was written last counts as the program's own. */
export const SELF_WRITE_MS = 30_000;

/** Remembers a write, so that the watcher drops its echo. A removal is remembered as a write of the empty text. */
export function noteSelfWrite(shelf: Bookshelf, file: string, content: string | Uint8Array): void {
  shelf.selfWrites.set(resolve(file), { hash: sha1(content), at: Date.now() });
}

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
  const own = shelf.selfWrites.get(path)!;
  own.replaces = before?.hash;
  const temporary = temporaryFor(file);
  try {
    await writeInFolder(() => writeSuccessor(temporary, file, content), dirname(file));
    await retry(() => putInPlace(temporary, file, read), tries);
    own.replaces = undefined;
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

/** Writes into a folder, which is made when there is none yet. */
async function writeInFolder(write: () => Promise<void>, folder: string): Promise<void> {
  try {
    await write();
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') throw error;
    await makeFolder(folder);
    await write();
  }
}

async function putInPlace(temporary: string, file: string, read?: Uint8Array | null): Promise<void> {
  if (read === null && (await linkAsNew(temporary, file))) return rm(temporary).catch(() => {});
  if (read === undefined) return moveOnce(temporary, file);
  await moveOnce(temporary, file, () => {
    checkUnchanged(file, read);
    // At once: in the time that a thread takes to wake up, another program's write could be lost.
    renameSync(temporary, file);
  });
}

/** Gives a file a second name that must be new, in one step. False on a drive without links. */
async function linkAsNew(existing: string, file: string): Promise<boolean> {
  try {
    await link(existing, file);
    return true;
  } catch (error) {
    if (await areOneFile(existing, file)) return true; // made, whatever the drive says of it
    if (codeOf(error) === 'EEXIST') throw new ChangedMeanwhile(file);
    return false;
  }
}

/** Another program wrote a file between the reading and the writing of a change. */
export class ChangedMeanwhile extends LibraryError {
  constructor(file: string) {
    super('IO', `Another program was changing ${basename(file)} at the same moment, so it was left alone. Try again.`);
  }
}

/**
 * Fails with `ChangedMeanwhile` unless a file still holds what was read from it. It does not wait its turn among other
 * work: the less time passes before the file is replaced, the less can happen to it.
 */
export function checkUnchanged(file: string, read: Uint8Array | null): void {
  let now: Buffer | null = null;
  try {
    now = readFileSync(file);
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
  if (now ? !read || !now.equals(read) : read) throw new ChangedMeanwhile(file);
}

/** Runs a change that reads, works and writes, and starts it again when another program got in between. */
export async function undisturbed<Result>(change: () => Promise<Result>): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await change();
    } catch (error) {
      if (!(error instanceof ChangedMeanwhile) || attempt === 5) throw error;
    }
  }
}

/** Whether a content seen on disk is the program's own recent write. Any other content ends that time early. */
export function isSelfWrite(shelf: Bookshelf, file: string, content: string | Uint8Array): boolean {
  const path = resolve(file);
  const own = shelf.selfWrites.get(path);
  if (!own) return false;
  const hash = sha1(content);
  if ((hash === own.hash || hash === own.replaces) && Date.now() - own.at < SELF_WRITE_MS) return true;
  shelf.selfWrites.delete(path);
  return false;
}
