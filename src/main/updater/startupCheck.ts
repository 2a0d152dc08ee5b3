import { networkInterfaces } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { APP_NAME } from '../../shared/brand.ts';
import type { Settings } from '../../shared/settings/types.ts';
import { checkDue } from '../../shared/updateFeed.ts';
import type { Updater } from './updater.ts';

const STARTUP_DELAY_MS = 4000;
const DAY = 86_400_000;
const SIX_MONTHS_MS = 182 * DAY;

type Remembered = () => Pick<Settings, 'updates' | 'updateFrequency'>;

interface StartupOptions {
  /** Told how it goes, in a few words; an empty text when there is nothing to say. */
  onStatus?: (text: string) => void;
  delay?: number | undefined;
}

/** The check that comes with a start, when one is due. Complete when it is over; it never fails. */
export async function checkAtStartup(
  updater: Updater,
  getSettings: Remembered,
  { onStatus = () => {}, delay = STARTUP_DELAY_MS }: StartupOptions = {},
): Promise<void> {
  if (!updater.active) return;
  const message = takeInstallFailure();
  if (message) {
    // To offer the same version again at once would only lead back here.
    updater.show({ event: 'update:notInstalled', payload: { message } });
    return;
  }
  await updater.noteFirstRun();
  const { updateFrequency, updates } = getSettings();
  if (!checkDue(updateFrequency, updates.lastCheck)) return;
  await sleep(delay, undefined, { ref: false });
  onStatus('Checking for updates…');
  onStatus(await startupCheck(updater, getSettings).catch(() => ''));
}

/** What an installer says that gave up and has started the old version again; empty when none has. */
function takeInstallFailure(): string {
  const { MARROWLEAF_UPDATE_FAILED: reason = '' } = process.env;
  delete process.env.MARROWLEAF_UPDATE_FAILED;
  return reason;
}

/** Asks the writer what is to be asked, and answers how it went. */
async function startupCheck(updater: Updater, getSettings: Remembered): Promise<string> {
  const result = await updater.check();
  if (result.status === 'available') {
    updater.show({ event: 'update:available', payload: result });
    return `Version ${result.version} is available`;
  }
  if (result.status === 'latest') return `${APP_NAME} is up to date`;
  if (result.status === 'off') return '';

  const online = isOnline();
  const { message, detail = '', canFallback, server } = result;
  if (canFallback && (online || process.env.MARROWLEAF_ASSUME_ONLINE))
    updater.show({ event: 'update:euUnavailable', payload: { message, detail } });
  else remind(updater, getSettings().updates);
  if (!online) return 'Offline: no update check this time';
  return server === 'eu' ? 'The European update server could not be reached' : 'The update server could not be reached';
}

/** Tells the writer twice a year when this computer hears nothing of new versions. */
function remind(updater: Updater, { lastSuccess, firstRun, lastStaleNotice }: Settings['updates']): void {
  const now = Date.now();
  const passed = now - (Date.parse(lastSuccess) || Date.parse(firstRun) || now);
  if (passed < SIX_MONTHS_MS || now - (Date.parse(lastStaleNotice) || 0) < SIX_MONTHS_MS) return;
  updater.show({ event: 'update:stale', payload: { days: Math.floor(passed / DAY), lastSuccess } });
}

/** Whether some network other than the computer's own is there. */
const isOnline = (): boolean =>
  Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal));
