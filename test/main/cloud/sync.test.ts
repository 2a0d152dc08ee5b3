import assert from 'node:assert/strict';
import { cp, link, readdir, readFile, rename, rm, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, type TestContext, test } from 'node:test';
import { fileThreads } from '../../../src/main/cloud/files/threads.ts';
import { type HttpRequest, http } from '../../../src/main/cloud/http.ts';
import { allChapters } from '../../../src/shared/book/structure/index.ts';
import type { StructureOp } from '../../../src/shared/library/types.ts';
import { startGoogle } from '../../cloud/google.ts';
import { copiesIn, type Files } from '../library/shelf.ts';
import { type Computer, computer, driveOf, PASSWORD, settle, together, using } from './computers.ts';

const google = await startGoogle();
after(() => google[Symbol.asyncDispose]());

const chapter = (id: string) => ({ type: 'chapter', id, title: `Part of ${id}`, file: `chapters/${id}.md` });
const record = (...chapters: string[]) => ({ id: 'b000000001', title: 'Tide', body: chapters.map(chapter) });
const TIDE = {
  'Tide/book.json': record('one', 'two'),
  'Tide/chapters/one.md': 'The sea.\n',
  'Tide/chapters/two.md': 'The shore.\n',
  'Tide/images/map.png': 'A map',
};

/** Two computers with one bookshelf. `onRequest` runs before each request of the first. */
async function twoComputers(t: TestContext, files: Files = TIDE) {
  const hooks: { onRequest?(address: string, request: HttpRequest): unknown } = {};
  const hooked: typeof http = async (address, request) => {
    await hooks.onRequest?.(address, request);
    return http(address, request);
  };
  const desk = await computer(t, 'desk', { ...using(google), http: hooked }, files);
  const lap = await computer(t, 'lap', using(google));
  await together(desk, lap);
  t.after(() => desk.cloud.deleteCloudCopy());
  return { desk, lap, hooks };
}

const areEqual = async (one: Computer, other: Computer) => assert.deepEqual(await one.shelf(), await other.shelf());

test('a bookshelf comes to another computer, and changes of both meet', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await areEqual(desk, lap);
  await desk.put({ 'Tide/chapters/one.md': 'The wide sea.\n', 'Tide/book.json': record('one', 'two', 'three') });
  await desk.put({ 'Tide/chapters/three.md': 'The sky.\n' });
  await rm(desk.at('Tide/images/map.png'));
  await lap.put({
    'Tide/chapters/two.md': 'The wide shore.\n',
    'Tide/book.json': { ...record('one', 'two'), author: 'Ann' },
  });
  await settle(desk, lap);
  await areEqual(desk, lap);
  const shelf = await desk.shelf();
  assert.deepEqual(Object.keys(shelf).sort(), [
    'Tide/book.json',
    ...['one', 'three', 'two'].map((id) => `Tide/chapters/${id}.md`),
  ]);
  const { author, body } = JSON.parse(shelf['Tide/book.json']!);
  assert.deepEqual([author, body.length], ['Ann', 3]);
  assert.equal((await copiesIn(lap.at('Tide'))).length, 1, 'the text that was replaced has a copy');
});

test('of one chapter changed on both computers the writer chooses; both versions are two chapters on both', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.put({ 'Tide/chapters/one.md': 'The sea of the desk.\n' });
  await lap.put({ 'Tide/chapters/one.md': 'The sea of the lap.\n' });
  await settle(desk, lap);
  const [asking, other] = lap.cloud.status().conflicts ? [lap, desk] : [desk, lap];
  const [conflict, ...more] = await asking.cloud.conflicts();
  assert.deepEqual(more, []);
  assert.partialDeepStrictEqual(conflict, {
    kind: 'chapter',
    bookTitle: 'Tide',
    hasCommon: true,
    local: { text: `The sea of the ${asking.name}.\n`, words: 5 },
    remote: { text: `The sea of the ${other.name}.\n`, device: other.name },
  });
  const state = join(asking.data, 'bookshelves/one/cloud-sync.json');
  const asked = await readFile(state);
  await asking.cloud.resolve(conflict!.id, 'both');
  await asking.cloud.dispose();
  await writeFile(state, asked); // killed before it had noted the answer, it asks again
  await asking.restart();
  await asking.cloud.resolve((await asking.cloud.conflicts())[0]!.id, 'both');
  await settle(asking, other);
  await areEqual(desk, lap);
  const shelf = await desk.shelf();
  const titles = JSON.parse(shelf['Tide/book.json']!).body.map(({ title }: { title: string }) => title);
  assert.match(
    titles.join(),
    new RegExp(`^Part of one,Part of one \\(from ${other.name}, \\w{3} \\d+\\),Part of two$`),
  );
  for (const { name } of [desk, lap]) assert.ok(Object.values(shelf).includes(`The sea of the ${name}.\n`));
});

