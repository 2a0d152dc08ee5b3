import assert from 'node:assert/strict';
import { mkdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { saveShelfSettings } from '../../../src/main/app/requests.ts';
import { settingsPath, userData } from '../../../src/main/settings/paths.ts';
import type { SettingsChange } from '../../../src/shared/settings/types.ts';
import { newProgram, type TestProgram } from '../program.ts';

const answerDialog = async (path: string) => {
  const folder = join(userData(), 'desktop/answers');
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, '1.json'), JSON.stringify([path]));
};
const stored = ({ settings }: TestProgram) => readFile(settingsPath(settings.libraryPath), 'utf8');

test('the window changes its own settings and no others', async (t) => {
  const program = await newProgram(t);
  const { settings } = program;
  settings.providers.google.apiKey = 'google key';
  const { libraryPath } = settings;
  const sent = {
    libraryPath: '/',
    offlineMode: 'noai',
    cloud: null,
    nonsense: 1,
    smartQuotes: false,
  } as SettingsChange;
  const reply = await program.ask('settings:save', { ...sent, providers: { openai: { apiKey: 'k', model: '' } } });
  assert.partialDeepStrictEqual(reply, { ok: true, data: { settings: { smartQuotes: false, offlineMode: 'normal' } } });
  assert.ok(reply.ok && !('cloud' in reply.data!.settings) && !('lockedKeys' in reply.data!.settings));
  assert.equal(settings.libraryPath, libraryPath);
  assert.deepEqual([settings.providers.google.apiKey, settings.providers.openai.apiKey], ['google key', 'k']);

  const cases: [SettingsChange, string][] = [
    [{ defaultProvider: 'openai' }, 'openai'],
    [{ rephraseProvider: 'google' }, 'google'],
    [{ defaultProvider: 'unknown' as never }, 'google'],
  ];
  for (const [change, provider] of cases) {
    await program.ask('settings:save', change);
    assert.deepEqual([settings.defaultProvider, settings.rephraseProvider], [provider, provider]);
  }
});

test('settings that cannot be saved are in use, and the writer is told', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const file = settingsPath(program.settings.libraryPath);
  await rm(file);
  await mkdir(join(file, 'in the way'), { recursive: true });
  const reply = await program.ask('settings:save', { smartQuotes: false });
  assert.partialDeepStrictEqual(reply, { ok: false, error: { code: 'NOT_SAVED' } });
  assert.match(
    reply.ok ? '' : reply.error.message,
    /they could not be saved with the bookshelf \(.+\), so they are lost/,
  );
  assert.equal(program.settings.smartQuotes, false);
  await assert.rejects(
    saveShelfSettings(program, 'The font'),
    /^LibraryError: The font is in use now, but .+ closes\.$/,
  );
});

test('an Offline mode is in force at once, even when it cannot be saved', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  const { log, settings, stores } = program;
  program.aiWork.add({ stop: async () => void log.push('stop AI') });
  assert.partialDeepStrictEqual(await program.ask('offline:set', 'NoAI' as never), { error: { code: 'BAD_MODE' } });
  assert.partialDeepStrictEqual(await program.ask('offline:set', 'nocloud', 'pause'), { ok: true });
  assert.deepEqual(log, ['cloud offlineChanged', 'settings:changed {"offlineMode":"nocloud"}']);
  log.length = 0;
  t.mock.method(stores, 'saveSettings', async () => {
    throw new Error('The disk is full.');
  });
  const reply = await program.ask('offline:set', 'offline', 'off');
  assert.partialDeepStrictEqual(reply, { ok: false, error: { message: 'The disk is full.' } });
  assert.equal(settings.offlineMode, 'offline');
  assert.deepEqual(log, [
    'stop AI',
    'cloud turnOff',
    'cloud offlineChanged',
    'settings:changed {"offlineMode":"offline"}',
  ]);
});

test('keys go to a backup and come back, and are never plain in the settings file', async (t) => {
  t.mock.method(console, 'error', () => {});
  const program = await newProgram(t);
  await program.ask('settings:save', { providers: { openai: { apiKey: 'a typed key', model: '' } } });
  assert.doesNotMatch(await stored(program), /a typed key/);
  const file = join(program.settings.libraryPath, '../keys.tmkeys');
  assert.partialDeepStrictEqual(await program.ask('keys:exportBackup', '1234567'), { error: { code: 'BAD_PASS' } });
  assert.deepEqual(await program.ask('keys:exportBackup', '12345678'), { ok: true, data: { canceled: true } });
  await answerDialog(file);
  await writeFile(file, 'An older one, open to everyone');
  assert.deepEqual(await program.ask('keys:exportBackup', '12345678'), { ok: true, data: { file, count: 1 } });
  if (process.platform !== 'win32') assert.equal((await stat(file)).mode & 0o777, 0o600);
  await answerDialog(file);
  assert.deepEqual(await program.ask('keys:importBackup', '12345678'), {
    ok: true,
    data: { keys: { 'provider.openai': { apiKey: 'a typed key', model: '' } } },
  });
});
