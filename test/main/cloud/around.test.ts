import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { startGoogle } from '../../cloud/google.ts';
import { type Computer, computer, driveOf, PASSWORD, settle, together, using } from './computers.ts';

const google = await startGoogle();
after(() => google[Symbol.asyncDispose]());

const book = (id: string, title: string) => ({
  [`${title}/book.json`]: { id, title, body: [{ type: 'chapter', id: 'one', title: 'One', file: 'chapters/one.md' }] },
  [`${title}/chapters/one.md`]: `The text of ${title}.\n`,
});
const SERIES = {
  ...book('b000000001', 'Tide'),
  '_Series/Sea/series.json': { id: 's000000001', name: 'Sea', books: [{ id: 'b000000001', title: 'Tide' }] },
  '_Series/Sea/characters/ann.md': '---\nname: Ann\n---\n\nAnn is tall.\n',
};
const areEqual = async (one: Computer, other: Computer) => assert.deepEqual(await one.shelf(), await other.shelf());

test('a series comes with its cast, follows its name, and leaves when it is deleted', async (t) => {
  const desk = await computer(t, 'desk', using(google), SERIES);
  const lap = await computer(t, 'lap', using(google));
  await together(desk, lap);
  await areEqual(desk, lap);

  await desk.library.characters.renameSeries('s000000001', 'Ocean');
  await settle(desk, lap);
  assert.deepEqual(await readdir(lap.at('_Series')), ['Ocean']);
  await areEqual(desk, lap);

  for (const { name, put } of [desk, lap])
    await put({ '_Series/Ocean/characters/ann.md': `---\nname: Ann\n---\n\nAnn, by the ${name}.\n` });
  await settle(desk, lap);
  const [conflict] = await lap.cloud.conflicts();
  assert.partialDeepStrictEqual(conflict, { kind: 'character', bookTitle: 'Ocean', chapterTitle: 'Ann' });
  await lap.cloud.resolve(conflict!.id, 'both');
  await settle(lap, desk);
  await areEqual(desk, lap);
  const people = Object.entries(await desk.shelf()).filter(([path]) => path.includes('characters/'));
  assert.equal(people.length, 2);

  await desk.library.characters.removeBookFromSeries('b000000001');
  await settle(desk, lap);
  await desk.library.characters.deleteSeries('s000000001');
  await desk.cloud.noteSeriesDeleted('s000000001');
  await settle(desk, lap);
  assert.deepEqual(await readdir(lap.at('_Series')), []);
  await desk.cloud.deleteCloudCopy();
});

test('the writer’s own fonts are on every computer, and a lost list of them takes none away', async (t) => {
  const desk = await computer(t, 'desk', using(google));
  const lap = await computer(t, 'lap', using(google));
  const fontFile = ({ root }: Computer, file: string) => join(dirname(root), 'fonts', file);
  const addFont = async (on: Computer, name: string) => {
    const file = `${name}/regular.ttf`;
    await mkdir(dirname(fontFile(on, file)), { recursive: true });
    await writeFile(fontFile(on, file), `The font ${name}`);
    on.settings.customFonts = [
      ...on.settings.customFonts,
      { id: `custom:${name}`, label: name, files: { R: { file, postscript: '' } } },
    ];
  };
  const fonts = ({ settings }: Computer) => settings.customFonts.map(({ label }) => label).sort();
  await addFont(desk, 'bask-1');
  await together(desk, lap);
  assert.equal(await readFile(fontFile(lap, 'bask-1/regular.ttf'), 'utf8'), 'The font bask-1');
  await addFont(lap, 'caslon-2');
  await settle(lap, desk);
  assert.deepEqual(
    [fonts(desk), fonts(lap)],
    [
      ['bask-1', 'caslon-2'],
      ['bask-1', 'caslon-2'],
    ],
  );

  desk.settings.customFonts = desk.settings.customFonts.filter(({ label }) => label !== 'bask-1');
  await settle(desk, lap);
  assert.deepEqual(fonts(lap), ['caslon-2']);
  await assert.rejects(readFile(fontFile(lap, 'bask-1/regular.ttf')));

  const list = (await google.files()).find(({ name }) => name.startsWith('f_'))!;
  await (await driveOf(google, desk)).remove(list.id);
  await settle(lap, desk);
  assert.deepEqual([fonts(desk), fonts(lap)], [['caslon-2'], ['caslon-2']]);
  await desk.cloud.deleteCloudCopy();
});

test('contents that got lost in the cloud are sent again; those that nothing refers to go a week later', async (t) => {
  const desk = await computer(t, 'desk', using(google), book('b000000001', 'Tide'));
  await together(desk);
  const contents = async () => (await google.files()).filter(({ name }) => name.startsWith('o_'));
  const [lost] = await contents();
  await (await driveOf(google, desk)).remove(lost!.id);
  await desk.cloud.sync();
  assert.ok((await contents()).some(({ name }) => name === lost!.name));

  await desk.put({ 'Tide/chapters/one.md': 'Another text.\n' });
  await desk.cloud.sync();
  assert.equal((await contents()).length, 3);
  const now = Date.now();
  t.mock.method(Date, 'now', () => now + 8 * 86_400_000);
  await desk.cloud.sync();
  assert.equal((await contents()).length, 2);
  const lap = await computer(t, 'lap', using(google));
  await lap.cloud.signIn();
  await lap.cloud.join({ password: PASSWORD });
  await areEqual(desk, lap);
  await desk.cloud.deleteCloudCopy();
});

