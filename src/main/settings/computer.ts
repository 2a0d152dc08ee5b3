import { copyFile, mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { APP_NAME } from '../../shared/brand.ts';
import type { ComputerChoices } from '../../shared/settings/types.ts';
import { isMissing, readWhole } from '../disk.ts';
import { codeOf, messageOf } from '../libraryError.ts';
import { removeCutOffWrites, writeFileAtomic } from '../textFile/index.ts';
import { computerFile } from './paths.ts';

/** The content of `computer.json`. */
export interface ComputerSettings {
  version: 1;
  /** The bookshelf that opens at the next start. */
  bookshelf: string;
  /** Opened before, the latest first. */
  recent: string[];
  settings: Partial<ComputerChoices>;
  /** The open bookshelf is the documents folder's own, and goes with it when that is moved. */
  inDocuments?: boolean;
  /** The bookshelf that the settings of an older version have yet to be moved to. */
  pending?: string;
}

export const noComputer = (): ComputerSettings => ({ version: 1, bookshelf: '', recent: [], settings: {} });

/** The mode of a file that holds keys. */
export const FOR_THIS_ACCOUNT = 0o600;

/**
 * Writes a settings file in one piece, in a folder that need not be there yet. Without a mode it keeps its own. What an
 * earlier write left there when it was cut off is removed, since it may hold API keys.
 */
export async function writeAtomic(file: string, text: string, mode?: number): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  await writeFileAtomic(file, text, { tries: 5, delay: 100, ...(mode && { mode }) });
  await removeCutOffWrites(file);
}

/** Keeps a damaged file beside itself before anything replaces it. */
export async function keepBroken(file: string): Promise<string> {
  const copy = `${file}.broken-${Date.now()}`;
  await copyFile(file, copy);
  return copy;
}

const backupFile = () => `${computerFile()}.bak`;

async function read(file: string): Promise<ComputerSettings> {
  const data = JSON.parse(await readWhole(file, 'utf8'));
  if (typeof data?.bookshelf !== 'string') throw new Error(`It is not a settings file of ${APP_NAME}.`);
  const recent = Array.isArray(data.recent) ? data.recent.filter((path: unknown) => typeof path === 'string') : [];
  const pending = typeof data.pending === 'string' ? data.pending : undefined;
  return { ...data, recent, settings: Object(data.settings), inDocuments: data.inDocuments === true, pending };
}

export interface ComputerReading {
  data?: ComputerSettings;
  warning?: string;
  /** The file is there but cannot be read now: nothing may be saved in this run. */
  isLocked?: true;
}

export async function readComputer(): Promise<ComputerReading> {
  const file = computerFile();
  try {
    return { data: await read(file) };
  } catch (error) {
    if (isMissing(error)) return {};
    const data = await read(backupFile()).catch(() => undefined);
    if (codeOf(error)) {
      const instead = data ? 'The copy from before their last save is used' : 'Default settings are used';
      const warning = `This computer's ${APP_NAME} settings could not be read right now (${messageOf(error)}). ${instead}, and nothing is saved until ${APP_NAME} starts again.`;
      return { data, warning, isLocked: true };
    }
    const copy = await keepBroken(file).catch(() => '');
    if (data) return { data };
    const kept = copy && ` A copy of the damaged file was kept: ${copy}`;
    return {
      warning: `This computer's ${APP_NAME} settings could not be read (${messageOf(error)}), so they are back to their defaults: if your books are not shown, open your bookshelf again with Change… on the bookshelf.${kept}`,
    };
  }
}

/** Writes `computer.json`; what it held before stays beside it, if that was whole. */
export async function writeComputerFile(data: ComputerSettings): Promise<void> {
  const file = computerFile();
  await read(file)
    .then(
      () => copyFile(file, backupFile()),
      () => {},
    )
    .catch(() => {});
  await writeAtomic(file, JSON.stringify(data, null, 2));
}
