// What an installation does to a computer, tried in wine. `npm test -- test/installer/installing.try.ts` runs it on Debian
// with nsis, wine and osslsigncode; it takes half an hour. WINEPREFIX names a wine in which a browser stands where Edge
// would, and hands the pipe that it is given to Chromium.
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { COMPANY } from '../../src/shared/brand.ts';
import { killCount } from '../main/kill.ts';
import { putFiles } from '../main/library/shelf.ts';
import { latestYml, startUpdateServer } from '../main/updater/updateServer.ts';
import {
  awaitEnd,
  clearComputer,
  cutPower,
  filesIn,
  folderInForce,
  InstalledProgram,
  PLACES,
  run,
  start,
  until,
} from './computer.ts';
import { signedBy } from './signing.ts';
import { packVersions } from './versions.ts';

const { one, two, remove } = await packVersions();
const documents = mkdtempSync(join(tmpdir(), 'installed-'));
after(() => {
  clearComputer();
  rmSync(documents, { recursive: true });
  remove();
});

const isSame = (a: string, b: string): boolean => spawnSync('diff', ['-rq', a, b]).status === 0;

/** The books, the settings with their keys, and what the pages have kept, since the writer may not have saved it. */
const THE_WRITERS =
  /^(Documents|AppData.Roaming.Marrowleaf.(computer\.json|Unsaved edits|browser.Default.Local Storage))/;
/** Windows deletes it with the next start. */
const UNINSTALLER_AT_WORK = /^Temp.~nsu/;

test('after installation, use and removal there is what the writer owns, and nothing else', async () => {
  clearComputer();
  const { home, data, documents, program, shortcut } = PLACES;
  const before = new Set(filesIn(home));
  await run(one.installer, '/S');
  assert.ok(isSame(folderInForce(), join(one.folder, 'program')));

  start(['start', '/unix', shortcut]);
  const guide = join(documents, 'Tallowmark/README.md');
  const kept = join(data, 'browser/Default/Local Storage/leveldb/CURRENT');
  await until('the program has a bookshelf and a page', () => existsSync(guide) && existsSync(kept));
  await sleep(10_000);
  cutPower();
  const edits = 'Unsaved edits/Ebb.md';
  await putFiles(data, {
    [edits]: 'What could not be saved.\n',
    'tallowmark-updater/Marrowleaf-2.0.0.exe': '',
    'previews/book-1/Tide.pdf': '',
    'word-counts.json': '{}',
    'browser-spare/Default/Cache/data_0': '',
  });

  await run(join(program, 'Uninstall.exe'), '/S');
  await until('the program has gone', () => !existsSync(program));
  await sleep(2000);
  const left = filesIn(home).filter((file) => !before.has(file) && !UNINSTALLER_AT_WORK.test(file));
  assert.deepEqual(
    left.filter((file) => !THE_WRITERS.test(file)),
    [],
  );
  for (const file of [guide, kept, join(data, edits), join(data, 'computer.json')])
    assert.ok(existsSync(file), `${file} has gone`);
});

test('removal waits for the end of the program, and can be tried again when a file was in use', async () => {
  clearComputer();
  await run(one.installer, '/S');
  const { program } = PLACES;
  const uninstaller = join(program, 'Uninstall.exe');
  const studio = new InstalledProgram(documents);
  await studio.start();
  await run(uninstaller, '/S'); // it goes on by itself
  await sleep(5000);
  assert.equal(await studio.version(), one.version);

  const used = join(folderInForce(), 'used.exe');
  cpSync(join(program, 'Marrowleaf.exe'), used);
  start([used, '--eval', 'setInterval(() => {}, 1000)']);
  await studio.close();
  await until('the rest of the version has gone', () => filesIn(join(program, 'one')).length === 1);
  await sleep(2000);
  assert.deepEqual(filesIn(program).sort(), ['Uninstall.exe', 'one/used.exe', 'start.mjs']);

  cutPower();
  await run(uninstaller, '/S');
  await until('all of it has gone', () => !existsSync(program));
});

