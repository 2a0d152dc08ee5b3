import type {
  CloudSecrets,
  CloudState,
  CloudStatus,
  KeyMode,
  OpenElsewhereInfo,
  SyncConflictDetails,
} from '../../shared/cloud/types.ts';
import type { SyncOptions } from './pass/sync.ts';

/** The cloud sync of the open bookshelf, for the rest of the program. */
export interface CloudSync {
  status(): CloudStatus;
  start(): Promise<void>;
  /** Ends its timers and a sign-in that waits. */
  stop(): void;
  /** Ends it for good, once the book that it is at is finished. */
  dispose(): Promise<void>;
  offlineChanged(): void;

  signIn(): Promise<{ email: string; existing: boolean }>;
  cancelSignIn(): Promise<void>;
  create(secrets: CloudSecrets): Promise<{ recoveryKey: string }>;
  begin(): Promise<CloudStatus>;
  join(secrets: CloudSecrets): Promise<CloudStatus>;
  unlock(secrets: CloudSecrets): Promise<CloudStatus>;
  /** It is not certain when Drive did not say whether it has the new password. */
  changePassword(secrets: CloudSecrets & { next?: string }): Promise<CloudStatus & { isCertain: boolean }>;
  newRecoveryKey(secrets: CloudSecrets): Promise<{ recoveryKey: string; isCertain: boolean }>;
  setKeyMode(mode: KeyMode): Promise<CloudStatus>;
  setDeviceName(name: string): Promise<CloudStatus>;
  turnOff(): Promise<CloudStatus>;
  deleteCloudCopy(): Promise<CloudStatus>;

  sync(options?: SyncOptions): Promise<CloudStatus>;
  syncNow(): Promise<CloudStatus>;
  /** A book id, "series:<id>", "library" for new books, or "fonts". */
  markDirty(key: string): void;
  noteDiskChange(bookId: string): Promise<void>;
  noteSeriesDiskChange(seriesId: string): Promise<void>;
  /** Uploads what changed here, for at most that many milliseconds. */
  exitSync(timeout?: number): Promise<void>;

  beforeOpen(bookId: string, title?: string): Promise<{ elsewhere: OpenElsewhereInfo | null }>;
  bookClosed(bookId: string): CloudStatus;
  noteDeleted(bookId: string): Promise<void>;
  noteSeriesDeleted(seriesId: string): Promise<void>;
  conflicts(): Promise<SyncConflictDetails[]>;
  resolve(id: string, choice: 'local' | 'remote' | 'both'): Promise<CloudStatus>;
}

/** How long the last upload of a bookshelf may take before it is left or the program ends. */
export const EXIT_SYNC_MS = 25_000;

const ACTIVE: CloudState[] = ['ok', 'syncing', 'offline', 'error'];

/** Whether there is anything to upload to: not while it is off, paused, locked or signed out. */
export const isActive = (cloud: CloudSync | undefined): cloud is CloudSync =>
  cloud !== undefined && ACTIVE.includes(cloud.status().state);
