import { join } from 'node:path';
import { same } from '../../shared/book/json.ts';
import type { CloudSettings } from '../../shared/cloud/types.ts';
import { readWhole } from '../disk.ts';
import { FOR_THIS_ACCOUNT, writeAtomic } from '../settings/computer.ts';
import { cloudFrom } from '../settings/file/index.ts';
import { loadState } from './state/syncState.ts';
import { shelfStateDir } from './stateDir.ts';

// A sync service that carries a bookshelf's folder carries its settings file, too. What each computer has set of cloud sync
// is its own all the same, so it is kept beside the sync state.
const fileFor = (shelf: string) => join(shelfStateDir(shelf), 'cloud-settings.json');

/** What is in force here: the settings in the bookshelf's file, unless this computer has some of its own for that library. */
export async function ownCloudSettings(shelf: string, inFile: CloudSettings): Promise<CloudSettings> {
  const own = await readOwn(shelf);
  if (!own) return inFile;
  if (!own.enabled) return own; // the writer turned it off here
  if (same(own, inFile) || (inFile.libraryId && inFile.libraryId !== own.libraryId)) return inFile;
  const { libraryId } = await loadState(shelfStateDir(shelf));
  return libraryId === own.libraryId ? own : inFile;
}

/** Keeps them, once sync has been on here. */
export async function keepCloudSettings(shelf: string, cloud: CloudSettings): Promise<void> {
  const own = await readOwn(shelf);
  if ((own || cloud.enabled) && !same(own, cloud))
    await writeAtomic(fileFor(shelf), JSON.stringify(cloud, null, 2), FOR_THIS_ACCOUNT);
}

async function readOwn(shelf: string): Promise<CloudSettings | undefined> {
  try {
    return cloudFrom(JSON.parse(await readWhole(fileFor(shelf), 'utf8')));
  } catch {
    return undefined;
  }
}
