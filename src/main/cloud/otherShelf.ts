import { readdir } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { exists, isThere } from '../disk.ts';
import { samePath } from '../settings/paths.ts';
import type { Engine } from './engine.ts';
import { loadState } from './state/syncState.ts';
import { SyncError } from './syncError.ts';

/**
 * Another bookshelf on this computer that syncs with a cloud library: two of them would have their books merged. One on a
 * drive that is away counts, one that was deleted does not.
 */
async function otherShelfWith({ deps }: Engine, libraryId: string): Promise<string | null> {
  const { stateDir, library, shelfCloud } = deps;
  if (!stateDir || !libraryId) return null;
  const folder = dirname(stateDir);
  for (const name of await readdir(folder).catch(() => [])) {
    const dir = join(folder, name);
    if (samePath(dir, stateDir)) continue;
    const { libraryId: its, root } = await loadState(dir);
    if (its !== libraryId || !root || samePath(root, library.root())) continue;
    if (!(await exists(root)) && (await isThere(parse(root).root).catch(() => false))) continue;
    const cloud = (await exists(root)) ? await shelfCloud?.(root) : 'unreadable';
    if (cloud === 'unreadable' || (cloud?.enabled && cloud.libraryId === libraryId)) return root;
  }
  return null;
}

export async function requireNoOtherShelf(engine: Engine, libraryId: string): Promise<void> {
  const other = await otherShelfWith(engine, libraryId);
  if (other)
    throw new SyncError(
      'OTHER_SHELF',
      `This Google account's cloud library is already synced with the bookshelf ${other} on this computer, and a Google account holds one cloud library. Use another Google account for this bookshelf, or first turn off cloud sync for the other bookshelf (open it with Change… on the bookshelf).`,
    );
}
