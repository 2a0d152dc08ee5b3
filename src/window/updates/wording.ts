import type { UpdateServerChoice, UpdateServerId } from '../../shared/update/types.ts';

/** The servers, named for a button or inside a sentence. */
export const UPDATE_SERVER_LABELS: Record<UpdateServerId, string> = {
  eu: 'Europe (Frankfurt)',
  us: 'United States (Virginia)',
};

export const US_SERVER_NOTE =
  'The same update is also published on our server in the United States. Using it sends your IP address to Amazon Web Services in the US; nothing else about you or your books is sent.';

/** Why a server is this computer's own when the writer has chosen none. */
export const AUTO_SERVER_REASONS: Partial<Record<string, (choice: UpdateServerChoice) => string>> = {
  region: ({ country }) => `from the Windows region (${country})`,
  timezone: ({ timeZone }) => `from the time zone (${timeZone})`,
  unknown: () => 'because the Windows region is not set',
};

const RESULTS: Record<string, string> = {
  latest: 'you have the latest version',
  error: 'the update server could not be reached',
};

/** How the last check went, as it is remembered. */
export function updateResultText(lastResult: string): string {
  const [status, version = ''] = lastResult.split(' ');
  return status === 'available' ? `version ${version} is available` : (RESULTS[lastResult] ?? lastResult);
}

const checkTime = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

export function formatCheckTime(time: string): string {
  const date = new Date(time);
  return date.getTime() ? checkTime.format(date) : '';
}

export function formatUpdateSize(bytes: number): string {
  if (bytes >= 2 ** 20) return `${Math.round(bytes / 2 ** 20)} MB`;
  return bytes > 0 ? `${Math.round(bytes / 2 ** 10)} KB` : '';
}
