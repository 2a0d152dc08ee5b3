import type { CloudSecrets } from '../../shared/cloud/types.ts';

/** What opens the cloud library: its password, or the recovery key in its place. Both stay as they were typed. */
export interface LibrarySecret {
  usesKey: boolean;
  password: string;
  recoveryKey: string;
}

export const NO_SECRET: LibrarySecret = { usesKey: false, password: '', recoveryKey: '' };

export const isGiven = ({ usesKey, password, recoveryKey }: LibrarySecret): boolean =>
  usesKey ? recoveryKey.trim() !== '' : password !== '';

export const secretsOf = ({ usesKey, password, recoveryKey }: LibrarySecret): CloudSecrets =>
  usesKey ? { recoveryKey } : { password };
