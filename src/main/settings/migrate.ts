import { mkdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Settings } from '../../shared/settings/types.ts';
import type { Protection } from '../../shell/index.ts';
import { exists, isMissing, move, readWhole } from '../disk.ts';
import { codeOf, messageOf } from '../libraryError.ts';
import { parseSettings } from './file/index.ts';
import { type KeyGuard, keyHolders } from './keys.ts';
import { configDirFor, documentsDir, fontsDir, settingsPath } from './paths.ts';
import { writeShelfSettings } from './shelfWriting.ts';

// Versions before 1.8.5 kept everything in one file in the documents folder, with the added fonts beside it.
export const oldSettingsFile = (): string => join(documentsDir(), 'Tallowmark_Settings.xml');
const oldFontsFolder = () => join(documentsDir(), 'Tallowmark_Fonts');
const keptFile = (shelf: string) => join(configDirFor(shelf), 'settings-before-1.8.5.xml');

export interface OldSettings {
  settings?: Settings;
  guard: KeyGuard;
  /** Why there are none: the file is there, but cannot be read now, or is damaged. */
  locked?: string;
  damaged?: string;
}

export async function readOldSettings(protection: Protection | undefined): Promise<OldSettings> {
  const guard: KeyGuard = { protection, plainInFile: new Map() };
  try {
    return { settings: parseSettings(await readWhole(oldSettingsFile(), 'utf8'), guard), guard };
  } catch (error) {
    if (isMissing(error)) return { guard };
    return codeOf(error) ? { locked: messageOf(error), guard } : { damaged: messageOf(error), guard };
  }
}

export interface Migration {
  warning?: string;
  /** The old settings, when their API keys are to join settings that the bookshelf had already. */
  carry?: Settings;
  /** The old settings cannot be read now, so nothing may take their place. */
  hold?: true;
  /** All is moved that can be: the next start has nothing left to do. */
  isDone?: true;
}

/** Moves the settings and fonts of an older version next to a bookshelf, writing over nothing there. */
export async function finishMigration(shelf: string, protection: Protection | undefined): Promise<Migration> {
  const file = oldSettingsFile();
  const { settings: old, guard, locked, damaged } = await readOldSettings(protection);
  if (locked)
    return {
      hold: true,
      warning: `Your settings from an older version (${file}) could not be read right now (${locked}); they are moved next to your bookshelf at the next start.`,
    };
  const warnings: string[] = [];
  if (damaged)
    warnings.push(
      `Your settings from an older version could not be read (${damaged}), so default settings are in use. The old file was left as it is: ${file}`,
    );
  let carry: Settings | undefined;
  const leftBehind: string[] = [];
  try {
    if (old) {
      if (await exists(settingsPath(shelf))) carry = old;
      else await writeShelfSettings(shelf, old, guard);
      if (!(await moveAside(file, keptFile(shelf))) && (await exists(file))) leftBehind.push(file);
    }
    const fonts = oldFontsFolder();
    if (!(await moveAside(fonts, fontsDir(shelf))) && (await exists(fonts))) leftBehind.push(fonts);
  } catch (error) {
    return {
      carry,
      warning: `Your settings and added fonts from an older version could not all be moved next to your bookshelf (${messageOf(error)}); this is tried again at the next start.`,
    };
  }
  if (carry && leftBehind.length) {
    const hint = leftBehind.includes(oldFontsFolder())
      ? ' (add those fonts again in Settings → Fonts if you need them)'
      : '';
    warnings.push(
      `This bookshelf already had settings of its own (saved on another computer, perhaps), so those are used here, with your AI keys added. What your older version had was left where it was: ${leftBehind.join(' and ')}${hint}.`,
    );
  }
  return { carry, warning: warnings.join('\n\n') || undefined, isDone: true };
}

/** Gives every provider and detector without a key the old one. */
export function carryKeys(settings: Settings, old: Settings): void {
  const oldKeys = new Map(keyHolders(old).map(({ name, holder }) => [name, holder.apiKey]));
  for (const { name, holder } of keyHolders(settings)) holder.apiKey ||= oldKeys.get(name) ?? '';
}

/** Moves a file or folder, also to another drive; false when there is none, or something is there already. */
async function moveAside(from: string, to: string): Promise<boolean> {
  if (!(await exists(from)) || (await exists(to))) return false;
  await mkdir(dirname(to), { recursive: true });
  try {
    await move(from, to, 1);
    return true;
  } catch {
    // another drive, for example
  }
  const { copyFolder } = await import('../library/moveFolder.ts'); // all that it loads would hold up each start
  const partial = `${to}.partial-${Date.now()}`;
  try {
    await copyFolder(from, partial);
    await move(partial, to, 1);
  } catch (error) {
    await rm(partial, { recursive: true, force: true }).catch(() => {});
    throw error;
  }
  await rm(from, { recursive: true, force: true }).catch(() => {});
  return true;
}
