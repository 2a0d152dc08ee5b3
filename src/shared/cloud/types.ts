/** Cloud sync as the window sees it. */

export type CloudState = 'off' | 'signedOut' | 'locked' | 'syncing' | 'ok' | 'offline' | 'error' | 'missing' | 'paused';

export type KeyMode = 'remember' | 'ask';

/** Cloud sync's settings of one bookshelf; they never reach the window. Secrets stand in it only protected. */
export interface CloudSettings {
  enabled: boolean;
  email: string;
  keyMode: KeyMode;
  deviceName: string;
  token: string;
  dataKey: string;
  libraryId: string;
}

export interface SyncProgress {
  direction: 'down' | 'up';
  booksTotal: number;
  booksDone: number;
  filesTotal: number;
  filesDone: number;
  bytesTotal: number;
  bytesDone: number;
  title: string;
}

export interface CloudStatus {
  /** The build carries what the sign-in needs. */
  configured: boolean;
  enabled: boolean;
  state: CloudState;
  paused: boolean;
  email: string;
  keyMode: KeyMode;
  deviceName: string;
  /** The system can keep the key of the cloud library. */
  canRemember: boolean;
  lastSync: string;
  error: string;
  conflicts: number;
  books: number;
  pending: number;
  busy: boolean;
  progress: SyncProgress | null;
}

/** The status before cloud sync has been made: at the start, and while another bookshelf opens. */
export interface CloudNotThere {
  configured: boolean;
  enabled: false;
  state: 'off';
}

export interface CloudSecrets {
  password?: string;
  recoveryKey?: string;
  remember?: boolean;
}

/** One of two versions of a text. */
export interface ConflictVersion {
  /** Empty when it could not be read or fetched: `missing` says why, and stands in its place. */
  text: string;
  missing?: string;
  /** ISO text, or empty. */
  modified: string;
  words: number;
}

/** A text that two computers changed. It waits until the writer has chosen. */
export interface SyncConflictDetails {
  id: string;
  bookId?: string;
  seriesId?: string;
  kind: 'chapter' | 'character' | 'notes';
  bookTitle: string;
  chapterTitle: string;
  /** The text that both versions come from is known. Without it, only one of them may have been changed. */
  hasCommon: boolean;
  local: ConflictVersion;
  remote: ConflictVersion & { device: string };
}

/** Another computer has the book open. */
export interface OpenElsewhereInfo {
  device: string;
  lastActive: string;
}
