import { createHash } from 'node:crypto';
import { join, resolve } from 'node:path';
import { userData } from '../settings/paths.ts';

/** Where this computer keeps the sync state of a bookshelf: outside it, since the state names this computer. */
export const shelfStateDir = (shelf: string): string => {
  const digest = createHash('sha1').update(resolve(shelf).toLowerCase()).digest('hex');
  return join(userData(), 'bookshelves', digest.slice(0, 16));
};