test('a choice between two texts holds for those that the writer was shown', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const one = 'Tide/chapters/one.md';
  const ask = async (text: string) => {
    for (const each of [desk, lap]) await each.put({ [one]: `${text} of the ${each.name}.\n` });
    await desk.cloud.sync();
    await lap.cloud.sync();
    return (await lap.cloud.conflicts())[0]!;
  };
  const changed = { code: 'CHANGED' };

  const { id } = await ask('The sea');
  await lap.put({ [one]: 'The sea of an agent.\n' });
  for (const choice of ['local', 'remote', 'both'] as const)
    await assert.rejects(lap.cloud.resolve(id, choice), changed);
  assert.equal((await lap.cloud.conflicts())[0]!.local.text, 'The sea of an agent.\n');
  await lap.cloud.resolve(id, 'local');
  await settle(lap, desk);
  assert.equal((await desk.shelf())[one], 'The sea of an agent.\n');

  const gone = await ask('The wind');
  await rm(lap.at(one));
  await assert.rejects(lap.cloud.resolve(gone.id, 'local'), changed);
  await settle(lap, desk);
  for (const each of [lap, desk]) assert.equal((await each.shelf())[one], 'The wind of the desk.\n');

  await ask('The rain');
  await lap.library.structureOp('b000000001', { type: 'update', id: 'one', title: 'Rain' });
  const [retitled] = await lap.cloud.conflicts();
  assert.deepEqual([retitled!.chapterTitle, retitled!.local.text], ['Chapter 1: Rain', 'The rain of the lap.\n']);
  await lap.cloud.resolve(retitled!.id, 'remote');
  await settle(lap, desk);
  await areEqual(lap, desk);
  const texts = Object.entries(await lap.shelf()).filter(([path]) => path.endsWith('.md'));
  assert.deepEqual(texts.map(([, text]) => text).sort(), ['The rain of the desk.\n', 'The shore.\n']);
});

test('what the writer chose between two texts is never told as another program’s work', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const save = async ({ library }: Computer, words: string) => {
    const { md } = await library.readChapter('b000000001', 'one');
    await library.writeChapter('b000000001', 'one', `${md}\n${words}\n`, { base: md });
  };
  for (const choice of ['local', 'remote'] as const) {
    await save(desk, `Gulls cried above the harbour, and the lamps went out: ${choice}.`);
    await save(lap, `Nobody had told the children of a boat that never came home: ${choice}.`);
    await settle(desk, lap);
    const [asking, other] = lap.cloud.status().conflicts ? [lap, desk] : [desk, lap];
    const [conflict] = await asking.cloud.conflicts();
    await asking.cloud.resolve(conflict!.id, choice);
    await settle(asking, other);
    for (const { library } of [desk, lap]) assert.deepEqual(await library.overwrittenTexts('b000000001', true), []);
  }
});

test('a chapter that gets a new title here and new text there stays one chapter', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const retitle = ({ library }: Computer, id: string) =>
    library.structureOp('b000000001', { type: 'update', id, title: `New ${id}` });
  await retitle(desk, 'one');
  await retitle(lap, 'two');
  await lap.put({ 'Tide/chapters/one.md': 'The sea of the lap.\n' });
  await desk.put({ 'Tide/chapters/two.md': 'The shore of the desk.\n' });
  await settle(desk, lap);
  await areEqual(desk, lap);
  const { manifest, texts } = await lap.library.loadAllChapters('b000000001');
  assert.deepEqual(
    allChapters(manifest).map(({ chapter: { id, title } }) => [title, texts[id]]),
    [
      ['New one', 'The sea of the lap.\n'],
      ['New two', 'The shore of the desk.\n'],
    ],
  );
  assert.deepEqual((await readdir(lap.at('Tide/chapters'))).length, 2);

  await lap.put({ 'Tide/chapters/one.md': 'The sea of an agent.\n' }); // which has not heard of the new title
  assert.deepEqual((await lap.library.adoptOrphans('b000000001')).adopted, []);
  assert.equal((await lap.library.readChapter('b000000001', 'one')).md, 'The sea of an agent.\n');
});

