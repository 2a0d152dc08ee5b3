import { LibraryError } from '../libraryError.ts';

/** A failure of cloud sync itself. Its code decides what becomes of the pass. */
export class SyncError extends LibraryError {}

export const paused = () => new SyncError('PAUSED', 'Cloud sync is paused in Settings → Offline mode.');

/** After one of these, nothing further can succeed: no connection, no sign-in, no space, or the writer wants a pause. */
const ENDS_PASS = ['OFFLINE', 'SIGNED_OUT', 'QUOTA', 'PAUSED'];
export const endsPass = (error: unknown): boolean => ENDS_PASS.includes(Object(error).code);
