import { join } from 'node:path';
import { pathKey, userData } from '../settings/paths.ts';
import { sha1 } from '../sha1.ts';

/** Where this computer keeps the sync state of a bookshelf: outside it, since the state names this computer. */
export const shelfStateDir = (shelf: string): string => {
  const digest = sha1(pathKey(shelf));
  return join(userData(), 'bookshelves', digest.slice(0, 16));
};
