import type { UpdateServerChoice, UpdateServerId } from './update/types.ts';

/** An update server: a public folder that holds the installer, what is known of it, and the release notes. */
export interface UpdateFeed {
  id: UpdateServerId;
  /** Empty where the build names none: then there is nothing to update from. */
  bucket: string;
  region: string;
  path: string;
  label: string;
}

const PATH = 'marrowleaf/win';

export const UPDATE_FEEDS: Readonly<Record<UpdateServerId, UpdateFeed>> = {
  eu: { id: 'eu', bucket: '', region: 'eu-central-1', path: PATH, label: 'Europe (Frankfurt, Germany)' },
  us: { id: 'us', bucket: '', region: 'us-east-1', path: PATH, label: 'United States (Virginia)' },
};
const UPDATE_FEED = UPDATE_FEEDS.us;

export const UPDATE_SERVERS = [
  { id: 'auto', label: 'Automatic (from the Windows region)' },
  { id: 'eu', label: UPDATE_FEEDS.eu.label },
  { id: 'us', label: UPDATE_FEEDS.us.label },
] as const;

export const UPDATE_FREQUENCIES = [
  { id: 'startup', label: 'Every time Marrowleaf starts' },
  { id: 'daily', label: 'Once a day (at start-up)' },
  { id: 'weekly', label: 'Once a week (at start-up)' },
  { id: 'monthly', label: 'Once a month (at start-up)' },
  { id: 'never', label: 'Never (only when I choose “Check for updates now”)' },
] as const;

/** The United States and its territories. */
const US_COUNTRIES: ReadonlySet<string> = new Set(['US', 'PR', 'GU', 'VI', 'AS', 'MP', 'UM']);

/** The time zones that no other country shares. */
export const US_ZONES: ReadonlySet<string> = new Set(
  Object.entries({
    America: `New_York Chicago Denver Los_Angeles Phoenix Anchorage Adak Boise Detroit Juneau Sitka Metlakatla Yakutat Nome
      Menominee Indiana/Indianapolis Indiana/Knox Indiana/Marengo Indiana/Petersburg Indiana/Tell_City Indiana/Vevay
      Indiana/Vincennes Indiana/Winamac Kentucky/Louisville Kentucky/Monticello North_Dakota/Beulah North_Dakota/Center
      North_Dakota/New_Salem Puerto_Rico St_Thomas Indianapolis Louisville Fort_Wayne Knox_IN Shiprock Virgin`,
    Pacific: 'Honolulu Guam Saipan Pago_Pago Midway Wake Johnston',
    US: 'Eastern Central Mountain Pacific Arizona Alaska Hawaii Aleutian East-Indiana Indiana-Starke Michigan Samoa',
  })
    .flatMap(([area, places]) => places.split(/\s+/).map((place) => `${area}/${place}`))
    .concat('EST5EDT', 'CST6CDT', 'MST7MDT', 'PST8PDT'),
);

/** The address of a server's folder, without a slash at its end; empty for one without a bucket. */
export function feedUrl(feed: UpdateServerId | UpdateFeed = UPDATE_FEED): string {
  const { bucket, region, path } = typeof feed === 'string' ? UPDATE_FEEDS[feed] : feed;
  return bucket && `https://${bucket}.s3.${region}.amazonaws.com/${path.replace(/^\/|\/$/g, '')}`;
}

/** The server that is a computer's own: the chosen one, else by its region, else by its time zone. */
export function serverFor({ preference = 'auto', country = '', timeZone = '' } = {}): UpdateServerChoice {
  if (preference === 'eu' || preference === 'us') return { id: preference, reason: 'chosen' };
  const code = country.toUpperCase();
  if (/^[A-Z]{2}$/.test(code)) return { id: US_COUNTRIES.has(code) ? 'us' : 'eu', reason: 'region', country: code };
  if (timeZone) return { id: US_ZONES.has(timeZone) ? 'us' : 'eu', reason: 'timezone', timeZone };
  return { id: 'eu', reason: 'unknown' };
}

const DAY = 86_400_000;

/** Whether to look for updates at this start. `lastCheck` is an ISO time, or empty. */
export function checkDue(frequency: string, lastCheck: string, now: Date | number = Date.now()): boolean {
  if (frequency === 'never') return false;
  const last = Date.parse(lastCheck);
  if (!last) return true;
  const passed = Math.abs(Number(now) - last); // a clock that was ahead then must not put it off for years
  if (frequency === 'daily') return new Date(last).toDateString() !== new Date(now).toDateString();
  if (frequency === 'weekly') return passed >= 7 * DAY;
  if (frequency === 'monthly') return passed >= 30 * DAY;
  return true;
}
