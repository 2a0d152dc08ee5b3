import { chmod } from 'node:fs/promises';
import type { Settings } from '../../shared/settings/types.ts';
import { removeCutOffWrites } from '../textFile/index.ts';
import { FOR_THIS_ACCOUNT, writeAtomic } from './computer.ts';
import { serializeSettings } from './file/index.ts';
import { type KeyGuard, plainKeys } from './keys.ts';
import { settingsPath } from './paths.ts';
import { shelfPart } from './record.ts';

/**
 * Writes a bookshelf's settings beside it. With keys in plain text only this account may read them, unless others keep
 * theirs in the file, too. One that says the same already (`isInFile`) stays as it is.
 */
export async function writeShelfSettings(
  shelf: string,
  settings: Settings,
  guard: KeyGuard,
  isInFile = false,
): Promise<void> {
  const isShared = Object.values(settings.lockedKeys).some((keys) => keys.length);
  const isSecret = plainKeys(settings, guard).size > 0 && !isShared;
  const file = settingsPath(shelf);
  const mode = isSecret ? FOR_THIS_ACCOUNT : undefined;
  if (!isInFile) return writeAtomic(file, serializeSettings(shelfPart(settings), guard), mode);
  if (mode) await chmod(file, mode);
  await removeCutOffWrites(file);
}