test('of two covers that were chosen at the same time, the one that gives way stays among the copies', async (t) => {
  const { desk, lap } = await twoComputers(t);
  for (const each of [desk, lap]) await each.library.setCover('b000000001', Buffer.from(each.name));
  await settle(desk, lap);
  await areEqual(desk, lap);
  const kept = await Promise.all(
    [desk, lap].map(async ({ at }) => {
      const copies = (await copiesIn(at('Tide'))).filter((name) => name.startsWith('cover--'));
      return Promise.all(copies.map((name) => readFile(at(`Tide/.versions/${name}`), 'utf8')));
    }),
  );
  assert.deepEqual([...kept.flat(), (await desk.shelf())['Tide/cover.jpg']].sort(), ['desk', 'lap']);
});

test('a text that both computers take in is one chapter, also when one of them gives it a title', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const takeIn = async ({ library }: Computer, title: string) => {
    const { adopted } = await library.adoptOrphans('b000000001');
    for (const { id } of adopted) await library.structureOp('b000000001', { type: 'update', id, title });
  };
  await desk.put({ 'Tide/chapters/sky.md': 'The sky.\n', 'Tide/chapters/sand.md': 'The sand.\n' });
  await settle(desk, lap);
  for (const one of [desk, lap]) await one.put({ 'Tide/chapters/wind.md': 'The wind.\n' });
  await takeIn(desk, 'High above');
  await lap.library.adoptOrphans('b000000001');
  await lap.put({ 'Tide/chapters/sky.md': 'The wide sky.\n' });
  await settle(desk, lap);
  await areEqual(desk, lap);
  const { manifest, texts } = await lap.library.loadAllChapters('b000000001');
  const chapters = allChapters(manifest).slice(2);
  assert.deepEqual(
    chapters.map(({ chapter: { id, title } }) => [title, texts[id]]),
    [
      ['High above', 'The sand.\n'],
      ['High above', 'The wide sky.\n'],
      ['High above', 'The wind.\n'],
    ],
  );
  const listed = JSON.parse((await lap.shelf())['Tide/book.json']!).body.map(({ file }: { file: string }) => file);
  assert.deepEqual((await readdir(lap.at('Tide/chapters'))).sort(), listed.map((file: string) => file.slice(9)).sort());
});

test('two titles for one chapter leave one chapter, with the later one', async (t) => {
  const { desk, lap } = await twoComputers(t);
  for (const { name, library } of [lap, desk])
    await library.structureOp('b000000001', { type: 'update', id: 'one', title: `Of the ${name}` });
  await lap.put({ 'Tide/chapters/two.md': 'The wide shore.\n' });
  await settle(lap, desk);
  await areEqual(desk, lap);
  const { manifest, texts } = await lap.library.loadAllChapters('b000000001');
  assert.deepEqual(
    allChapters(manifest).map(({ chapter: { id, title } }) => [title, texts[id]]),
    [
      ['Of the desk', 'The sea.\n'],
      ['Part of two', 'The wide shore.\n'],
    ],
  );
  assert.equal((await readdir(desk.at('Tide/chapters'))).length, 2);
});

test('a title that is given while sync is off stays', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.cloud.turnOff();
  await desk.library.structureOp('b000000001', { type: 'update', id: 'one', title: 'Rain' });
  await desk.cloud.signIn();
  await desk.cloud.join({ password: PASSWORD, remember: true });
  await settle(desk, lap);
  await areEqual(desk, lap);
  const { manifest } = await lap.library.loadAllChapters('b000000001');
  assert.equal(allChapters(manifest)[0]!.chapter.title, 'Rain');
});

test('who is asked after sync was off and on is not told that both computers changed the text', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.cloud.turnOff();
  await lap.put({ 'Tide/chapters/one.md': 'The wide sea.\n' });
  await lap.cloud.sync();
  await desk.cloud.signIn();
  await desk.cloud.join({ password: PASSWORD, remember: true });
  const [conflict] = await desk.cloud.conflicts();
  assert.deepEqual([conflict!.local.text, conflict!.hasCommon], ['The sea.\n', false]);
});

test('a removed chapter that comes back on both computers, with a new title on one, is one chapter', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t);
  const before = await lap.shelf();
  await lap.library.structureOp('b000000001', { type: 'remove', id: 'one' });
  await lap.cloud.sync();
  await desk.put({ 'Tide/chapters/one.md': 'The sea of the desk.\n' });
  hooks.onRequest = async (_address, { method }) => {
    if (method !== 'PATCH') return;
    hooks.onRequest = undefined;
    await lap.put(before);
    await lap.library.structureOp('b000000001', { type: 'update', id: 'one', title: 'Rain' });
    await lap.cloud.sync();
  };
  await settle(desk, lap);
  const { manifest } = await desk.library.loadAllChapters('b000000001');
  assert.deepEqual(
    allChapters(manifest)
      .map(({ chapter }) => chapter.title)
      .sort(),
    ['Part of two', 'Rain'],
  );
  assert.equal((await readdir(desk.at('Tide/chapters'))).length, 2);
});

