import { mkdir } from 'node:fs/promises';
import { exists } from '../disk.ts';
import { LibraryError } from '../libraryError.ts';
import type { Bookshelf } from './bookshelf.ts';

/**
 * Creates the bookshelf's folder when it is missing, but not where books were a moment ago: a drive was taken out, or
 * someone is moving the folder. An empty one would look like a bookshelf without books and stand in the way of theirs.
 */
export async function makeShelfFolder(shelf: Bookshelf): Promise<void> {
  const root = shelf.root();
  if (shelf.index.size && !(await exists(root)))
    throw new LibraryError(
      'SHELF_MISSING',
      `The bookshelf folder "${root}" cannot be found. Connect its drive, or put the folder back.`,
    );
  await mkdir(root, { recursive: true });
}
