import { timeAgo } from '../kit/timeAgo.ts';
import type { CloudView } from './cloudStatus.ts';

/** How cloud sync stands, in the Settings tab. */
export function statusLine({ state, pending = 0, lastSync, error = '' }: CloudView): string {
  switch (state) {
    case 'ok': {
      const when = lastSync ? ` · last synced ${timeAgo(lastSync)}` : '';
      // What is wrong with one book alone leaves the others in order.
      if (error) return `Not everything is synced${when}. ${error}`;
      return `${pending > 0 ? 'Changes waiting to sync' : 'Up to date'}${when}`;
    }
    case 'syncing':
      return 'Syncing…';
    case 'offline':
      return 'Offline: changes will sync when Google Drive can be reached.';
    case 'locked':
      return 'Waiting for your sync password.';
    case 'signedOut':
      return error || 'Sign in to Google Drive again.';
    case 'missing':
    case 'error':
      return error;
    default:
      return '';
  }
}