test('a restored book is known as one, though another computer came first when it last synced', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t);
  const retitle = ({ library }: Computer, title: string) =>
    library.structureOp('b000000001', { type: 'update', id: 'two', title });
  await retitle(desk, 'Shore');
  const old = { ...(await desk.shelf()), 'Tide/chapters/one.md': 'A sea.\n' };
  await retitle(desk, 'Sand');
  await settle(desk, lap);
  await retitle(lap, 'Beach');
  await lap.cloud.sync();
  await desk.put({ 'Tide/chapters/one.md': 'The wide sea.\n' });
  hooks.onRequest = async (_address, { method }) => {
    if (method !== 'POST') return;
    hooks.onRequest = undefined;
    await lap.put({ 'Tide/images/map.png': 'A wide map' });
    await lap.cloud.sync();
  };
  await settle(desk, lap);
  await rm(desk.at('Tide/chapters'), { recursive: true });
  await desk.put(old);
  await settle(desk, lap);
  assert.equal((await lap.shelf())['Tide/chapters/one.md'], 'The wide sea.\n');
});

for (const [what, backedUp, comesFirst] of [
  ['the backup was in step with the cloud, and another computer wrote first', 'Sand', true],
  ['the backup holds what had not been sent', 'Quay', false],
  ['the backup holds what had not been sent, and another computer wrote first', 'Quay', true],
  ['so does the backup, and more was written, and another computer wrote first', 'Beach', true],
] as const)
  test(`a restored book takes no chapter away that came since: ${what}`, async (t) => {
    const { desk, lap, hooks } = await twoComputers(t);
    const change = ({ library }: Computer, op: StructureOp) => library.structureOp('b000000001', op);
    let old: Files = {};
    const retitle = async (title: string) => {
      await change(desk, { type: 'update', id: 'two', title });
      if (title === backedUp) old = await desk.shelf();
    };
    await retitle('Sand');
    await retitle('Shore');
    await settle(desk, lap);
    await change(lap, {
      type: 'add',
      kind: 'chapter',
      anchorId: 'two',
      where: 'after',
      title: 'Sky',
      md: 'The sky.\n',
    });
    await lap.cloud.sync();
    await retitle('Beach');
    await retitle('Quay');
    hooks.onRequest = async (_address, { method }) => {
      if (method !== 'POST' || !comesFirst) return;
      hooks.onRequest = undefined;
      await lap.put({ 'Tide/images/map.png': 'A wide map' });
      await lap.cloud.sync();
    };
    await desk.cloud.sync();
    hooks.onRequest = undefined;
    await rm(desk.at('Tide/chapters'), { recursive: true });
    await desk.put(old);
    await settle(desk, lap);
    assert.ok(Object.values(await lap.shelf()).includes('The sky.\n'));
    await areEqual(desk, lap);
  });

test('a removed chapter stays away, though this computer has lost what both last agreed on', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await settle(desk, lap);
  await rm(join(desk.data, 'bookshelves/one/cloud-base'), { recursive: true });
  await desk.library.structureOp('b000000001', { type: 'remove', id: 'one' });
  await lap.put({ 'Tide/book.json': { ...record('one', 'two'), author: 'Ann' } });
  await settle(lap, desk);
  await areEqual(desk, lap);
  const { body } = JSON.parse((await desk.shelf())['Tide/book.json']!);
  assert.deepEqual(
    body.map(({ id }: { id: string }) => id),
    ['two'],
  );
});

test('a chapter that is removed while another computer, which just got it, fails to answer stays removed', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t);
  const isFailing = { record: false, upload: false };
  for (const way of ['record', 'upload'] as const) {
    const { created } = await lap.library.structureOp('b000000001', {
      type: 'add',
      kind: 'chapter',
      title: way,
      md: way,
    });
    const two = (await lap.library.readChapter('b000000001', 'two')).md;
    await lap.library.writeChapter('b000000001', 'two', `${two}\nWritten for the ${way}.\n`);
    await lap.cloud.sync();
    await desk.library.structureOp('b000000001', { type: 'update', id: 'two', title: `For the ${way}` });
    await desk.put({ 'Tide/images/map.png': `A map for the ${way}` });
    hooks.onRequest = async (address, { method }) => {
      if (method !== 'POST' || !address.includes('upload')) return;
      hooks.onRequest = undefined;
      await lap.library.structureOp('b000000001', { type: 'remove', id: created!.id });
      await lap.cloud.sync();
      if (way === 'upload') await google.fail({ how: 'forbidden', on: 'create' });
      isFailing[way] = true;
    };
    await desk.cloud.sync();
    await settle(desk, lap);
    await areEqual(desk, lap);
    const files = Object.keys(await desk.shelf()).filter((path) => path.includes('chapters/'));
    assert.deepEqual([isFailing[way], files.length], [true, 2], way);
    const { manifest, texts } = await desk.library.loadAllChapters('b000000001');
    const { title, id } = allChapters(manifest)[1]!.chapter;
    assert.equal(title, `For the ${way}`);
    assert.ok(texts[id]!.includes(`Written for the ${way}.`));
  }
});

