import assert from 'node:assert/strict';
import fs from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { dirname, join } from 'node:path';
import { after, type TestContext, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { startGoogle } from '../../cloud/google.ts';
import { copiesIn } from '../library/shelf.ts';
import { type Computer, computer, ONE, PASSWORD, settle, TIDE, together, using } from './computers.ts';

const google = await startGoogle();
after(() => google[Symbol.asyncDispose]());

/** Does work while a computer's disk takes in nothing more: from the start, or once it has taken in a certain file. */
async function whileFull<Result>(t: TestContext, { data, root }: Computer, work: () => Promise<Result>, last?: RegExp) {
  const { writeFile } = fs.promises;
  let isFull = !last;
  const { mock } = t.mock.method(fs.promises, 'writeFile', async (file: string, ...rest: [string]) => {
    if (isFull && (file.startsWith(data) || file.startsWith(root)))
      throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC', syscall: 'write' });
    isFull ||= last!.test(file);
    return writeFile(file, ...rest);
  });
  syncBuiltinESMExports();
  try {
    return await work();
  } finally {
    mock.restore();
    syncBuiltinESMExports();
  }
}

test('a full disk is told as such, costs no text, and is caught up with once it has room', async (t) => {
  t.mock.method(console, 'error', () => {});
  const desk = await computer(t, 'desk', using(google), TIDE);
  const lap = await computer(t, 'lap', using(google));
  await together(desk, lap);
  await desk.put({ [ONE]: 'The wide sea.\n' });
  await desk.cloud.sync();
  const full = await whileFull(t, lap, () => lap.cloud.sync());
  assert.deepEqual([full.state, full.error, full.pending], ['error', 'The disk is full.', 1]);
  assert.equal((await lap.shelf())[ONE], 'The sea.\n');
  await lap.cloud.sync();
  assert.deepEqual(await lap.shelf(), await desk.shelf());

  for (const each of [desk, lap]) await each.put({ [ONE]: `The sea of the ${each.name}.\n` });
  await settle(desk, lap);
  const asking = lap.cloud.status().conflicts ? lap : desk;
  const [conflict] = await asking.cloud.conflicts();
  const before = await asking.shelf();
  await whileFull(t, asking, async () => {
    for (const choice of ['both', 'remote', 'local'] as const)
      await assert.rejects(asking.cloud.resolve(conflict!.id, choice));
    assert.deepEqual(await asking.shelf(), before);
    assert.equal(asking.cloud.status().conflicts, 1);
  });
  await asking.cloud.resolve(conflict!.id, 'local');
  await settle(desk, lap);
  for (const each of [desk, lap]) assert.equal((await each.shelf())[ONE], `The sea of the ${asking.name}.\n`);
  const other = asking === lap ? desk : lap;
  for (const each of [desk, lap]) {
    const copies = await copiesIn(each.at('Tide'));
    const texts = await Promise.all(copies.map((name) => readFile(each.at(`Tide/.versions/${name}`), 'utf8')));
    assert.ok(texts.includes(`The sea of the ${other.name}.\n`), `${each.name} has the text that was not kept`);
  }
  await desk.cloud.deleteCloudCopy();
});

test('the window hears of each text that has come, though the disk got full or the connection broke after it', async (t) => {
  const desk = await computer(t, 'desk', using(google), TIDE);
  const lap = await computer(t, 'lap', using(google));
  await together(desk, lap);
  /** The texts that the window hears of, which are read for it behind the sync. */
  const told = async () => {
    const texts = () => lap.events.flatMap(([, payload]) => (payload as { md?: string } | undefined)?.md ?? []);
    while (!texts().length) await sleep(10);
    await sleep(50); // for one too many
    return texts();
  };

  await desk.put({ [ONE]: 'The wide sea.\n', 'Tide/chapters/two.md': 'The wide shore.\n' });
  await desk.cloud.sync();
  assert.equal((await whileFull(t, lap, () => lap.cloud.sync(), /chapters/)).error, 'The disk is full.');
  assert.match((await told()).join(), /^The wide (sea|shore)\.\n$/);
  await settle(lap, desk);

  await desk.put({ [ONE]: 'The sea again.\n' });
  await desk.cloud.sync();
  await lap.put({ 'Tide/images/map.png': 'A map' });
  await google.fail({ how: 'forbidden', on: 'create', times: Infinity });
  lap.events.length = 0;
  await lap.cloud.sync();
  await google.mend();
  assert.deepEqual(await told(), ['The sea again.\n']);
  await desk.cloud.deleteCloudCopy();
});

test('a book that the disk has no room for is not fetched to find that out', async (t) => {
  const desk = await computer(t, 'desk', using(google), TIDE);
  const lap = await computer(t, 'lap', using(google));
  const { mock } = t.mock.method(fs.promises, 'statfs', async () => ({ blocks: 1000, bavail: 900, bsize: 4096 }));
  syncBuiltinESMExports();
  await together(desk, lap);
  const { error, pending } = lap.cloud.status();
  mock.restore();
  syncBuiltinESMExports();
  assert.deepEqual([error, pending], ['The disk is too full for “Tide” (1 MB). It will come once there is room.', 1]);
  assert.equal((await lap.shelf())[ONE], undefined);
  await lap.cloud.sync();
  assert.deepEqual(await lap.shelf(), await desk.shelf());
  await desk.cloud.deleteCloudCopy();
});

test('a cloud library that cannot be made whole leaves nothing in the way of the next try', async (t) => {
  const desk = await computer(t, 'desk', using(google), TIDE);
  await desk.cloud.signIn();
  const create = () => desk.cloud.create({ password: PASSWORD, remember: true });
  await assert.rejects(whileFull(t, desk, create), { code: 'ENOSPC' });
  assert.deepEqual([await google.files(), desk.cloud.status().enabled], [[], false]);
  await create();
  assert.equal((await desk.cloud.begin()).state, 'ok');
  await desk.cloud.deleteCloudCopy();
});

test('a font that came while the settings could not be saved does not count as removed after the next start', async (t) => {
  let canSave = false;
  const saveSettings = async () => canSave;
  const desk = await computer(t, 'desk', using(google));
  const lap = await computer(t, 'lap', { ...using(google), saveSettings });
  const file = 'bask-1/regular.ttf';
  await mkdir(join(dirname(desk.root), 'fonts/bask-1'), { recursive: true });
  await writeFile(join(dirname(desk.root), 'fonts', file), 'A font');
  const font = { id: 'custom:bask-1', label: 'Bask', files: { R: { file, postscript: '' } } };
  desk.settings.customFonts = [font];
  await together(desk, lap);
  canSave = true;
  lap.settings.customFonts = []; // as they were saved last
  await lap.restart();
  await settle(lap, desk);
  for (const { settings } of [lap, desk]) assert.deepEqual(settings.customFonts, [font]);
  await desk.cloud.deleteCloudCopy();
});
