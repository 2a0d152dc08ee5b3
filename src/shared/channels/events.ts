import type { MenuCommand } from '../app/types.ts';
import type { CharactersChange, RunProgress } from '../characters/answers.ts';
import type { CloudStatus, SyncProgress } from '../cloud/types.ts';
import type { ConversionView } from '../import/types.ts';
import type { BookChange } from '../library/types.ts';
import type { OfflineMode } from '../offline.ts';
import type { StaleUpdates, UpdateCheckResult, UpdateNotice, UpdateProgress } from '../update/types.ts';
import { event } from './define.ts';

/** What the main process tells the window on its own. */
export const eventPayloads = {
  'library:changed': event<Record<string, never>>(),
  'book:changed': event<BookChange>(),
  'characters:changed': event<CharactersChange>(),
  'settings:changed': event<{ offlineMode: OfflineMode }>(),
  /** The bookshelf can be reached again, and its own settings are in force: the page is to begin anew. */
  'bookshelf:back': event(),

  /** The window closes once its answer says that all is saved. */
  'app:flush': event(),
  'app:about': event(),
  'app:releaseNotes': event(),
  'app:privacy': event(),
  'app:terms': event(),
  'menu:command': event<MenuCommand>(),
  /** The tab to open. */
  'settings:open': event<'updates'>(),

  'update:checkNow': event(),
  'update:available': event<UpdateCheckResult>(),
  'update:stale': event<StaleUpdates>(),
  'update:notInstalled': event<Pick<UpdateNotice, 'message'>>(),
  'update:euUnavailable': event<UpdateNotice>(),
  'update:progress': event<UpdateProgress>(),

  'cloud:state': event<CloudStatus>(),
  /** Nothing once the files are moved. */
  'cloud:progress': event<SyncProgress | null>(),
  /** How many wait for the writer. */
  'cloud:conflicts': event<number>(),
  'cloud:exiting': event<true>(),

  'detector:stage': event<string>(),
  'export:progress': event<{ id: string; fraction: number; stage: string | null }>(),
  'index:progress': event<{ id: string; fraction: number; message: string }>(),
  'characters:run': event<RunProgress>(),
  'pdfconvert:job': event<ConversionView>(),
};