test('a book that is open on another computer says so, until it is left there', async (t) => {
  const desk = await computer(t, 'desk', using(google), SERIES);
  const lap = await computer(t, 'lap', using(google));
  await together(desk, lap);
  assert.deepEqual(await desk.cloud.beforeOpen('b000000001'), { elsewhere: null });
  const { elsewhere } = await lap.cloud.beforeOpen('b000000001');
  assert.equal(elsewhere?.device, 'desk');
  await desk.put({ 'Tide/chapters/one.md': 'Written before it was left.\n' });
  desk.cloud.bookClosed('b000000001');
  while ((await lap.cloud.beforeOpen('b000000001')).elsewhere) await sleep(50);
  await lap.cloud.sync(); // it may have asked for the text a moment before that went up
  assert.equal((await lap.shelf())['Tide/chapters/one.md'], 'Written before it was left.\n');

  await desk.library.archiveBook('b000000001');
  await settle(desk, lap);
  assert.ok('_Archive/Tide/book.json' in (await lap.shelf()));
  await desk.cloud.deleteCloudCopy();
});

test('what changed last goes up before the program ends, which never waits for a silent Google', async (t) => {
  const desk = await computer(t, 'desk', using(google), SERIES);
  const lap = await computer(t, 'lap', using(google));
  await together(desk, lap);
  await lap.put({ 'Tide/chapters/one.md': 'Written last.\n' });
  await desk.put(book('b000000002', 'Ebb'));
  await desk.cloud.sync();
  await lap.cloud.exitSync(20_000);
  assert.equal((await lap.shelf())['Ebb/book.json'], undefined, 'nothing comes down');
  await desk.cloud.sync();
  assert.equal((await desk.shelf())['Tide/chapters/one.md'], 'Written last.\n');

  await lap.put({ 'Tide/chapters/one.md': 'Written in the silence.\n' });
  await google.fail({ how: 'silent', times: Infinity });
  const start = performance.now();
  await lap.cloud.exitSync(1000);
  assert.ok(performance.now() - start < 30_000);
  await google.mend();
  await lap.restart();
  await settle(lap, desk);
  assert.equal((await desk.shelf())['Tide/chapters/one.md'], 'Written in the silence.\n');
  await desk.cloud.deleteCloudCopy();
});

test('turned off in the middle of a pass, sync writes nothing more and forgets the library', async (t) => {
  const desk = await computer(t, 'desk', using(google), SERIES);
  await together(desk);
  await desk.put(Object.assign({}, ...Array.from({ length: 20 }, (_, n) => book(`c00000000${n}`, `Book ${n}`))));
  await google.delay(30);
  const pass = desk.cloud.sync();
  await sleep(300);
  const { state, enabled } = await desk.cloud.turnOff();
  assert.deepEqual([state, enabled, desk.settings.cloud.libraryId], ['off', false, '']);
  await pass;
  await google.delay(0); // it has heard what was on its way when it was turned off,
  await sleep(200); // and that takes effect
  const files = (await google.files()).length;
  await sleep(300);
  assert.equal((await google.files()).length, files);

  await desk.cloud.signIn();
  await desk.cloud.join({ password: PASSWORD });
  assert.equal(desk.cloud.status().keyMode, 'ask');
  await desk.restart();
  assert.equal(desk.cloud.status().state, 'locked');
  await assert.rejects(desk.cloud.unlock({ password: 'another one' }), { code: 'WRONG_PASSWORD' });
  assert.equal((await desk.cloud.unlock({ password: PASSWORD })).state, 'ok');
  desk.settings.offlineMode = 'nocloud';
  assert.equal(desk.cloud.status().state, 'paused');
  await assert.rejects(desk.cloud.newRecoveryKey({ password: PASSWORD }), { code: 'PAUSED' });
  desk.settings.offlineMode = 'normal';
  await desk.cloud.deleteCloudCopy();
  assert.deepEqual(await google.files(), []);
});

test('a cloud library is deleted while another computer begins to sync', async (t) => {
  const desk = await computer(t, 'desk', using(google), SERIES);
  const lap = await computer(t, 'lap', using(google));
  await together(desk, lap);
  await google.delay(30);
  const { length } = await google.files();
  const deleted = desk.cloud.deleteCloudCopy();
  while ((await google.files()).length === length) await sleep(5);
  assert.equal((await lap.cloud.sync()).state, 'missing');
  await deleted;
  await google.delay(0);
  assert.deepEqual(await google.files(), []);
});
