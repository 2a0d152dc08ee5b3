import { dirname } from 'node:path';
import { APP_NAME } from '../../shared/brand.ts';
import type { Settings } from '../../shared/settings/types.ts';
import { exists, isMissing } from '../disk.ts';
import { codeOf, messageOf } from '../libraryError.ts';
import { keepBroken } from './computer.ts';
import { configDirFor, settingsPath } from './paths.ts';

/** What came of reading a bookshelf's settings. */
export interface ShelfReading {
  settings: Settings;
  /** The bookshelf had no settings yet. */
  created: boolean;
  writable: boolean;
  reason?: 'unreachable' | 'unreadable';
  error?: string;
  warning?: string;
  /** Some provider or detector has only keys that another account saved. */
  keysElsewhere: boolean;
}

/** What a failure to read a bookshelf's settings means for this run. */
export async function explainFailure(shelf: string, error: unknown): Promise<Partial<ShelfReading>> {
  const message = messageOf(error);
  if (isMissing(error)) {
    if (await exists(dirname(configDirFor(shelf)))) return { created: true };
    return {
      writable: false,
      reason: 'unreachable',
      warning: `The bookshelf ${shelf} cannot be reached right now (is its drive or network folder connected?). ${APP_NAME} is using default settings and leaves the bookshelf's own settings alone. Connect it and start ${APP_NAME} again, or open another bookshelf with Change… on the bookshelf.`,
    };
  }
  if (codeOf(error))
    return {
      writable: false,
      reason: 'unreadable',
      error: message,
      warning: `The settings of the bookshelf ${shelf} could not be read right now (${message}). ${APP_NAME} is using default settings and leaves the file as it is; start ${APP_NAME} again to use them.`,
    };
  try {
    await keepBroken(settingsPath(shelf));
  } catch (copyError) {
    return {
      writable: false,
      reason: 'unreadable',
      error: message,
      warning: `The settings file of this bookshelf could not be read (${message}), and no copy of it could be kept (${messageOf(copyError)}). ${APP_NAME} is using default settings and leaves the file as it is.`,
    };
  }
  return {
    warning: `The settings file of this bookshelf could not be read (${message}); defaults were restored and a backup was kept.`,
  };
}
