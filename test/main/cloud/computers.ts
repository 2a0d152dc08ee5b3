import { mkdirSync, mkdtempSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { TestContext } from 'node:test';
import type { CloudSync } from '../../../src/main/cloud/cloudSync.ts';
import { createCloudSync } from '../../../src/main/cloud/createCloudSync.ts';
import type { CloudSyncDeps } from '../../../src/main/cloud/deps.ts';
import { createDrive, type DriveClient } from '../../../src/main/cloud/drive.ts';
import { http } from '../../../src/main/cloud/http.ts';
import { Library } from '../../../src/main/library/index.ts';
import { knownRecords } from '../../../src/main/library/record/knownRecords.ts';
import { defaultSettings } from '../../../src/main/settings/record.ts';
import type { Settings } from '../../../src/shared/settings/types.ts';
import type { Google } from '../../cloud/google.ts';
import { removeAtEnd } from '../computer.ts';
import { type Files, putFiles, snapshot } from '../library/shelf.ts';

/** A bookshelf with one book of one chapter. */
export const ONE = 'Tide/chapters/one.md';
export const TIDE = {
  'Tide/book.json': {
    id: 'b000000001',
    title: 'Tide',
    body: [{ type: 'chapter', id: 'one', title: 'One', file: 'chapters/one.md' }],
  },
  [ONE]: 'The sea.\n',
};

export interface Computer {
  name: string;
  /** Holds all of its folders. */
  base: string;
  root: string;
  data: string;
  library: Library;
  cloud: CloudSync;
  settings: Settings;
  /** Events for the window. */
  events: [event: string, payload: unknown][];
  put(files: Files): Promise<void>;
  at(path: string): string;
  /** The shelf's files that sync, with their texts. */
  shelf(): Promise<Record<string, string>>;
  /** Ends the program and starts it again. `meanwhile` runs while there is none. */
  restart(meanwhile?: () => unknown): Promise<void>;
}

/** What a program works with: the folders of its computer, and what it has saved. */
export interface Start {
  name: string;
  base: string;
  settings: Settings;
  events: Computer['events'];
  google: Partial<CloudSyncDeps>;
}

/** The library and the cloud sync of a program on a computer. */
export function startSync({ name, base, settings, events, google }: Start): Pick<Computer, 'library' | 'cloud'> {
  const [root, data] = [join(base, 'Books'), join(base, 'data')];
  const library = new Library({
    getRoot: () => root,
    userData: () => data,
    moveToTrash: (path) => rename(path, join(base, 'bin', `${Date.now()}-${Math.random()} ${basename(path)}`)),
  });
  const cloud = createCloudSync({
    library,
    send: (event, ...payload) => void events.push([event, payload[0]]),
    getSettings: () => settings,
    saveSettings: async () => true,
    dataDir: data,
    stateDir: join(data, 'bookshelves', 'one'),
    isPaused: () => settings.offlineMode === 'nocloud',
    clientId: 'client',
    clientSecret: '',
    openBrowser: async () => {},
    defaultDeviceName: name,
    protect: (text) => Buffer.from(text).toString('base64'),
    unprotect: (sealed) => Buffer.from(sealed, 'base64').toString(),
    fontsDir: join(base, 'fonts'),
    applyFonts: () => events.push(['fonts', undefined]),
    ...google,
  });
  return { library, cloud };
}

/** A computer with a bookshelf of its own, which uses the `google` that it is given. */
export async function computer(
  t: TestContext,
  name: string,
  google: Partial<CloudSyncDeps>,
  files: Files = {},
): Promise<Computer> {
  const base = mkdtempSync(join(tmpdir(), `marrowleaf-${name}-`));
  removeAtEnd(base);
  const root = join(base, 'Books');
  for (const folder of ['Books', 'data', 'bin']) mkdirSync(join(base, folder));
  await putFiles(root, files);
  const settings: Settings = { ...defaultSettings(), libraryPath: root };
  const events: Computer['events'] = [];
  const start = () => startSync({ name, base, settings, events, google });
  const made: Computer = {
    name,
    base,
    root,
    data: join(base, 'data'),
    settings,
    events,
    ...start(),
    put: (more) => putFiles(root, more),
    at: (path) => join(root, path),
    async shelf() {
      const all = Object.entries(await snapshot(root));
      // What a killed program was fetching is cleared away a day later.
      const isLocal =
        /^\.[^/]+\.download-|(^|\/)(\.versions|\.deleted|prompts)\/|(^|\/)_contents\.md$|^(README|AGENTS|CLAUDE)\.md$/;
      return Object.fromEntries(all.filter(([path]) => !isLocal.test(path)));
    },
    async restart(meanwhile) {
      await made.cloud.dispose();
      await meanwhile?.();
      for (const record of [...knownRecords.keys()]) if (record.startsWith(root)) knownRecords.delete(record);
      Object.assign(made, start());
      await made.cloud.start();
      made.cloud.stop(); // it syncs when a test says so, and not by itself in the middle of one
    },
  };
  t.after(() => made.cloud.dispose());
  return made;
}

/** What has a computer use a stand-in for Google. */
export const using = ({ url }: Pick<Google, 'url'>): Partial<CloudSyncDeps> => ({
  endpoints: {
    auth: { auth: `${url}/o/oauth2/v2/auth`, token: `${url}/token` },
    drive: { api: `${url}/drive/v3`, upload: `${url}/upload/drive/v3` },
  },
  async openBrowser(address) {
    const answer = await fetch(address, { signal: AbortSignal.timeout(10_000) });
    await answer.arrayBuffer();
    // The writer sees that Google's page did not come, and gives up.
    if (answer.url.startsWith(url)) throw new Error('There was no page to sign in on.');
  },
  wait: async () => {},
});

/** The Drive of a computer's writer, as another program of theirs has it. */
export async function driveOf({ url }: Pick<Google, 'url'>, { settings }: Computer): Promise<DriveClient> {
  const refresh = Buffer.from(settings.cloud.token, 'base64').toString();
  const form = { client_id: 'client', grant_type: 'refresh_token', refresh_token: refresh };
  const answer = await fetch(`${url}/token`, { method: 'POST', body: new URLSearchParams(form) });
  const { access_token } = (await answer.json()) as { access_token: string };
  return createDrive({ getToken: async () => access_token, endpoints: using({ url }).endpoints!.drive, http });
}

export const PASSWORD = 'a long password';

/** Makes the cloud library on the first computer, and has the others join it. */
export async function together(first: Computer, ...others: Computer[]): Promise<string> {
  await first.cloud.signIn();
  const { recoveryKey } = await first.cloud.create({ password: PASSWORD, remember: true });
  await first.cloud.begin();
  for (const { cloud } of others) {
    await cloud.signIn();
    await cloud.join({ recoveryKey, remember: true });
  }
  return recoveryKey;
}

/** Two quiet passes on each. */
export async function settle(...computers: Computer[]): Promise<void> {
  for (let round = 0; round < 2; round++) for (const { cloud } of computers) await cloud.sync();
}
