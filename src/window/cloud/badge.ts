import type { CloudState } from '../../shared/cloud/types.ts';
import { countOf } from '../app/format.ts';
import { timeAgo } from '../kit/timeAgo.ts';
import type { CloudView } from './cloudStatus.ts';
import { shareDone } from './syncProgress.ts';

type Shown = CloudState | 'conflict';

const CLOUD_BADGE_LABELS: Partial<Record<Shown, string>> = {
  ok: 'Encrypted sync',
  syncing: 'Syncing…',
  offline: 'Sync offline',
  locked: 'Sync locked',
  signedOut: 'Sync: sign in',
  missing: 'Sync needs setup',
  error: 'Sync problem',
};
const NEEDS_WRITER: Shown[] = ['locked', 'signedOut', 'missing', 'error', 'conflict'];
const WAITING =
  ' Changes on this computer are waiting to sync: they are sent about a minute after you stop typing, or when you leave the book.';

export interface Badge {
  shown: Shown;
  label: string;
  tooltip: string;
  /** The writer has to do something. */
  warns: boolean;
  /** Changes wait to be sent. */
  waits: boolean;
}

/** What a bar says of cloud sync; nothing where there is none. */
export function badgeOf(status: CloudView): Badge | undefined {
  const { state, enabled, conflicts, pending = 0 } = status;
  const shown = conflicts > 0 ? 'conflict' : state;
  if ((!enabled && state !== 'missing') || shown === 'off') return undefined;
  const label = labelOf(shown, status);
  const waits = pending > 0 && shown !== 'syncing';
  return {
    shown,
    label,
    tooltip: tooltipOf(shown, status, label) + (waits ? WAITING : ''),
    warns: NEEDS_WRITER.includes(shown),
    waits,
  };
}

function labelOf(shown: Shown, { conflicts, progress }: CloudView): string {
  if (shown === 'conflict') return countOf(conflicts, 'sync conflict');
  if (shown === 'syncing' && progress) return `Syncing ${shareDone(progress)}%`;
  return CLOUD_BADGE_LABELS[shown] ?? CLOUD_BADGE_LABELS.ok!;
}

function tooltipOf(shown: Shown, { email, lastSync, error }: CloudView, label: string): string {
  if (shown === 'offline') return 'Google Drive cannot be reached. Changes will sync when you are back online.';
  if (shown !== 'ok') return error || label;
  const account = email ? ` (${email})` : '';
  const when = lastSync ? timeAgo(lastSync) : 'not yet';
  if (error) return `Not everything is synced with Google Drive${account}: ${error}`;
  return `Your bookshelf is end-to-end encrypted and synced with Google Drive${account}. Last synced ${when}.`;
}
