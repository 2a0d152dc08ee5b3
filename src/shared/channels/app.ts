import type { AppInfo, MenuState } from '../app/types.ts';
import type { Canceled } from '../export/types.ts';
import type { OfflineMode } from '../offline.ts';
import type {
  KeysExport,
  LibraryCopy,
  RestoredKeys,
  SettingsBundle,
  SettingsChange,
  ShelfInfo,
  SwitchedShelf,
} from '../settings/types.ts';
import type {
  PendingUpdate,
  ReleaseNotesResult,
  UpdateCheckResult,
  UpdateDownloadResult,
  UpdateInfo,
  UpdateRequest,
  WhatsNewInfo,
} from '../update/types.ts';
import { request } from './define.ts';

/** The program itself, and what it hands to the system. */
export const appRequests = {
  'app:info': request<() => AppInfo>(),
  'app:releaseNotes': request<() => ReleaseNotesResult>(),
  'app:whatsNew': request<() => WhatsNewInfo | null>(),
  'app:whatsNew:ack': request<() => boolean>(),
  'app:privacy:ack': request<() => boolean>(),
  'app:menuState': request<(state: MenuState) => MenuState>(),
  'app:reload': request<() => boolean>(),
  /** The page has a question to the writer before it lets the window close. */
  'app:holdClose': request<() => unknown>(),
  'shell:showItem': request<(file: string) => boolean>(),
  'shell:openExternal': request<(address: string) => boolean>(),
};

/** Settings, API keys and bookshelves. */
export const settingsRequests = {
  'settings:get': request<() => SettingsBundle>(),
  'settings:save': request<(next: SettingsChange) => SettingsBundle>(),
  'settings:chooseFolder': request<(at?: string) => string | null>(),
  'settings:copyLibrary': request<(from: string, to: string) => LibraryCopy>({ untilDone: true }),
  'offline:set': request<(mode: OfflineMode, cloudChoice?: 'pause' | 'off') => SettingsBundle>(),
  'bookshelf:recent': request<() => ShelfInfo[]>(),
  'bookshelf:inspect': request<(folder: string) => ShelfInfo>(),
  'bookshelf:switch': request<(folder: string) => SwitchedShelf>(),
  'keys:exportPlain': request<() => KeysExport | Canceled>(),
  'keys:exportBackup': request<(passphrase: string) => KeysExport | Canceled>(),
  'keys:importBackup': request<(passphrase: string) => RestoredKeys | Canceled>(),
};

export const updateRequests = {
  'update:check': request<(options?: UpdateRequest) => UpdateCheckResult>(),
  'update:pending': request<() => PendingUpdate | null>(),
  'update:download': request<(options?: UpdateRequest) => UpdateDownloadResult>(),
  'update:dismiss': request<() => boolean>(),
  'update:install': request<() => { installing?: true; dryRun?: true }>(),
  'update:later': request<() => boolean>(),
  'update:staleAck': request<() => boolean>(),
  'update:info': request<() => UpdateInfo>(),
};
