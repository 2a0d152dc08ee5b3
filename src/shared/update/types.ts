export type UpdateServerId = 'eu' | 'us';

/** What the updater and the start-up remember on this computer. Times are ISO texts, empty for never. */
export interface UpdateState {
  firstRun: string;
  lastSuccess: string;
  lastStaleNotice: string;
  lastCheck: string;
  lastResult: string;
  lastRunVersion: string;
  /** Absent until a check has answered. */
  lastServer?: UpdateServerId;
}

export interface UpdateRequest {
  server?: UpdateServerId;
}

export type UpdateCheckResult =
  | { status: 'off' }
  | ({ server: UpdateServerId; fellBack?: true; euMessage?: string } & (
      | {
          status: 'available';
          version: string;
          current: string;
          releaseDate: string;
          notes: string;
          size: number;
        }
      | { status: 'latest'; version: string }
      | { status: 'error'; message: string; detail?: string; canFallback?: true }
    ));

export interface UpdateDownloadResult {
  ok: boolean;
  server: UpdateServerId;
  message?: string;
  canFallback?: true;
}

export interface StaleUpdates {
  days: number;
  lastSuccess: string;
}

export interface UpdateNotice {
  message: string;
  detail: string;
}

/** The last notice of the updater, which the window may have missed. */
export type PendingUpdate =
  | { event: 'update:available'; payload: UpdateCheckResult }
  | { event: 'update:stale'; payload: StaleUpdates }
  | { event: 'update:euUnavailable'; payload: UpdateNotice }
  | { event: 'update:notInstalled'; payload: Pick<UpdateNotice, 'message'> };

export interface UpdateProgress {
  percent: number;
  transferred: number;
  total: number;
}

export interface UpdateServerChoice {
  id: UpdateServerId;
  reason: 'chosen' | 'region' | 'timezone' | 'unknown';
  country?: string;
  timeZone?: string;
}

/** The facts of Settings → Updates. */
export interface UpdateInfo extends Partial<UpdateState> {
  active: boolean;
  server: UpdateServerId;
  reason: UpdateServerChoice['reason'];
  url: string;
  urls: Record<UpdateServerId, string>;
  auto: UpdateServerChoice;
  labels: Record<UpdateServerId, string>;
  version: string;
  frequency: string;
  preference: string;
  fallback: string;
}

export interface ReleaseNote {
  version: string;
  title: string;
  date?: string;
  items: string[];
}

export interface ReleaseNotesResult {
  /** Whether the list came from the server. */
  ok: boolean;
  versions: ReleaseNote[];
  /** The web page with the notes; empty for none. */
  page: string;
  message?: string;
}

/** The version that ran last, empty when unknown, and the running one. */
export interface WhatsNewInfo {
  from: string;
  to: string;
}
