import type { EventArgs, EventName } from '../../shared/channels/index.ts';
import type { CloudSettings } from '../../shared/cloud/types.ts';
import type { Settings } from '../../shared/settings/types.ts';
import type { Library } from '../library/index.ts';
import type { DRIVE_ENDPOINTS } from './drive.ts';
import type { GOOGLE_ENDPOINTS } from './googleAuth.ts';
import type { HttpClient } from './http.ts';

/** What cloud sync needs of the program around it. */
export interface CloudSyncDeps {
  library: Library;
  /** Tells the window something; dropped while there is none. */
  send<E extends EventName>(event: E, ...payload: EventArgs<E>): void;
  /** The settings in force; cloud sync changes their `cloud` part and the list of fonts in place. */
  getSettings(): Settings;
  /** Whether they are saved. It never fails: what was not saved lasts until the program ends. */
  saveSettings(): Promise<boolean>;
  /** This computer's own folder, with the log of all bookshelves. */
  dataDir: string;
  /** Where the sync state of this bookshelf is kept on this computer. */
  stateDir?: string;
  /** Another bookshelf's cloud settings: none, or "unreadable" when that cannot be told now. */
  shelfCloud?(root: string): Promise<CloudSettings | null | 'unreadable'>;
  /** The Offline mode forbids cloud sync now. */
  isPaused(): boolean;
  /** Empty where the program was built without one. */
  clientId: string;
  clientSecret: string;
  endpoints?: { auth?: typeof GOOGLE_ENDPOINTS; drive?: typeof DRIVE_ENDPOINTS };
  openBrowser(address: string): Promise<void>;
  defaultDeviceName: string;
  /** Seals a secret for this user account, as base64; null where the system cannot. */
  protect(text: string): string | null;
  /** Empty when it cannot be opened here. */
  unprotect(text: string): string;
  fontsDir?: string;
  applyFonts(): void;
  idleSyncMs?: number;
  timeoutMs?: number;
  http?: HttpClient;
  /** Passes the time before a request is repeated. */
  wait?(ms: number): Promise<unknown>;
}
