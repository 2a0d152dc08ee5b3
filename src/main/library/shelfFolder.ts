import { readdir } from 'node:fs/promises';
import { exists } from '../disk.ts';
import { inTime } from '../inTime.ts';
import { LibraryError } from '../libraryError.ts';
import { settingsPath } from '../settings/paths.ts';
import type { Bookshelf } from './bookshelf.ts';

/** Bookshelves that were begun, in this run or before. */
const begun = new Set<string>();
/** Those that have had books, and settings beside them, in this run. */
const settled = new Set<string>();

/** Says that a bookshelf was in use before this run. */
export const noteBegun = (root: string): void => void begun.add(root);

/** Says that the writer opens a bookshelf: its folder counts as it is, whatever it held before. */
export const noteOpened = (root: string): void => void settled.delete(root);

/** Where a service takes the books away one by one, a running program makes its guides anew behind it. */
const holdsBooks = (names: readonly string[]): boolean =>
  names.some((name) => !/^(?:readme|agents|claude)\.md$/i.test(name));

/**
 * Whether a bookshelf's folder can be reached. Once begun, it holds its guides at least: an empty one is the place that its
 * drive leaves behind, or a move of all that was in it. So is an empty one with settings beside it, and one that has lost both
 * its books and its settings.
 */
export async function isShelfThere(root: string): Promise<boolean> {
  try {
    const names = await inTime(root, () => readdir(root));
    const hasBooks = holdsBooks(names);
    if (names.length) noteBegun(root);
    if (hasBooks && settled.has(root)) return true;
    const hasSettings = await exists(settingsPath(root));
    if (hasBooks && hasSettings) settled.add(root);
    if (!names.length) return !hasSettings && !begun.has(root);
    return hasBooks || hasSettings || !settled.has(root);
  } catch {
    return false;
  }
}

/** Whether a bookshelf was begun: its folder holds its guides at least. */
export const isBegun = (root: string): Promise<boolean> =>
  inTime(root, () => readdir(root)).then(
    (names) => names.length > 0,
    () => false,
  );

/** Whether nothing in a bookshelf's folder is the writer's. */
export const isLeftBehind = (root: string): Promise<boolean> =>
  inTime(root, () => readdir(root)).then(
    (names) => !holdsBooks(names),
    () => true,
  );

/** Whether the open bookshelf can be reached at this moment. While it cannot, what is missing there is not deleted. */
export const isReachable = (shelf: Bookshelf): Promise<boolean> => isShelfThere(shelf.root());

/**
 * Refuses work on a bookshelf that cannot be reached: its drive was taken out, or someone is moving the folder. One made in
 * its place would look like a bookshelf without books, and stand in the way of theirs.
 */
export async function requireShelf(shelf: Bookshelf): Promise<void> {
  if (await isReachable(shelf)) return;
  throw new LibraryError(
    'SHELF_MISSING',
    `The bookshelf "${shelf.root()}" cannot be reached right now. Connect its drive or network folder, or put the folder back.`,
  );
}