test('a damaged book is named, and all others sync', async (t) => {
  const { desk, lap } = await twoComputers(t);
  for (const [folder, text] of Object.entries({ Ebb: '{ "id": "b000000009", "ti', Flow: '' })) {
    await desk.put({ [`${folder}/book.json`]: text, 'Tide/chapters/one.md': `Before the ${folder}.\n` });
    await settle(desk, lap);
    const { state, error } = desk.cloud.status();
    assert.equal(state, 'ok');
    assert.ok(error.startsWith(`The book in the folder "${folder}" cannot be read (`), error);
    assert.equal((await lap.shelf())['Tide/chapters/one.md'], `Before the ${folder}.\n`);
    await rm(desk.at(folder), { recursive: true });
  }
});

test('what cannot be read, and a book that gets another name, has lost nothing', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t);
  const before = await lap.shelf();
  await truncate(desk.at('Tide/images/map.png'), 3 * 2 ** 30); // nobody can read so large a file whole
  await settle(desk, lap);
  assert.match(desk.cloud.status().error, /^“images\/map\.png” of “Tide” cannot be read right now/);
  assert.deepEqual(await lap.shelf(), before);
  await desk.put({ 'Tide/images/map.png': 'A map' });

  const { run } = fileThreads;
  const refused = t.mock.method(fileThreads, 'run', (...args: Parameters<typeof run>) =>
    args[0] === 'list' && args[2].path.startsWith(desk.root)
      ? Promise.reject(new Error('EACCES'))
      : run.apply(fileThreads, args),
  );
  await settle(desk, lap);
  refused.mock.restore();
  assert.deepEqual(await lap.shelf(), before);

  await desk.put({ 'Tide/chapters/one.md': 'The wide sea.\n', 'Tide/chapters/two.md': 'The wide shore.\n' });
  hooks.onRequest = async (address) => {
    if (!address.includes('upload')) return;
    hooks.onRequest = undefined;
    await rename(desk.at('Tide'), desk.at('Flood'));
  };
  await desk.cloud.sync();
  await settle(lap, desk);
  assert.deepEqual(Object.keys(await lap.shelf()), Object.keys(before));
  assert.equal((await lap.shelf())['Tide/chapters/one.md'], 'The wide sea.\n');
});

test('where letter case does not count, a picture gets its new name, and of two neither is lost', {
  skip: process.platform === 'win32', // which has no place for the two
}, async (t) => {
  const { desk, lap } = await twoComputers(t);
  await link(lap.at('Tide/book.json'), lap.at('Tide/BOOK.JSON')); // as such a disk looks
  await rename(desk.at('Tide/images/map.png'), desk.at('Tide/images/Map.PNG'));
  await settle(desk, lap);
  assert.deepEqual(await readdir(lap.at('Tide/images')), ['Map.PNG']);
  await desk.put({ 'Tide/images/map.png': 'Another map' });
  await settle(desk, lap);
  await settle(desk, lap);
  assert.deepEqual(await readdir(lap.at('Tide/images')), ['Map.PNG']);
  assert.deepEqual((await readdir(desk.at('Tide/images'))).sort(), ['Map.PNG', 'map.png']);
});

test('a write that another computer does not see costs neither of them anything', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t);
  await desk.put({ 'Tide/chapters/one.md': 'The sea of the desk.\n', 'Tide/images/desk.png': 'Desk' });
  await lap.put({ 'Tide/chapters/two.md': 'The shore of the lap.\n', 'Tide/images/lap.png': 'Lap' });
  let updates = 0;
  hooks.onRequest = async (_address, { method }) => {
    // The other one writes between the question for the record's version and the write.
    if (method === 'PATCH' && ++updates === 1) await lap.cloud.sync();
  };
  await desk.cloud.sync();
  hooks.onRequest = undefined;
  await settle(lap, desk);
  await areEqual(desk, lap);
  const shelf = await desk.shelf();
  assert.deepEqual(
    ['chapters/one.md', 'chapters/two.md', 'images/desk.png', 'images/lap.png'].map((path) => shelf[`Tide/${path}`]),
    ['The sea of the desk.\n', 'The shore of the lap.\n', 'Desk', 'Lap'],
  );
  assert.equal(desk.cloud.status().conflicts + lap.cloud.status().conflicts, 0);
});

