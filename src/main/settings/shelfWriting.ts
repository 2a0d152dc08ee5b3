import type { Settings } from '../../shared/settings/types.ts';
import { FOR_THIS_ACCOUNT, writeAtomic } from './computer.ts';
import { serializeSettings } from './file/index.ts';
import { type KeyGuard, plainKeys } from './keys.ts';
import { settingsPath } from './paths.ts';
import { shelfPart } from './record.ts';

/**
 * Writes a bookshelf's settings beside it. With keys in plain text only this account may read them, unless others keep
 * theirs in the file, too.
 */
export function writeShelfSettings(shelf: string, settings: Settings, guard: KeyGuard): Promise<void> {
  const isShared = Object.values(settings.lockedKeys).some((keys) => keys.length);
  const isSecret = plainKeys(settings, guard).size > 0 && !isShared;
  const text = serializeSettings(shelfPart(settings), guard);
  return writeAtomic(settingsPath(shelf), text, isSecret ? FOR_THIS_ACCOUNT : undefined);
}
