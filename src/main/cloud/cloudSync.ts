import type { CloudState, CloudStatus } from '../../shared/cloud/types.ts';

/** What the rest of the program asks of the cloud sync of the open bookshelf. */
export interface CloudSync {
  start(): Promise<void>;
  /** Ends its timers and a sign-in that waits. */
  stop(): void;
  /** Ends it for good, once the book that it is at is finished. */
  dispose(): Promise<void>;
  status(): CloudStatus;
  /** A book id, "series:<id>", "library" for new books, or "fonts". */
  markDirty(key: string): void;
  noteDiskChange(bookId: string): Promise<void>;
  noteSeriesDiskChange(seriesId: string): Promise<void>;
  noteDeleted(bookId: string): Promise<void>;
  noteSeriesDeleted(seriesId: string): Promise<void>;
  offlineChanged(): void;
  turnOff(): Promise<CloudStatus>;
  /** Uploads what changed here, for at most that many milliseconds. */
  exitSync(timeout: number): Promise<void>;
}

/** How long the last upload of a bookshelf may take before it is left or the program ends. */
export const EXIT_SYNC_MS = 25_000;

const ACTIVE: CloudState[] = ['ok', 'syncing', 'offline', 'error'];

/** Whether there is anything to upload to: not while it is off, paused, locked or signed out. */
export const isActive = (cloud: CloudSync | undefined): cloud is CloudSync =>
  cloud !== undefined && ACTIVE.includes(cloud.status().state);
