import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { IMAGE_DIR } from '../../shared/book/images/index.ts';
import { entriesIn, orMissing } from '../disk.ts';
import { inTime } from '../inTime.ts';
import { LibraryError } from '../libraryError.ts';
import { mapParallel } from '../parallel.ts';
import { idInFileName } from './names.ts';

/** A record that has not come so long after the last file has no way to come any more. */
const QUIET_MS = 5 * 60_000;
/** Files that are looked at at once. */
const WIDTH = 8;

export const ARRIVING = 'ARRIVING';

/**
 * Fails while a folder without a record may be a book on its way from another computer, whose files a sync service brings
 * in any order. The program itself has named such a book's chapters, and made a record for them.
 */
export async function requireArrived(dir: string, chapters: readonly string[]): Promise<void> {
  if (!chapters.some((file) => idInFileName(file)) || Date.now() - (await lastArrival(dir)) > QUIET_MS) return;
  throw new LibraryError(
    ARRIVING,
    'The list of its chapters, book.json, is not here yet. If this book comes from another computer, it is still on its way. If nothing more comes for five minutes, Marrowleaf makes a new list.',
  );
}

/**
 * When the last file came. Sync services give files the time of their last change elsewhere; when that was done to them is
 * known to the system alone.
 */
async function lastArrival(dir: string): Promise<number> {
  const folders = [dir, join(dir, 'chapters'), join(dir, IMAGE_DIR)];
  const files = await mapParallel(folders, WIDTH, async (folder) =>
    (await entriesIn(folder)).filter((entry) => entry.isFile()).map(({ name }) => join(folder, name)),
  );
  const times = await mapParallel(files.flat(), WIDTH, async (file) => {
    const status = await orMissing(
      inTime(file, () => stat(file)),
      null,
    );
    return status?.ctimeMs ?? 0;
  });
  return Math.max(0, ...times);
}
