import assert from 'node:assert/strict';
import { access, mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { defaultSettings } from '../../../src/main/settings/record.ts';
import { checkAtStartup } from '../../../src/main/updater/startupCheck.ts';
import { Updater, type UpdaterOptions } from '../../../src/main/updater/updater.ts';
import type { Settings } from '../../../src/shared/settings/types.ts';
import { INSTALLER, latestYml, startUpdateServer, type UpdateServer } from './updateServer.ts';

process.env.TALLOWMARK_DOCUMENTS = '/nowhere';

const DAY = 86_400_000;
const daysAgo = (days: number) => new Date(Date.now() - days * DAY).toISOString();

/** An updater of version 1.0.0 between two servers, of which the European one is at home. */
async function open(t: TestContext, options: Partial<UpdaterOptions> = {}, version = '1.2.0') {
  const folder = await mkdtemp(join(tmpdir(), 'updates-'));
  const eu = await startUpdateServer(version);
  const us = await startUpdateServer(version);
  t.after(async () => {
    await Promise.all([eu[Symbol.asyncDispose](), us[Symbol.asyncDispose]()]);
    await rm(folder, { recursive: true, force: true });
  });
  const settings: Settings = { ...defaultSettings(), updateServer: 'eu' };
  const shown: unknown[] = [];
  const installed: string[] = [];
  const updater = new Updater({
    version: '1.0.0',
    urls: { eu: eu.url, us: us.url },
    enabled: true,
    folder: join(folder, 'downloads'),
    getSettings: () => settings,
    saveSettings: async () => {},
    show: (prompt) => shown.push(prompt),
    onProgress: () => {},
    checkSignature: async () => {},
    install: async (file) => void installed.push(file),
    ...options,
  });
  const start = async () => {
    const said: string[] = [];
    await checkAtStartup(updater, () => settings, { delay: 1, onStatus: (text) => said.push(text) });
    return said;
  };
  return { updater, eu, us, settings, shown, installed, start, downloads: join(folder, 'downloads') };
}

const breakDown = (server: UpdateServer) => {
  server.answer = (request) => request.socket.destroy();
};

test('an update is found, downloaded whole, and installed from a file of our own naming', async (t) => {
  const { updater, settings, installed } = await open(t);
  const found = await updater.check();
  assert.partialDeepStrictEqual(found, {
    status: 'available',
    server: 'eu',
    version: '1.2.0',
    current: '1.0.0',
    notes: '**Quieter** margins\n\n<b>Plain</b> words',
    size: INSTALLER.length,
  });
  assert.partialDeepStrictEqual(settings.updates, { lastResult: 'available 1.2.0', lastServer: 'eu' });
  const [first, second] = await Promise.all([updater.download(), updater.download({ server: 'us' })]);
  assert.deepEqual(first, { ok: true, server: 'eu' });
  assert.equal(second, first, 'one download at a time, with one answer for all');
  assert.deepEqual(await updater.install(), { installing: true });
  assert.match(installed[0]!, /Marrowleaf-1\.2\.0\.exe$/);
  assert.ok(INSTALLER.equals(await readFile(installed[0]!)));
});

test('what arrives damaged, half or not at all is never installed, and the next try works', async (t) => {
  const { updater, eu, settings, installed, downloads } = await open(t);
  settings.updateFallback = 'never';
  const changed = Buffer.from(INSTALLER);
  changed[200_000]! ^= 1;
  const answers: [RegExp, NonNullable<UpdateServer['answer']>][] = [
    [/\(the file that arrived is damaged\)/, (_, response) => void response.end(changed)],
    [/\(the file that arrived is damaged\)/, (_, response) => void response.end(INSTALLER.subarray(0, 1000))],
    [/\(the file that arrived is damaged\)/, (_, response) => void response.end(Buffer.concat([INSTALLER, changed]))],
    [/could not be downloaded from the European server/, (request) => void request.socket.destroy()],
    [/\(HTTP 503\)/, (_, response) => void response.writeHead(503).end()],
    [/could not be downloaded/, (_, response) => void response.writeHead(302, { location: '/win/latest.yml' }).end()],
  ];
  await updater.check();
  for (const [message, answer] of answers) {
    eu.answer = answer;
    const result = await updater.download();
    assert.equal(result.ok, false);
    assert.match(result.message!, message);
    assert.deepEqual(await readdir(downloads), []);
    await assert.rejects(updater.install());
  }
  eu.answer = undefined;
  assert.equal((await updater.download()).ok, true);
  const asked = eu.asked.length;
  assert.equal((await updater.download()).ok, true);
  assert.equal(eu.asked.length, asked, 'a whole file is not downloaded again');
  assert.deepEqual(installed, []);
});

test('an update with the wrong signature is refused', async (t) => {
  const checkSignature = async (file: string) => {
    await access(file);
    throw new Error('it carries no valid signature');
  };
  const { updater } = await open(t, { checkSignature });
  await updater.check();
  const { ok, message } = await updater.download();
  assert.equal(ok, false);
  assert.match(message!, /it carries no valid signature/);
  await assert.rejects(updater.install());
});

test('what a server says is foreign', async (t) => {
  const { updater, eu, settings } = await open(t);
  settings.updateFallback = 'never';
  const good = latestYml('1.2.0');
  const cases: [string, string][] = [
    ['<!doctype html><title>Sign in to the network</title>', 'error'],
    ['', 'error'],
    ['releaseDate: 2026-12-01', 'error'],
    [good.replace('1.2.0', '1.2.0-beta'), 'error'],
    [good.replace('Marrowleaf Setup.exe', '../../other/Setup.exe'), 'error'],
    [good.replace('Marrowleaf Setup.exe', 'https://elsewhere.example/Setup.exe'), 'error'],
    [good.replace(/sha512: .*/, ''), 'error'],
    [`${good}more: ${'x'.repeat(1024 * 1024)}`, 'error'],
    [good.replace('1.2.0', '0.9.0'), 'latest'],
    [good.replace('1.2.0', '1.0.0'), 'latest'],
    [good, 'available'],
  ];
  for (const [yaml, status] of cases) {
    eu.answer = (_, response) => void response.end(yaml);
    assert.equal((await updater.check()).status, status, yaml.slice(0, 300));
  }
});

test('a server that falls silent is given up, before its answer and in the middle of a file', async (t) => {
  const { updater: checking, eu: silent } = await open(t, { timeout: 200 });
  silent.answer = () => {};
  assert.partialDeepStrictEqual(await checking.check(), {
    status: 'error',
    message: 'The European update server did not answer in time.',
  });

  const { updater, eu, downloads } = await open(t, { silence: 1000 });
  await updater.check();
  eu.answer = (_, response) => void response.write(INSTALLER.subarray(0, 1000));
  assert.match((await updater.download()).message!, /\(the server stopped sending\)/);
  assert.deepEqual(await readdir(downloads), []);
});

test('the American server hears only what the writer allows', async (t) => {
  const { updater, eu, us, settings } = await open(t);
  breakDown(eu);
  const asked: Record<string, unknown> = {};
  for (const choice of ['never', 'ask', 'us'] as const) {
    settings.updateFallback = choice;
    const { status, canFallback, fellBack } = Object(await updater.check());
    const { ok, server, message } = await updater.download({ server: 'eu' });
    assert.doesNotMatch(`${message}`, /newer version/, 'nobody knows what a server offers that does not answer');
    asked[choice] = { status, canFallback, fellBack, ok, server, heard: us.asked.length };
  }
  assert.deepEqual(asked, {
    never: { status: 'error', canFallback: undefined, fellBack: undefined, ok: false, server: 'eu', heard: 0 },
    ask: { status: 'error', canFallback: true, fellBack: undefined, ok: false, server: 'eu', heard: 0 },
    us: { status: 'available', canFallback: undefined, fellBack: true, ok: true, server: 'us', heard: 3 },
  });
  assert.equal(settings.updates.lastServer, 'us');
  settings.updateFallback = 'ask';
  assert.equal((await updater.check({ server: 'us' })).status, 'available');
});

test('the start looks for updates when that is due, and asks the writer once', async (t) => {
  const { updater, eu, settings, shown, start } = await open(t);
  assert.deepEqual(await start(), ['Checking for updates…', 'Version 1.2.0 is available']);
  assert.partialDeepStrictEqual(shown, [{ event: 'update:available', payload: { version: '1.2.0' } }]);
  assert.equal(updater.pending(), shown[0]);
  updater.dismiss();
  assert.equal(updater.pending(), null);
  settings.updateFrequency = 'weekly';
  assert.deepEqual(await start(), []);

  eu.answer = (_, response) => void response.end(latestYml('1.0.0'));
  settings.updateFrequency = 'startup';
  assert.deepEqual(await start(), ['Checking for updates…', 'Marrowleaf is up to date']);
});

test('a full disk is no fault of a server’s: no other one is asked', async (t) => {
  const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC', syscall: 'write' });
  const { updater, us, settings } = await open(t, { checkSignature: () => Promise.reject(full) });
  settings.updateFallback = 'us';
  await updater.check();
  await assert.rejects(updater.download(), /^LibraryError: The update could not be downloaded\. The disk is full\./);
  assert.deepEqual(us.asked, []);
});

test('after an installation that failed, the start says why, and does not offer the same again', async (t) => {
  const { eu, shown, start } = await open(t);
  process.env.MARROWLEAF_UPDATE_FAILED = 'The disk is too full.';
  await start();
  assert.deepEqual(shown, [{ event: 'update:notInstalled', payload: { message: 'The disk is too full.' } }]);
  assert.deepEqual(eu.asked, []);
  await start();
  assert.partialDeepStrictEqual(shown[1], { event: 'update:available' });
});

test('a computer that hears nothing for half a year is told so twice a year', async (t) => {
  const { updater, eu, settings, shown, start } = await open(t);
  settings.updateFallback = 'never';
  breakDown(eu);
  await start();
  assert.deepEqual(shown, [], 'not on the first day');
  settings.updates.lastSuccess = daysAgo(400.5);
  await start();
  assert.partialDeepStrictEqual(shown, [{ event: 'update:stale', payload: { days: 400 } }]);
  await updater.ackStale();
  await start();
  settings.updates.lastStaleNotice = daysAgo(183);
  await start();
  assert.equal(shown.length, 2);
  eu.answer = undefined;
  await start();
  assert.equal(settings.updates.lastStaleNotice, '');
});

test('a copy without servers neither checks nor notes anything', async (t) => {
  const { updater, settings, start } = await open(t, { urls: { eu: '', us: '' } });
  assert.deepEqual(await updater.check(), { status: 'off' });
  assert.deepEqual(await start(), []);
  assert.equal(settings.updates.firstRun, '');
  await assert.rejects(updater.download(), /not available in this copy/);
});