test('a text that waits for the writer’s choice still does when another computer has not seen its new title', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t);
  for (const each of [desk, lap]) {
    await each.put({ 'Tide/chapters/one.md': `The sea of the ${each.name}.\n` });
    await each.cloud.sync();
  }
  await lap.library.structureOp('b000000001', { type: 'update', id: 'one', title: 'Rain' });
  await desk.put({ 'Tide/chapters/two.md': 'The wide shore.\n' });
  hooks.onRequest = async (_address, { method }) => {
    if (method !== 'PATCH') return;
    hooks.onRequest = undefined;
    await lap.cloud.sync();
  };
  await desk.cloud.sync();
  await settle(lap, desk);
  const texts = (await lap.cloud.conflicts()).map(({ local, remote }) => [local.text, remote.text]);
  assert.deepEqual(texts, [['The sea of the lap.\n', 'The sea of the desk.\n']]);
  for (const { library } of [desk, lap]) {
    const { manifest } = await library.loadAllChapters('b000000001');
    assert.deepEqual(
      allChapters(manifest).map(({ chapter }) => chapter.title),
      ['Rain', 'Part of two'],
    );
  }
});

test('a chapter that stays, though it was removed elsewhere, keeps its text when another computer writes first', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t);
  await lap.library.structureOp('b000000001', { type: 'remove', id: 'two' });
  await lap.cloud.sync();
  await desk.library.structureOp('b000000001', { type: 'update', id: 'two', unnumbered: true });
  hooks.onRequest = async (_address, { method }) => {
    if (method !== 'POST') return;
    hooks.onRequest = undefined;
    await lap.put({ 'Tide/chapters/one.md': 'The wide sea.\n' });
    await lap.cloud.sync();
  };
  await desk.cloud.sync();
  assert.equal(hooks.onRequest, undefined);
  await settle(desk, lap);
  await areEqual(desk, lap);
  const { texts } = await lap.library.loadAllChapters('b000000001');
  assert.deepEqual(texts, { one: 'The wide sea.\n', two: 'The shore.\n' });
});

for (const [what, { isRestored = false, goesOn = false }] of Object.entries({
  'killed while it syncs a text that two computers changed, the program still asks': {},
  'killed while it syncs such a text, it still asks when the other one has gone on': { goesOn: true },
  'restored to before it synced such a text, it still asks': { isRestored: true },
}))
  test(what, async (t) => {
    const { desk, lap, hooks } = await twoComputers(t);
    await desk.put({ 'Tide/chapters/one.md': 'The sea of the desk.\n', 'Tide/images/desk.png': 'Desk' });
    await lap.put({ 'Tide/chapters/one.md': 'The sea of the lap.\n', 'Tide/images/lap.png': 'Lap' });
    hooks.onRequest = async (_address, { method }) => {
      if (method !== 'PATCH') return;
      hooks.onRequest = undefined;
      await lap.cloud.sync();
    };
    await desk.cloud.sync();

    // The pass reaches the cloud, and the program ends before it has noted that.
    const before = `${lap.data} before`;
    await cp(lap.data, before, { recursive: true });
    await lap.cloud.sync();
    assert.equal(lap.cloud.status().conflicts, 1);
    await lap.cloud.dispose();
    const sent = 'bookshelves/one/cloud-sent.json'; // noted before the cloud hears of it
    if (!isRestored) await cp(join(lap.data, sent), join(before, sent));
    await rm(lap.data, { recursive: true, maxRetries: 10 }); // a note may still be on its way
    await rename(before, lap.data);
    if (goesOn) {
      await desk.put({ 'Tide/chapters/two.md': 'The shore of the desk.\n' });
      await desk.cloud.sync();
    }
    await lap.restart();
    await settle(lap, desk);
    const texts = (await lap.cloud.conflicts()).map(({ local, remote }) => [local.text, remote.text]);
    assert.deepEqual(texts, [['The sea of the lap.\n', 'The sea of the desk.\n']]);
  });

