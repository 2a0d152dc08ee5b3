import { hostname } from 'node:os';
import { cloudAllowed } from '../../shared/offline.ts';
import { type Program, send } from '../app/program.ts';
import { isMissing, readWhole } from '../disk.ts';
import { messageOf } from '../libraryError.ts';
import { parseSettings } from '../settings/file/index.ts';
import { fontsDir, settingsPath, userData } from '../settings/paths.ts';
import { applyFonts } from '../shelf/lifecycle.ts';
import type { CloudSync } from './cloudSync.ts';
import { createCloudSync } from './createCloudSync.ts';
import type { CloudSyncDeps } from './deps.ts';
import { ownCloudSettings } from './ownSettings.ts';
import { cloudSetup } from './setup.ts';
import { shelfStateDir } from './stateDir.ts';

/** Makes the cloud sync of the bookshelf that is open. */
export function makeCloud(program: Program): CloudSync {
  const { library, desktop, stores } = program;
  const { libraryPath } = program.settings;
  const { googleUrl, ...setup } = cloudSetup();
  return createCloudSync({
    ...setup,
    library,
    send: (event, ...payload) => send(program, event, ...payload),
    getSettings: () => program.settings,
    async saveSettings() {
      // A step of sync that is left half done would be worse than a setting that lasts until the program ends.
      const { error } = await stores.saveSettings(program.settings).catch((error) => ({ error: messageOf(error) }));
      if (error) console.error('[cloud] settings not saved with the bookshelf:', error);
      return !error;
    },
    dataDir: userData(),
    stateDir: shelfStateDir(libraryPath),
    shelfCloud,
    isPaused: () => !cloudAllowed(program.settings.offlineMode),
    endpoints: googleUrl ? standIns(googleUrl) : undefined,
    // The stand-in asks nobody: it sends whoever comes right back.
    openBrowser: googleUrl ? follow : (address) => desktop.openLink(address),
    defaultDeviceName: deviceNameFrom(hostname()),
    protect: (text) => stores.protect(text),
    unprotect: (sealed) => stores.unprotect(sealed),
    fontsDir: fontsDir(libraryPath),
    applyFonts: () => applyFonts(program),
  });
}

const standIns = (base: string): CloudSyncDeps['endpoints'] => ({
  auth: { auth: `${base}/o/oauth2/v2/auth`, token: `${base}/token` },
  drive: { api: `${base}/drive/v3`, upload: `${base}/upload/drive/v3` },
});

const follow = (address: string): Promise<void> =>
  fetch(address).then(
    async (answer) => void (await answer.arrayBuffer()),
    () => {},
  );

const deviceNameFrom = (host: string): string => (host || 'This computer').replaceAll(/[-_.]+/g, ' ').trim();

/** Another bookshelf's cloud settings. The keys of its AI services are of no interest here, and stay closed. */
async function shelfCloud(root: string): ReturnType<NonNullable<CloudSyncDeps['shelfCloud']>> {
  try {
    const { cloud } = parseSettings(await readWhole(settingsPath(root), 'utf8'), { plainInFile: new Map() });
    return await ownCloudSettings(root, cloud);
  } catch (error) {
    return isMissing(error) ? null : 'unreadable';
  }
}
