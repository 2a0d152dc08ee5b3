import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { recordOf, textOf } from '../../shared/book/values.ts';
import { exists, move, readWhole } from '../disk.ts';
import { pathKey, userData } from '../settings/paths.ts';
import { sha1 } from '../sha1.ts';
import { loadState, saveState } from './state/syncState.ts';

/** Where this computer keeps the sync state of a bookshelf: outside it, since the state names this computer. */
export const shelfStateDir = (shelf: string): string => {
  const digest = sha1(pathKey(shelf));
  return join(userData(), 'bookshelves', digest.slice(0, 16));
};

/**
 * Has a bookshelf that is found in another place go on there with what this computer has set and knows of its sync. What is
 * known names the folder that it is about, and would count for no other.
 */
export async function moveSyncState(from: string, to: string): Promise<void> {
  const [old, own] = [shelfStateDir(from), shelfStateDir(to)];
  if (await exists(own)) return;
  const state = await loadState(old);
  if (state.root === from) await saveState(old, { ...state, root: to });
  await move(old, own);
}

/** Brings the state that older versions kept for one bookshelf alone to that bookshelf's folder. */
export async function moveOldSyncState(openShelf: string): Promise<void> {
  const [old, oldBases] = [join(userData(), 'cloud-sync.json'), join(userData(), 'cloud-base')];
  const text = await readWhole(old, 'utf8').catch(() => '');
  const root = rootIn(text);
  if (root === undefined) return;
  const folder = shelfStateDir(root || openShelf);
  if (await exists(join(folder, 'cloud-sync.json'))) return;
  await mkdir(folder, { recursive: true });
  await move(old, join(folder, 'cloud-sync.json'));
  await move(oldBases, join(folder, 'cloud-base')).catch(() => {}); // there may be none
}

function rootIn(text: string): string | undefined {
  try {
    return textOf(recordOf(JSON.parse(text)).root);
  } catch {
    return undefined;
  }
}