test('two computers that bring the same book at the same moment share one record', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t, {});
  await desk.put({ ...TIDE, 'Tide/chapters/one.md': 'The sea of the desk.\n' });
  await lap.put({ ...TIDE, 'Tide/images/lap.png': 'Lap' });
  let hasMet = false;
  hooks.onRequest = async (address, { method }) => {
    if (hasMet || method !== 'POST' || !address.includes('upload')) return;
    hasMet = true;
    await lap.cloud.sync();
  };
  await desk.cloud.sync();
  await settle(desk, lap);
  await settle(desk, lap);
  const records = (await google.files()).filter(({ name }) => name.startsWith('b_'));
  assert.equal(records.length, 1);
  const { 'Tide/chapters/one.md': one, ...rest } = await desk.shelf();
  const { 'Tide/chapters/one.md': other, ...others } = await lap.shelf();
  assert.deepEqual(rest, others);
  assert.equal(desk.cloud.status().conflicts + lap.cloud.status().conflicts, one === other ? 0 : 1);
});

test('a deleted book goes to the recycle bin everywhere, unless another computer has written in it', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await lap.cloud.sync();
  await desk.library.deleteBook('b000000001');
  await desk.cloud.noteDeleted('b000000001');
  await settle(desk, lap);
  assert.deepEqual([await desk.shelf(), await lap.shelf()], [{}, {}]);

  await desk.put(TIDE);
  await settle(desk, lap);
  await areEqual(desk, lap);
  await lap.put({ 'Tide/chapters/one.md': 'Written since.\n' });
  await desk.library.deleteBook('b000000001');
  await desk.cloud.noteDeleted('b000000001');
  await settle(desk, lap);
  assert.equal((await desk.shelf())['Tide/chapters/one.md'], 'Written since.\n');
  await areEqual(desk, lap);

  await lap.cloud.beforeOpen('b000000001');
  await desk.library.deleteBook('b000000001');
  await desk.cloud.noteDeleted('b000000001');
  await settle(desk, lap);
  assert.ok('Tide/book.json' in (await lap.shelf()), 'the book stays while it is open');
  lap.cloud.bookClosed('b000000001');
  await settle(desk, lap);
  assert.deepEqual(await lap.shelf(), {});
});

for (const answer of ['comes', 'is lost'])
  test(`a book that is deleted as its first upload ends stays deleted, though the answer ${answer}`, async (t) => {
    const { desk, lap, hooks } = await twoComputers(t, {});
    await desk.put(TIDE);
    hooks.onRequest = async (_address, { body }) => {
      if (!body || !Buffer.from(body).includes('"name":"b_')) return;
      hooks.onRequest = undefined;
      await desk.library.deleteBook('b000000001');
      void desk.cloud.noteDeleted('b000000001');
      if (answer === 'is lost') await google.fail({ how: 'cut after', times: 9 });
    };
    await desk.cloud.sync();
    await google.mend();
    await settle(desk, lap);
    assert.deepEqual([hooks.onRequest, await desk.shelf(), await lap.shelf()], [undefined, {}, {}]);
  });

test('a book that is taken back from the archive comes back everywhere, though its folder’s name is taken there', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.library.archiveBook('b000000001');
  await settle(desk, lap);
  await lap.put({ 'Tide/book.json': { ...record('one'), id: 'b000000002' }, 'Tide/chapters/one.md': 'Another sea.\n' });
  await desk.library.restoreBook('b000000001');
  await desk.cloud.sync();
  const move = t.mock.method(lap.library, 'restoreBook', async () => {
    throw new Error('EBUSY');
  });
  await settle(lap, desk);
  assert.equal(move.mock.callCount(), 2, 'it is tried again, and not sent back to the archive');
  move.mock.restore();
  await settle(lap, desk);
  for (const one of [desk, lap]) {
    const { active, archived } = await one.library.listBooks();
    assert.deepEqual([active.map(({ title }) => title), archived], [['Tide', 'Tide'], []], one.name);
  }
});

test('nothing that leaves the computer can be read, nor what the log tells', async (t) => {
  const { desk } = await twoComputers(t, {
    'Sunken Cathedral/book.json': {
      id: 'b000000001',
      title: 'Sunken Cathedral',
      author: 'Marguerite',
      body: [chapter('one')],
    },
    'Sunken Cathedral/chapters/one.md': 'Bells under the water.\n',
    'Sunken Cathedral/chapters/broken.md': 'More bells.\n',
    'Torn/book.json': '{ "id": "b000000002", "title": "Sunken Cathedral II"',
  });
  const received = await readdir(google.folder, { recursive: true, withFileTypes: true });
  const files = received.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  assert.ok(files.length > 5);
  for (const file of [...files, join(desk.data, 'cloud-sync.log')]) {
    const text = await readFile(file, 'latin1');
    assert.doesNotMatch(text, /Sunken|Cathedral|Marguerite|Bells|chapters\/|images\//, file);
  }
});

test('a library that was made anew elsewhere gets nothing under the old key, until it is unlocked', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.cloud.deleteCloudCopy();
  await together(desk);
  const files = (await google.files()).length;
  await lap.put({ 'Tide/chapters/one.md': 'Written meanwhile.\n' });
  assert.equal((await lap.cloud.sync()).state, 'missing');
  assert.equal((await google.files()).length, files);
  await lap.cloud.unlock({ password: PASSWORD, remember: true });
  await settle(desk, lap);
  const [conflict] = await lap.cloud.conflicts();
  assert.equal(conflict?.local.text, 'Written meanwhile.\n');
});

