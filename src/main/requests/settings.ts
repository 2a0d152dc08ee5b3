import { isAbsolute } from 'node:path';
import { APP_NAME } from '../../shared/brand.ts';
import type { settingsRequests } from '../../shared/channels/app.ts';
import { aiAllowed, cloudAllowed, OFFLINE_MODES, type OfflineMode } from '../../shared/offline.ts';
import type { SettingsBundle, SettingsChange, ShelfInfo } from '../../shared/settings/types.ts';
import { type Program, send, stopAiWork } from '../app/program.ts';
import type { Handlers } from '../app/requests.ts';
import { isShelfThere } from '../library/shelfFolder.ts';
import { LibraryError } from '../libraryError.ts';
import { applyChange, publicSettings } from '../settings/bundle.ts';
import { documentsDir } from '../settings/paths.ts';
import { PROVIDER_IDS } from '../settings/record.ts';
import { copyLibrary } from '../shelf/copy.ts';
import { inspectShelf, shelfRefusal } from '../shelf/inspect.ts';
import { noteUnsaved, settingsInTurn } from '../shelf/lifecycle.ts';
import { switchBookshelf } from '../shelf/switch.ts';
import { keyHandlers } from './keys.ts';

/** How many bookshelves the menu of those opened before offers. */
const OFFERED_SHELVES = 5;

/** Settings, API keys and bookshelves. */
export function settingsHandlers(program: Program): Handlers<keyof typeof settingsRequests> {
  const inspect = (folder: string) => inspectShelf(folder, program.settings.libraryPath);
  return {
    ...keyHandlers(program),
    'settings:get': () => publicSettings(program),
    'settings:save': (next) => settingsInTurn(() => saveChange(program, Object(next))),
    'offline:set': (mode, cloudChoice = 'pause') => setOfflineMode(program, mode, cloudChoice),

    async 'settings:chooseFolder'(at) {
      const title = 'Choose the folder for your books';
      const [folder] = await program.desktop.showDialog({ kind: 'folder', title, at: at || documentsDir() });
      return folder ?? null;
    },
    'settings:copyLibrary': (from, to) => copyLibrary(from, to),
    async 'bookshelf:recent'() {
      const openable: ShelfInfo[] = [];
      for (const folder of program.stores.recent) {
        const info = await inspect(folder);
        if ((await isShelfThere(folder)) && !info.current && !shelfRefusal(info)) openable.push(info);
        if (openable.length === OFFERED_SHELVES) break;
      }
      return openable;
    },
    'bookshelf:inspect'(folder) {
      if (typeof folder !== 'string' || !isAbsolute(folder))
        throw new LibraryError(
          'BAD_PATH',
          'Choose a folder with its full path, e.g. C:\\Users\\you\\Documents\\My Books.',
        );
      return inspect(folder);
    },
    async 'bookshelf:switch'(folder) {
      if (program.isOpeningShelf) throw new LibraryError('BUSY', 'Another bookshelf is being opened. Wait a moment.');
      program.isOpeningShelf = true;
      try {
        return await switchBookshelf(program, String(folder ?? ''));
      } finally {
        program.isOpeningShelf = false;
      }
    },
  };
}

async function saveChange(program: Program, change: SettingsChange): Promise<SettingsBundle> {
  const { settings, stores } = program;
  const keysBefore = new Set(stores.unsavedKeys(settings));
  const withKey = PROVIDER_IDS.filter((id) => settings.providers[id].apiKey);
  applyChange(settings, change);
  // A run would go on spending with the key that it began with.
  for (const id of withKey) if (!settings.providers[id].apiKey) void stopAiWork(program, id);
  const saved = await stores.saveSettings(settings);
  noteUnsaved(settings, saved.shelf ? undefined : change);
  if (saved.held)
    throw notSaved(
      `${APP_NAME} saves nothing this session (its settings could not be read when it started). Start ${APP_NAME} again to save changes.`,
    );
  if (!saved.shelf)
    throw notSaved(
      `they could not be saved with the bookshelf (${saved.error}), so they are lost when ${APP_NAME} closes. Update checks, the startup screen and Offline mode were saved.`,
    );
  if (stores.unsavedKeys(settings).some((name) => !keysBefore.has(name)))
    throw notSaved(
      `this computer cannot protect API keys right now, so new keys are not saved and are lost when ${APP_NAME} closes. To save them unprotected, turn off their encryption in Settings → Security & keys.`,
    );
  return publicSettings(program);
}

const notSaved = (reason: string) => new LibraryError('NOT_SAVED', `Your settings are in use, but ${reason}`);

/** Puts an Offline mode in force at once, whatever becomes of the save: nothing that it forbids goes on. */
async function setOfflineMode(program: Program, mode: OfflineMode, cloudChoice: 'pause' | 'off') {
  if (!OFFLINE_MODES.some(({ id }) => id === mode)) throw new LibraryError('BAD_MODE', 'Unknown Offline mode.');
  const { settings, cloud, stores } = program;
  settings.offlineMode = mode;
  if (!aiAllowed(mode)) await stopAiWork(program);
  try {
    if (!cloudAllowed(mode) && cloudChoice === 'off' && cloud?.status().enabled) await cloud.turnOff();
    await stores.saveSettings(settings);
  } finally {
    cloud?.offlineChanged();
    send(program, 'settings:changed', { offlineMode: mode });
  }
  return publicSettings(program);
}
