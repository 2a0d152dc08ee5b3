import assert from 'node:assert/strict';
import { access, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { loadState } from '../../../src/main/cloud/state/syncState.ts';
import { shelfStateDir } from '../../../src/main/cloud/stateDir.ts';
import { isShelfThere } from '../../../src/main/library/shelfFolder.ts';
import { configDirFor, settingsPath } from '../../../src/main/settings/paths.ts';
import { SettingsStores } from '../../../src/main/settings/stores.ts';
import type { CloudSettings } from '../../../src/shared/cloud/types.ts';
import { newComputer, protectionOf } from '../computer.ts';

/** An account whose documents folder can be moved, on computers that share it. */
async function account(t: TestContext) {
  const home = newComputer(t);
  const before = { ...process.env };
  delete process.env.TALLOWMARK_DOCUMENTS;
  t.after(() => Object.assign(process.env, before));
  process.env.XDG_CONFIG_HOME = home;
  const useDocuments = (name: string) =>
    writeFile(join(home, 'user-dirs.dirs'), `XDG_DOCUMENTS_DIR="${join(home, name)}"\n`);
  const useComputer = (name: string) => {
    process.env.XDG_DATA_HOME = join(home, name);
  };
  useComputer('laptop');
  await useDocuments('Documents');
  return { at: (path: string) => join(home, path), useDocuments, useComputer };
}

const start = async (who = 'me') => {
  const stores = new SettingsStores(protectionOf(who));
  return { stores, ...(await stores.loadSettings()) };
};

test('a bookshelf that the first start could not make is made at the next one', async (t) => {
  const { at } = await account(t);
  const folder = at('Documents/Tallowmark');
  await mkdir(at('Documents'));
  await writeFile(folder, ''); // nothing can be made in its place
  const first = await start();
  assert.match(first.warning!, /could not be made/);
  assert.equal((await first.stores.saveSettings({ ...first.settings, showSplash: false })).shelf, false);
  await rm(folder);
  const { settings, warning } = await start();
  assert.deepEqual([settings.libraryPath, settings.showSplash, warning], [folder, false, null]);
  assert.ok((await readdir(folder)).includes('README.md'));

  await rename(folder, `${folder} away`);
  const missing = await start();
  assert.equal((await missing.stores.saveSettings(missing.settings)).shelf, false, 'it was begun: it is missing now');
  await assert.rejects(access(folder));
});

test('the bookshelf of the documents folder opens where that folder is now, and no other one does', async (t) => {
  const { at, useDocuments } = await account(t);
  const first = await start();
  await first.stores.saveSettings({ ...first.settings, editorWidth: 800 });
  await mkdir(at('Documents/Tallowmark/Tide'));
  await useDocuments('OneDrive');
  assert.equal((await start()).settings.libraryPath, at('Documents/Tallowmark'), 'the files are still to be moved');
  await rename(at('Documents'), at('on its way'));
  await mkdir(at('Documents/Tallowmark'), { recursive: true }); // what a move can leave behind
  await start();
  assert.equal(await isShelfThere(at('Documents/Tallowmark')), false, 'no new bookshelf is begun there');
  await writeFile(at('Documents/Tallowmark/README.md'), ''); // made by a program that ran during the move
  assert.equal(await isShelfThere(at('Documents/Tallowmark')), false, 'nor by that program');
  await rename(at('on its way'), at('OneDrive'));
  const { stores, settings } = await start();
  assert.deepEqual([settings.libraryPath, settings.editorWidth], [at('OneDrive/Tallowmark'), 800]);

  const stick = at('stick/Tallowmark');
  await mkdir(stick, { recursive: true });
  await writeFile(join(stick, 'README.md'), '');
  await stores.loadBookshelf(stick, settings);
  await rename(at('stick'), at('drawer'));
  assert.equal((await start()).settings.libraryPath, stick);
});

test('a save changes in the bookshelf’s file what was changed here, and nothing that came there meanwhile', async (t) => {
  newComputer(t);
  const { stores, settings } = await start();
  const file = settingsPath(settings.libraryPath);
  const font = (id: string) => ({ id, label: id, files: { R: { file: `${id}.ttf`, postscript: '' } } });
  settings.customFonts = [font('custom:old')];
  await stores.saveSettings(settings);

  const other = await start();
  other.settings.editorWidth = 800;
  other.settings.providers.openai.apiKey = 'theirs';
  other.settings.customFonts.push(font('custom:theirs'));
  await other.stores.saveSettings(other.settings);

  await stores.saveSettings(settings);
  settings.autosaveSeconds = 9;
  settings.providers.anthropic.apiKey = 'ours';
  settings.customFonts = [font('custom:ours')];
  await stores.saveSettings(settings);
  const { editorWidth, autosaveSeconds, providers, customFonts } = (await start()).settings;
  assert.deepEqual([editorWidth, autosaveSeconds], [800, 9]);
  assert.deepEqual([providers.openai.apiKey, providers.anthropic.apiKey], ['theirs', 'ours']);
  assert.deepEqual(customFonts.map(({ id }) => id).sort(), ['custom:ours', 'custom:theirs']);

  const zeros = '\0'.repeat(500); // half copied
  await writeFile(file, zeros);
  assert.deepEqual(await stores.saveSettings(settings), { shelf: true });
  assert.equal(await readFile(file, 'utf8'), zeros);
  settings.autosaveSeconds = 10;
  assert.deepEqual(await stores.saveSettings(settings), { shelf: true });
  const kept = (await readdir(configDirFor(settings.libraryPath))).filter((name) => name.includes('.broken-'));
  assert.equal(kept.length, 1);
  assert.equal((await start()).settings.autosaveSeconds, 10);
});

test('settings that are copied in while the program is open stay, and take no key away that works here', async (t) => {
  newComputer(t);
  const old = await start('old computer');
  old.settings.providers.openai.apiKey = 'theirs';
  old.settings.editorWidth = 800;
  await old.stores.saveSettings(old.settings);
  const file = settingsPath(old.settings.libraryPath);
  const whole = await readFile(file, 'utf8');

  await writeFile(file, whole.slice(0, 900)); // so far
  const { stores, settings } = await start();
  await writeFile(file, whole);
  await stores.saveSettings(settings);
  assert.equal((await start('old computer')).settings.providers.openai.apiKey, 'theirs');
  assert.equal((await start()).settings.editorWidth, 800);

  settings.providers.openai.apiKey = 'ours';
  await stores.saveSettings(settings);
  await writeFile(file, whole);
  await stores.saveSettings(settings);
  assert.equal((await start()).settings.providers.openai.apiKey, 'ours');
  assert.equal((await start('old computer')).settings.providers.openai.apiKey, 'theirs');
});

test('computers that share a documents folder keep what each has set of cloud sync', async (t) => {
  const { at, useComputer, useDocuments } = await account(t);
  const signedIn: CloudSettings = {
    enabled: true,
    email: 'ann@example.org',
    keyMode: 'remember',
    deviceName: 'Home',
    token: 'aG9tZQ==',
    dataKey: 'a2V5',
    libraryId: '12ab',
  };
  const change = async (cloud: Partial<CloudSettings>) => {
    const { stores, settings } = await start();
    Object.assign(settings.cloud, cloud);
    await stores.saveSettings(settings);
    const folder = shelfStateDir(settings.libraryPath);
    await mkdir(folder, { recursive: true });
    const state = { v: 1, libraryId: settings.cloud.libraryId, root: settings.libraryPath };
    await writeFile(join(folder, 'cloud-sync.json'), JSON.stringify(state));
  };
  const now = async () => {
    const { enabled, token, libraryId } = (await start()).settings.cloud;
    return [enabled, token, libraryId];
  };
  useComputer('home');
  await change(signedIn);
  useComputer('laptop');
  assert.deepEqual(await now(), [true, 'aG9tZQ==', '12ab'], 'a new computer finds the file’s');
  await change({ token: 'bGFwdG9w' });
  useComputer('home');
  assert.deepEqual(await now(), [true, 'aG9tZQ==', '12ab'], 'a sign-in elsewhere signs nobody out');
  useComputer('laptop');
  await change({ enabled: false, token: '', dataKey: '', email: '', libraryId: '' });
  useComputer('home');
  assert.deepEqual(await now(), [true, 'aG9tZQ==', '12ab'], 'sync that is turned off elsewhere goes on here');
  await change({ deviceName: 'At home' });
  useComputer('laptop');
  assert.deepEqual(await now(), [false, '', ''], 'and stays off where it was turned off');
  useComputer('home');
  await change({ libraryId: '34cd' });
  assert.deepEqual(await now(), [true, 'aG9tZQ==', '34cd']);

  await rename(at('Documents'), at('OneDrive'));
  await useDocuments('OneDrive');
  useComputer('laptop');
  assert.deepEqual(await now(), [false, '', ''], 'nor does a move of the folder turn it on');
  const rootIn = async (shelf: string) => (await loadState(shelfStateDir(shelf))).root;
  const moved = at('OneDrive/Tallowmark');
  assert.equal(await rootIn(moved), moved, 'what is known of its books goes along');

  const { stores, settings } = await start();
  await rename(at('OneDrive'), at('Documents'));
  await useDocuments('Documents');
  const back = at('Documents/Tallowmark');
  await stores.loadBookshelf(back, settings);
  assert.equal(await rootIn(back), back, 'also where the writer opens it while the program runs');
});
