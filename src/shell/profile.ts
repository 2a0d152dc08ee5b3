import { existsSync, mkdirSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Bounds } from './browser.ts';
import { readObject } from './readObject.ts';

const PREFERENCES = {
  browser: { enable_spellchecking: false, has_seen_welcome_page: true },
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  download: { prompt_for_download: true },
};

/** Makes a profile folder ready for a start; the browser reads the place of its first window from its preferences. */
export function prepareProfile(profile: string, firstPage: string, { left, top, width, height }: Bounds): void {
  const folder = join(profile, 'Default');
  const file = join(folder, 'Preferences');
  mkdirSync(folder, { recursive: true });
  removeForeignLock(profile);
  const preferences = readObject(file) as { browser?: object };
  const app = firstPage.replace('data:', '_'); // as the browser names it
  const placement = { left, top, right: left + width, bottom: top + height, maximized: false };
  const browser = { ...preferences.browser, ...PREFERENCES.browser, app_window_placement: { [app]: placement } };
  writeFileSync(file, JSON.stringify({ ...preferences, ...PREFERENCES, browser }));
}

/** Helpers of a browser that was ended hold its files a little longer, and Windows moves no folder with open files. */
const HELD = { maxRetries: 20, retryDelay: 100 };

const aside = (profile: string) => `${profile}-damaged`;

/** A profile that the browser does not start on is kept beside the new one, which is empty. */
export const setProfileAside = (profile: string): Promise<void> => moveFolder(profile, aside(profile));

export const putProfileBack = (profile: string): Promise<void> => moveFolder(aside(profile), profile);

async function moveFolder(from: string, to: string): Promise<void> {
  await rm(to, { recursive: true, force: true, ...HELD });
  for (let tries = 1; existsSync(from); tries++) {
    try {
      renameSync(from, to);
    } catch (error) {
      if (tries > HELD.maxRetries) throw error;
      await sleep(HELD.retryDelay);
    }
  }
}

const areasFile = (profile: string) => join(profile, 'work-areas.json');

/** The displays as they were at the last start: the best guess until the browser runs. */
export const lastWorkAreas = (profile: string): Bounds[] => {
  const areas = readObject(areasFile(profile));
  return Array.isArray(areas) ? areas : [];
};

export function keepWorkAreas(profile: string, areas: Bounds[]): void {
  try {
    writeFileSync(areasFile(profile), JSON.stringify(areas));
  } catch {
    // the next start does without a guess
  }
}

/**
 * On Linux the browser marks its profile with a link named after the computer and its process. After a power cut and a
 * new name of the computer it would ask the writer whether another one uses the profile.
 */
function removeForeignLock(profile: string): void {
  const lock = join(profile, 'SingletonLock');
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
  } catch {
    // there is none
  }
}
