import assert from 'node:assert/strict';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { serializeSettings } from '../../../src/main/settings/file/index.ts';
import { computerFile, configDirFor, settingsPath } from '../../../src/main/settings/paths.ts';
import { defaultSettings } from '../../../src/main/settings/record.ts';
import { SettingsStores } from '../../../src/main/settings/stores.ts';
import type { Settings } from '../../../src/shared/settings/types.ts';
import { namesIn, newComputer, protectionOf, readJson } from '../computer.ts';
import { putFiles } from '../library/shelf.ts';

const guard = { protection: protectionOf('me'), plainInFile: new Map() };

/** What a version before 1.8.5 left: one file with everything, and fonts. */
async function olderVersion(documents: string, changes: Partial<Settings>): Promise<void> {
  const settings = { ...defaultSettings(), ...changes };
  settings.providers.google.apiKey = 'old google key';
  settings.providers.openai.apiKey = 'old openai key';
  await writeFile(join(documents, 'Tallowmark_Settings.xml'), serializeSettings(settings, guard));
  await mkdir(join(documents, 'Tallowmark_Fonts'));
  await writeFile(join(documents, 'Tallowmark_Fonts/a.ttf'), 'font');
}

test('settings and fonts of an older version move next to the bookshelf', async (t) => {
  const documents = newComputer(t);
  const libraryPath = join(documents, 'My Books');
  await mkdir(libraryPath);
  await olderVersion(documents, { libraryPath, editorWidth: 900, offlineMode: 'nocloud', privacyNotice: '2026-01-02' });
  const { settings, warning } = await new SettingsStores(guard.protection).loadSettings();
  assert.equal(warning, null);
  assert.deepEqual([settings.libraryPath, settings.editorWidth, settings.offlineMode], [libraryPath, 900, 'nocloud']);
  assert.equal(settings.providers.google.apiKey, 'old google key');
  assert.deepEqual(await namesIn(documents), ['.userdata', 'My Books', 'My Books.config']);
  assert.deepEqual(await namesIn(configDirFor(libraryPath)), ['fonts', 'settings-before-1.8.5.xml', 'settings.xml']);
  const { pending, settings: own } = await readJson(computerFile());
  assert.deepEqual([pending, own.privacyNotice], [undefined, '2026-01-02']);
});

test('a bookshelf with settings of its own only takes the keys it lacks', async (t) => {
  const documents = newComputer(t);
  const libraryPath = join(documents, 'My Books');
  await putFiles(libraryPath, { 'README.md': 'A guide.' });
  await olderVersion(documents, { libraryPath, editorWidth: 900 });
  const there = { ...defaultSettings(), editorWidth: 1000 };
  there.providers.openai.apiKey = 'newer key';
  await mkdir(join(configDirFor(libraryPath), 'fonts'), { recursive: true });
  await writeFile(settingsPath(libraryPath), serializeSettings(there, guard));
  const { settings, warning } = await new SettingsStores(guard.protection).loadSettings();
  assert.equal(settings.editorWidth, 1000);
  assert.equal(settings.providers.openai.apiKey, 'newer key');
  assert.equal(settings.providers.google.apiKey, 'old google key');
  assert.match(warning!, /was left where it was: \S+Tallowmark_Fonts \(add those fonts again/);
  assert.equal(await readFile(join(documents, 'Tallowmark_Fonts/a.ttf'), 'utf8'), 'font');
});

test('the move waits for a drive that is away, and for a file that another program holds', async (t) => {
  const documents = newComputer(t);
  const libraryPath = join(documents, 'drive/Books');
  await olderVersion(documents, { libraryPath });
  await mkdir(join(documents, 'drive')); // where the drive will be
  await new SettingsStores(guard.protection).loadSettings();
  assert.deepEqual(await namesIn(join(documents, 'drive')), []);
  assert.equal((await readJson(computerFile())).pending, libraryPath);
  await mkdir(libraryPath);
  const second = await new SettingsStores(guard.protection).loadSettings();
  assert.equal(second.warning, null);
  assert.equal(second.settings.providers.google.apiKey, 'old google key');

  const other = newComputer(t);
  await mkdir(join(other, 'Tallowmark_Settings.xml')); // a folder cannot be read as a file
  const held = new SettingsStores(guard.protection);
  assert.match((await held.loadSettings()).warning!, /saves nothing until it starts again/);
  assert.equal((await held.saveSettings(defaultSettings())).held, true);
  assert.deepEqual(await namesIn(other), ['Tallowmark_Settings.xml']);
});
