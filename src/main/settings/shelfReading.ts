import { APP_NAME } from '../../shared/brand.ts';
import type { Settings } from '../../shared/settings/types.ts';
import { isMissing } from '../disk.ts';
import { codeOf, messageOf } from '../libraryError.ts';
import { keepBroken } from './computer.ts';
import { settingsPath } from './paths.ts';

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
  if (isMissing(error)) return { created: true };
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