test('a bookshelf that got another place, where nothing is known of its sync, goes on with its library', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await rm(join(desk.data, 'bookshelves'), { recursive: true });
  await lap.put({ 'Tide/chapters/two.md': 'The wide shore.\n' });
  await lap.cloud.sync();
  await desk.restart();
  assert.equal((await desk.cloud.sync()).state, 'ok');
  await settle(lap, desk);
  const [conflict] = [...(await desk.cloud.conflicts()), ...(await lap.cloud.conflicts())];
  assert.ok(conflict, 'without anything in common, the writer decides');
});

test('no drive, no pass: a bookshelf that is away does not come down into an empty place', async (t) => {
  const { desk } = await twoComputers(t);
  await rename(desk.root, `${desk.root} away`);
  await desk.cloud.sync();
  await assert.rejects(readdir(desk.root));
  await rename(`${desk.root} away`, desk.root);
  assert.equal((await desk.cloud.sync()).state, 'ok');
});

test('a bookshelf that is moved while its books come is not begun anew in its old place', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t);
  for (let n = 1; n <= 9; n++)
    await lap.put({
      [`Late ${n}/book.json`]: { ...record('one'), id: `c00000000${n}` },
      [`Late ${n}/chapters/one.md`]: '',
    });
  await lap.cloud.sync();
  const hasOne = async () => (await readdir(desk.root).catch(() => [])).some((name) => name.startsWith('Tide ('));
  hooks.onRequest = async () => (await hasOne()) && rename(desk.root, `${desk.root} away`).catch(() => {});
  const { state, error } = await desk.cloud.sync();
  assert.deepEqual([state, /bookshelf .* cannot be reached/.test(error)], ['error', true]);
  await assert.rejects(readdir(desk.root));
  hooks.onRequest = undefined;
  await rename(`${desk.root} away`, desk.root);
  await settle(desk, lap);
  assert.equal(Object.keys(await desk.shelf()).length, Object.keys(await lap.shelf()).length);
});

test('a new key or password counts though Drive’s answer is lost, and the writer hears when that is not certain', async (t) => {
  const { desk, lap, hooks } = await twoComputers(t, {});
  const loseAnswers = (times: number) => {
    hooks.onRequest = async (_address, { method }) => {
      if (method !== 'PATCH') return;
      hooks.onRequest = undefined;
      await google.fail({ how: 'cut after', times });
    };
  };
  loseAnswers(2);
  const { recoveryKey, isCertain } = await desk.cloud.newRecoveryKey({ password: PASSWORD });
  assert.equal(isCertain, true);
  loseAnswers(Infinity);
  const changed = await desk.cloud.changePassword({ recoveryKey, next: 'another password' });
  await google.mend();
  assert.equal(changed.isCertain, false);
  assert.equal((await lap.cloud.unlock({ password: 'another password' })).state, 'ok');
  await google.fail({ how: 'cut before', on: 'update', times: 2 });
  await assert.rejects(desk.cloud.newRecoveryKey({ password: 'another password' }), { code: 'OFFLINE' });
});

test('a version that cannot be had is not shown as an empty text, and the choice waits while it may still come', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.put({ 'Tide/chapters/one.md': 'The sea of the desk.\n' });
  await lap.put({ 'Tide/chapters/one.md': 'The sea of the lap.\n' });
  await settle(desk, lap);
  const asking = lap.cloud.status().conflicts ? lap : desk;
  await google.fail({ how: 'forbidden', on: 'download', times: Infinity });
  const [conflict] = await asking.cloud.conflicts();
  await assert.rejects(asking.cloud.resolve(conflict!.id, 'local'), /Google Drive refused/);
  await google.mend();
  assert.match(conflict!.remote.missing!, /Google Drive refused/);
  assert.equal((await asking.cloud.conflicts()).length, 1);

  const drive = await driveOf(google, asking);
  for (const { id, name } of await drive.list()) if (name.startsWith('o_')) await drive.remove(id);
  assert.equal((await asking.cloud.resolve(conflict!.id, 'local')).conflicts, 0);
});
