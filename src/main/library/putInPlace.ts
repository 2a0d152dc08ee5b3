import { readFileSync, renameSync, unlinkSync } from 'node:fs';
import { link, rename, rm } from 'node:fs/promises';
import { basename } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { areOneFile, isMissing, move, moveOnce, orMissing } from '../disk.ts';
import { type FileCalls, fileCalls } from '../fileCalls.ts';
import { codeOf, LibraryError } from '../libraryError.ts';
import { temporaryFor } from '../textFile/index.ts';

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
function checkUnchanged(file: string, read: Uint8Array | null): void {
  let now: Buffer | null = null;
  try {
    now = readFileSync(file);
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
  if (now ? !read || !now.equals(read) : read) throw new ChangedMeanwhile(file);
}

/** A program that writes a file in one go is waited for so many milliseconds. */
const SHORT_WAIT = 64;

/** Fails while another program has a file open to write to it: the rest of its text would go nowhere. */
async function checkAtRest(calls: FileCalls, file: string): Promise<void> {
  for (let pause = 1; calls.isOpenForWriting(file); pause *= 2) {
    if (pause > SHORT_WAIT / 2)
      throw new LibraryError('IN_USE', `Another program is still writing ${basename(file)}, so it was left alone.`);
    await sleep(pause);
  }
}

/**
 * Puts a temporary file, which holds `content`, in the place of a file that held `read`, null for none. Fails with
 * `ChangedMeanwhile` when that holds anything else.
 */
export async function putInPlace(
  temporary: string,
  file: string,
  content: Uint8Array,
  read: Uint8Array | null,
): Promise<void> {
  if (!read && (await linkAsNew(temporary, file))) return rm(temporary).catch(() => {});
  const calls = await fileCalls();
  if (calls) await checkAtRest(calls, file);
  if (calls && read && (await exchange(calls, temporary, file, content, read))) return;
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

/**
 * Lets a file and its successor change places, and then looks at what came out: a text that another program wrote since
 * the last look goes back to its place. False when nothing was done, as on a drive that cannot do it.
 */
async function exchange(
  calls: FileCalls,
  temporary: string,
  file: string,
  content: Uint8Array,
  read: Uint8Array,
): Promise<boolean> {
  checkUnchanged(file, read);
  // In this order, programs that watch the folder hear last that the file is there.
  if (!calls.exchange(file, temporary)) return false;
  if (await discard(calls, temporary, read)) return true;
  if (calls.exchange(file, temporary)) await discard(calls, temporary, content);
  // What is still there is another program's text, too. It is kept when the book is opened next, as after a power cut.
  await rename(temporary, temporaryFor(file)).catch(() => {});
  throw new ChangedMeanwhile(file);
}

/** Removes a file that held `read`, null for none. Fails with `ChangedMeanwhile` when it holds anything else. */
export async function removeUnchanged(file: string, read: Uint8Array | null): Promise<void> {
  checkUnchanged(file, read);
  const taken = temporaryFor(file);
  const isTaken = read && (await orMissing(move(file, taken), null)) !== null;
  if (!isTaken || (await discard(await fileCalls(), taken, read))) return;
  if (await linkAsNew(taken, file)) remove(taken);
  else await move(taken, file);
  throw new ChangedMeanwhile(file);
}

/** For so many milliseconds a program that has a file open may finish writing to it. */
const PATIENCE = 200;

/** Removes a file that was taken from its place. False when it does not hold what was read from it there. */
async function discard(calls: FileCalls | null, taken: string, read: Uint8Array): Promise<boolean> {
  for (let pause = 1; pause < PATIENCE; pause *= 2) {
    const isOpen = calls?.isOpenForWriting(taken); // Asked first: what nobody can write to has its last word.
    if (!holds(taken, read)) return false;
    if (!isOpen) {
      remove(taken);
      return true;
    }
    await sleep(pause);
  }
  return true; // It stays: a text that is still written to it is kept when the book is opened next.
}

/** At once, like the rename that it completes. What cannot be removed is cleared away when the book is opened next. */
function remove(taken: string): void {
  try {
    unlinkSync(taken);
  } catch {}
}

function holds(file: string, bytes: Uint8Array): boolean {
  try {
    return readFileSync(file).equals(bytes);
  } catch {
    return false;
  }
}