test('an update that is ended at any moment leaves one whole version, which starts', async () => {
  clearComputer();
  await run(one.installer, '/S');
  const installed = `${documents}.installed`;
  cpSync(PLACES.program, installed, { recursive: true });
  const studio = new InstalledProgram(documents);
  await studio.start();

  const old = folderInForce();
  const began = performance.now();
  await studio.update(two.installer);
  await until('the old version has gone', () => !existsSync(old));
  const length = performance.now() - began;
  await studio.attach();
  assert.equal(await studio.version(), two.version);
  await studio.close(); // and not by a kill: what it has made ready for later starts makes them quick
  awaitEnd();

  let running = '';
  for (let round = 1; round <= killCount(20); round++) {
    if (running !== one.version) {
      cutPower();
      rmSync(PLACES.program, { recursive: true });
      cpSync(installed, PLACES.program, { recursive: true });
      await studio.start();
    }
    const moment = Math.random() * length;
    const closed = studio.update(two.installer).catch(() => {});
    await sleep(moment);
    cutPower();
    await closed;
    const inForce = [one, two].find(({ folder }) => isSame(folderInForce(), join(folder, 'program')));
    assert.ok(inForce, `Round ${round}: neither version is whole.`);
    await studio.start();
    running = await studio.version();
    assert.equal(running, inForce.version);
    console.log(`${round}: ended after ${Math.round(moment / 1000)} s, ${running} is there`);
  }
  cutPower();
  rmSync(installed, { recursive: true });
});

test('an update is taken from its publisher alone, and then installs itself under the work that was saved', async (t) => {
  clearComputer();
  await run(one.installer, '/S');
  const server = await startUpdateServer(two.version);
  const studio = new InstalledProgram(documents, {
    MARROWLEAF_UPDATE_URL: server.url,
    MARROWLEAF_UPDATE_DELAY_MS: '600000',
    MARROWLEAF_COUNTRY: 'US',
  });
  t.after(async () => {
    cutPower();
    await server[Symbol.asyncDispose]();
  });
  await putFiles(studio.bookshelf, { 'Tide/01 Ebb.md': 'At first.\n' });
  await studio.start();
  const offer = (installer: Buffer) => {
    const yaml = latestYml(two.version, installer);
    server.answer = ({ url = '' }, response) => void response.end(url.endsWith('latest.yml') ? yaml : installer);
  };
  const ask = async (channel: string) => {
    const { data } = (await studio.page.evaluate(`bookApi.invoke('${channel}')`)) as { data: Record<string, unknown> };
    return data;
  };

  const own = signedBy(COMPANY, two.installer, documents);
  const changed = Buffer.from(own);
  changed[changed.length >> 1]! ^= 1;
  const refused: [Buffer, RegExp][] = [
    [readFileSync(two.installer), /it carries no valid signature/],
    [changed, /it carries no valid signature/],
    [signedBy('Somebody Else', two.installer, documents), /it is signed by “Somebody Else” and not by/],
  ];
  for (const [installer, reason] of refused) {
    offer(installer);
    assert.partialDeepStrictEqual(await ask('update:check'), { status: 'available' });
    const { ok, message } = await ask('update:download');
    assert.equal(ok, false);
    assert.match(`${message}`, reason);
  }

  offer(own);
  const { page } = studio;
  await page.getByRole('button', { name: 'Continue writing' }).last().click();
  await page.getByRole('textbox', { name: 'Chapter text' }).locator('p').first().click();
  await page.keyboard.type(' Now it ebbs.');
  await page.evaluate(`bookApi.invoke('update:check').then(({ data }) =>
    window.dispatchEvent(new CustomEvent('ml-update-available', { detail: data })))`);
  await page.getByRole('button', { name: 'Update and restart' }).click();
  await page.getByText('Restarting Marrowleaf').waitFor({ timeout: 120_000 });
  await studio.ended();
  await studio.attach();
  assert.equal(await studio.version(), two.version);
  assert.match(readFileSync(join(studio.bookshelf, 'Tide/01 Ebb.md'), 'utf8'), /Now it ebbs\./);
});
