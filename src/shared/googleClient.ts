import packageJson from '../../package.json' with { type: 'json' };

// An installed copy has the maker's client in its `package.json`. The main process alone imports it.
const { googleClient } = packageJson as { googleClient?: { id?: string; secret?: string } };

/** The client that the sign-in names to Google. Without one there is no cloud sync. */
export const GOOGLE_CLIENT_ID = googleClient?.id ?? '';
/** Google gives programs on a computer one, and does not count on it to stay a secret. It may be empty. */
export const GOOGLE_CLIENT_SECRET = googleClient?.secret ?? '';
