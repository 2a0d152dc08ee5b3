import assert from 'node:assert/strict';
import crypto from 'node:crypto';
import { cp, mkdir, readdir, readFile, rename, rm, utimes, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { dirname, join } from 'node:path';
import { after, type TestContext, test } from 'node:test';
import type { CloudSyncDeps } from '../../../src/main/cloud/deps.ts';
import { fileThreads } from '../../../src/main/cloud/files/threads.ts';
import { http } from '../../../src/main/cloud/http.ts';
import { settingsPath } from '../../../src/main/settings/paths.ts';
import { allChapters } from '../../../src/shared/book/structure/index.ts';
import { startGoogle } from '../../cloud/google.ts';
import type { Files } from '../library/shelf.ts';
import { type Computer, computer, ONE, PASSWORD, settle, TIDE, together, using } from './computers.ts';

// Disks are restored from backups, computers are set up as copies of others, and books come back from the recycle bin.

const google = await startGoogle();
after(() => google[Symbol.asyncDispose]());

const TWO = 'Tide/chapters/two.md';
const BOOK = 'b000000001';
const listed = (...ids: string[]) => ({
  ...TIDE['Tide/book.json'],
  body: ids.map((id) => ({ type: 'chapter', id, title: `Part ${id}`, file: `chapters/${id}.md` })),
});
const TWO_CHAPTERS = { 'Tide/book.json': listed('one', 'two'), [ONE]: 'The sea.\n', [TWO]: 'The shore.\n' };

async function twoComputers(t: TestContext, files: Files = TWO_CHAPTERS) {
  const desk = await computer(t, 'desk', using(google), files);
  const lap = await computer(t, 'lap', using(google));
  await together(desk, lap);
  await settle(desk, lap);
  t.after(() => desk.cloud.deleteCloudCopy());
  return { desk, lap };
}

/**
 * Keeps folders of a computer as they are now. What is given back restores them, as backup programs do: most of them with the
 * times that files had.
 */
async function backUp(
  { root, data }: Computer,
  what: 'all' | 'books' | 'data',
  { hasTimes = true } = {},
): Promise<(on: Computer, then?: () => Promise<void>) => Promise<void>> {
  const folders = { all: [root, data], books: [root], data: [data] }[what];
  const copies = folders.map((folder) => `${folder} of ${Date.now()}`);
  const copy = (from: string, to: string) => cp(from, to, { recursive: true, preserveTimestamps: hasTimes });
  for (const [at, folder] of folders.entries()) await copy(folder, copies[at]!);
  return async (on, then) => {
    await on.cloud.dispose();
    for (const [at, folder] of folders.entries()) {
      await rm(folder, { recursive: true, maxRetries: 10 });
      await copy(copies[at]!, folder);
    }
    await then?.();
    await on.restart();
  };
}

const areEqual = async (one: Computer, other: Computer) => assert.deepEqual(await one.shelf(), await other.shelf());
const asked = async (...computers: Computer[]) =>
  (await Promise.all(computers.map(({ cloud }) => cloud.conflicts())))
    .flat()
    .map(({ local, remote }) => [local.text, remote.text]);

/** An evening of writing, after which the book's record is written once. */
async function writeOnce({ put, cloud }: Computer): Promise<void> {
  await put({
    'Tide/book.json': listed('one', 'two', 'three'),
    [ONE]: 'The wide sea.\n',
    'Tide/chapters/three.md': 'The sky.\n',
  });
  await cloud.sync();
}

test('a disk restored from a backup gets what was written since', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const restore = await backUp(desk, 'all');
  await writeOnce(desk);
  const written = await desk.shelf();
  await restore(desk);
  await settle(desk, lap);
  for (const each of [desk, lap]) assert.deepEqual(await each.shelf(), written);
  assert.deepEqual(await asked(desk, lap), []);
});

for (const hasTimes of [true, false])
  test(`of the texts in a bookshelf restored with ${hasTimes ? 'old' : 'new'} times the writer chooses, and nothing new is deleted`, async (t) => {
    const { desk, lap } = await twoComputers(t);
    const restore = await backUp(desk, 'books', { hasTimes });
    await writeOnce(desk);
    await restore(desk);
    await settle(desk, lap);
    const { [ONE]: one, ...others } = await lap.shelf();
    assert.deepEqual([one, others['Tide/chapters/three.md']], ['The wide sea.\n', 'The sky.\n']);
    assert.deepEqual(await asked(desk, lap), [['The sea.\n', 'The wide sea.\n']]);
    assert.equal((await desk.cloud.conflicts())[0]!.remote.device, 'the cloud');
    const { [ONE]: _, ...here } = await desk.shelf();
    assert.deepEqual(here, others);
  });

test('a bookshelf restored with new times, as it never synced, takes no newer text away', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const write = async (text: string, title: string) => {
    await desk.put({ [ONE]: text });
    await desk.library.structureOp(BOOK, {
      type: 'add',
      kind: 'chapter',
      anchorId: 'two',
      where: 'after',
      title,
      md: text,
    });
  };
  await write('A sea.\n', 'Three');
  const restore = await backUp(desk, 'books', { hasTimes: false });
  await write('The wide sea.\n', 'Four');
  await settle(desk, lap);
  const before = await chaptersOf(lap);
  await restore(desk);
  await settle(desk, lap);
  assert.deepEqual(await chaptersOf(lap), before);
  assert.deepEqual(await asked(desk, lap), [['A sea.\n', 'The wide sea.\n']]);
});

test('a bookshelf restored with new times, as it was before sync was off and on, takes no newer text away', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const restore = await backUp(desk, 'books', { hasTimes: false });
  await desk.put({ [ONE]: 'The wide sea.\n' });
  await settle(desk, lap);
  await desk.cloud.turnOff();
  await desk.cloud.signIn();
  await desk.cloud.join({ password: PASSWORD, remember: true });
  await restore(desk);
  await settle(desk, lap);
  assert.equal((await lap.shelf())[ONE], 'The wide sea.\n');
  assert.deepEqual(await asked(desk, lap), [['The sea.\n', 'The wide sea.\n']]);
});

for (const [size, files] of Object.entries({ 'two chapters': TWO_CHAPTERS, 'one chapter': TIDE }))
  test(`a book of ${size} restored with new times, as it was between two syncs, writes over no newer text`, async (t) => {
    const { desk, lap } = await twoComputers(t, files);
    await desk.put({ [ONE]: 'A sea.\n' });
    const restore = await backUp(desk, 'books', { hasTimes: false });
    await desk.put({ [ONE]: 'A wide sea.\n' });
    await settle(desk, lap);
    await restore(desk);
    await settle(desk, lap);
    assert.equal((await lap.shelf())[ONE], 'A wide sea.\n');
    assert.deepEqual(await asked(desk, lap), [['A sea.\n', 'A wide sea.\n']]);
  });

test('texts that got new times, and are as they were, make no question of what is written next', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const restore = await backUp(desk, 'books', { hasTimes: false });
  await restore(desk);
  await desk.put({ [ONE]: 'A sea.\n' });
  await settle(desk, lap);
  assert.deepEqual([await asked(desk, lap), (await lap.shelf())[ONE]], [[], 'A sea.\n']);

  // They have come from another computer, and what was written here did not get through.
  await lap.put({ [ONE]: 'The sea.\n', 'Tide/book.json': { ...listed('one', 'two'), author: 'Ann' } });
  await lap.cloud.sync();
  await desk.put({ [TWO]: 'A shore.\n' });
  await google.fail({ how: 'forbidden', on: 'update' });
  await desk.cloud.sync();
  assert.equal((await desk.shelf())[ONE], 'The sea.\n');
  await google.mend();
  await settle(desk, lap);
  assert.deepEqual([await asked(desk, lap), (await lap.shelf())[TWO]], [[], 'A shore.\n']);
});

test('a bookshelf restored with new times, as it was before a book was deleted and came back, takes no text away', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const text = { kind: 'chapter', anchorId: 'two', where: 'after', title: 'Three', md: 'The sky.\n' } as const;
  await desk.library.structureOp(BOOK, { type: 'add', ...text });
  await lap.library.structureOp(BOOK, { type: 'update', id: 'one', title: 'Sea' });
  await lap.cloud.sync();
  const restore = await backUp(lap, 'books', { hasTimes: false });
  await desk.put({ [ONE]: 'The wide sea.\n', [TWO]: 'The wide shore.\n' });
  await desk.cloud.sync();
  await lap.library.deleteBook(BOOK);
  await lap.cloud.noteDeleted(BOOK);
  await settle(lap);
  await restore(lap);
  await settle(lap, desk);
  for (const each of [desk, lap]) assert.match(JSON.stringify(await each.shelf()), /The sky/);
});

test('a restored book is no edit either when the writer goes on in it before it can sync', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const restore = await backUp(desk, 'books');
  await writeOnce(desk);
  await google.fail({ how: 'cut before', times: Infinity });
  await restore(desk);
  await desk.library.structureOp(BOOK, { type: 'update', id: 'two', title: 'Shore' });
  await desk.library.writeChapter(BOOK, 'one', 'The sea, and more.\n');
  await google.mend();
  await settle(desk, lap);
  assert.deepEqual(await asked(desk, lap), [['The sea, and more.\n', 'The wide sea.\n']]);
  const titles = (await chaptersOf(lap)).map(([, title]) => title);
  assert.deepEqual(titles, ['Part one', 'Shore', 'Part three']);
});

test('a restored book that is deleted takes nothing with it that it lacks', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const restore = await backUp(desk, 'books');
  await writeOnce(desk);
  const written = await desk.shelf();
  await restore(desk);
  await desk.library.deleteBook(BOOK);
  await desk.cloud.noteDeleted(BOOK);
  await settle(desk, lap);
  for (const each of [desk, lap]) assert.deepEqual(await each.shelf(), written);
});

test('a chapter that is removed after a sync that was cut off stays removed', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const restore = await backUp(desk, 'data');
  await writeOnce(desk);
  const sent = join(desk.data, 'bookshelves/one/cloud-sent.json');
  const noted = await readFile(sent);
  await restore(desk, () => writeFile(sent, noted)); // as a kill leaves them
  await desk.library.structureOp(BOOK, { type: 'remove', id: 'three' });
  await settle(desk, lap);
  await areEqual(desk, lap);
  assert.equal((await chaptersOf(lap)).length, 2);
});

/** A computer that is set up as a copy of another one, as if its data were in the same place. */
async function copyOf(t: TestContext, desk: Computer, more: Partial<CloudSyncDeps> = {}): Promise<Computer> {
  const copy = await computer(t, 'copy', { ...using(google), ...more });
  Object.assign(copy.settings, structuredClone(desk.settings), { libraryPath: copy.root });
  for (const folder of ['root', 'data'] as const)
    await cp(desk[folder], copy[folder], { recursive: true, preserveTimestamps: true });
  const state = join(copy.data, 'bookshelves/one/cloud-sync.json');
  await writeFile(state, (await readFile(state, 'utf8')).replaceAll(dirname(desk.root), dirname(copy.root)));
  return copy;
}

test('a computer that is set up as a copy of another one is another computer', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const copy = await copyOf(t, desk);
  await desk.put({ [ONE]: 'The sea on Monday.\n', [TWO]: 'The shore on Monday.\n' });
  await desk.cloud.sync();
  await copy.put({ [ONE]: 'The sea on Tuesday.\n' });
  await copy.restart();
  await settle(copy, desk);
  await settle(lap, desk);
  assert.deepEqual(await asked(copy), [['The sea on Tuesday.\n', 'The sea on Monday.\n']]);
  for (const each of [desk, lap, copy]) assert.equal((await each.shelf())[TWO], 'The shore on Monday.\n', each.name);
  await areEqual(desk, lap);
});

for (const [what, file, answer, isDeleted = false] of [
  ['another chapter', TWO, 'The sea.\n'],
  ['the same chapter', ONE, 'From the copy.\n'],
  ['a chapter of a book that was deleted elsewhere', ONE, 'From the copy.\n', true],
] as const)
  test(`a copy that writes over what the first computer sends at the same moment takes no words from it: ${what}`, async (t) => {
    const { desk, lap } = await twoComputers(t);
    // The copy's number is the higher one, though it was given first.
    t.mock.method(crypto, 'randomInt', (least: number, most: number) => (least + most) / ++count);
    let count = 1;
    syncBuiltinESMExports();
    t.after(() => {
      t.mock.restoreAll();
      syncBuiltinESMExports();
    });
    let hasMet = false;
    const copy = await copyOf(t, desk, {
      async http(address, request) {
        if (!hasMet && request.method === 'PATCH') {
          hasMet = true;
          await desk.cloud.sync();
        }
        return http(address, request);
      },
    });
    await desk.put({ [ONE]: 'The sea of the desk.\n' });
    await copy.put({ [file]: 'From the copy.\n' });
    if (isDeleted) {
      await lap.library.deleteBook(BOOK);
      await lap.cloud.noteDeleted(BOOK);
      await lap.cloud.sync();
    }
    await copy.restart();
    await copy.cloud.sync();
    await settle(desk, copy);
    assert.deepEqual(await asked(desk, copy), [['The sea of the desk.\n', answer]]);
    if (file === TWO) assert.equal((await desk.shelf())[TWO], 'From the copy.\n');
  });

test('a copy follows a new title of a chapter whose text waits for the writer’s choice', async (t) => {
  const { desk, lap } = await twoComputers(t);
  for (const each of [lap, desk]) await each.put({ [ONE]: `The sea of the ${each.name}.\n` });
  await settle(lap, desk);
  const copy = await copyOf(t, desk);
  await desk.library.structureOp(BOOK, { type: 'update', id: 'one', title: 'Sea' });
  await desk.cloud.sync();
  await copy.restart();
  await settle(copy);
  assert.deepEqual(await asked(copy), [['The sea of the desk.\n', 'The sea of the lap.\n']]);
  assert.deepEqual(await chaptersOf(copy), await chaptersOf(desk));
  assert.deepEqual((await copy.library.adoptOrphans(BOOK)).adopted, []);
});

test('what was changed before a backup, and taken back since, is no change when the disk is restored', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.library.structureOp(BOOK, { type: 'remove', id: 'two' });
  await desk.put({ [ONE]: 'A sea.\n' });
  const restore = await backUp(desk, 'all');
  await settle(desk, lap);
  await desk.put({ ...TWO_CHAPTERS, 'Tide/book.json': { ...listed('one', 'two'), modified: new Date() } });
  await settle(desk, lap);
  const before = await chaptersOf(lap);
  await restore(desk);
  await settle(desk, lap);
  assert.deepEqual(await chaptersOf(lap), before);
  assert.deepEqual(await asked(desk, lap), [['A sea.\n', 'The sea.\n']]);
});

test('a chapter that is removed once the disk is restored stays removed', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const restore = await backUp(desk, 'all');
  await writeOnce(desk);
  await restore(desk);
  await desk.library.structureOp(BOOK, { type: 'remove', id: 'two' });
  await settle(desk, lap);
  const chapters = [
    ['one', 'Part one', 'The wide sea.\n'],
    ['three', 'Part three', 'The sky.\n'],
  ];
  for (const each of [desk, lap]) assert.deepEqual(await chaptersOf(each), chapters);
});

test('fonts that restored settings lack were not removed', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const file = settingsPath(desk.root);
  const save = async (fonts: string[], time: number) => {
    desk.settings.customFonts = fonts.map((name) => ({
      id: `custom:${name}`,
      label: name,
      files: { R: { file: `${name}/regular.ttf`, postscript: '' } },
    }));
    for (const path of [file, ...fonts.map((name) => join(desk.base, `fonts/${name}/regular.ttf`))]) {
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, 'A file');
    }
    await utimes(file, time, time);
  };
  await save(['bask-1', 'caslon-2'], 2000);
  await settle(desk, lap);
  await save(['bask-1'], 1000);
  await desk.restart();
  await settle(desk, lap);
  const fonts = [desk, lap].map(({ settings }) => settings.customFonts.map(({ label }) => label).sort());
  assert.deepEqual(fonts, Array(2).fill(['bask-1', 'caslon-2']));
});

test('a book taken back from the recycle bin is no deleted one', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.library.deleteBook(BOOK);
  desk.settings.offlineMode = 'nocloud';
  await desk.cloud.noteDeleted(BOOK);
  const bin = join(dirname(desk.root), 'bin');
  const [deleted] = await readdir(bin);
  await rename(join(bin, deleted!), desk.at('Tide'));
  desk.settings.offlineMode = 'normal';
  await settle(desk, lap);
  const before = await lap.shelf();
  await mkdir(`${desk.root} away`);
  await rename(desk.at('Tide'), join(`${desk.root} away`, 'Tide'));
  await settle(desk, lap);
  for (const each of [desk, lap]) assert.deepEqual(await each.shelf(), before);
});

test('a book that is deleted while another version of a text waits there comes back with that', async (t) => {
  const { desk, lap } = await twoComputers(t);
  for (const each of [desk, lap]) await each.put({ [ONE]: `The sea of the ${each.name}.\n` });
  await settle(desk, lap);
  assert.equal(lap.cloud.status().conflicts, 1);
  lap.settings.offlineMode = 'nocloud';
  await lap.library.deleteBook(BOOK);
  await lap.cloud.noteDeleted(BOOK);
  assert.deepEqual(await asked(lap), []);
  lap.settings.offlineMode = 'normal';
  await settle(lap, desk);
  await areEqual(desk, lap);
  assert.equal((await desk.shelf())[ONE], 'The sea of the desk.\n');
});

test('a book that is deleted while a sync looks at the bookshelf stays deleted', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const remove = async (id: string) => {
    await desk.library.deleteBook(id);
    await desk.cloud.noteDeleted(id);
  };
  const { id } = await desk.library.createBook({ title: 'Ebb' });
  await settle(desk, lap);
  const listBooks = desk.library.listBooks.bind(desk.library);
  t.mock.method(desk.library, 'listBooks', listBooks).mock.mockImplementationOnce(async () => {
    const found = await listBooks();
    await remove(BOOK);
    return found;
  });
  await remove(id);
  await settle(desk, lap);
  for (const each of [desk, lap]) assert.deepEqual(await each.shelf(), {}, each.name);
});

test('a text that came while another program changed its book is no restored one', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.put({ [ONE]: 'The wide sea.\n' });
  await desk.cloud.sync();
  const run = fileThreads.run.bind(fileThreads);
  t.mock.method(fileThreads, 'run', run).mock.mockImplementationOnce(async (...job) => {
    const listing = await run(...job);
    await lap.cloud.sync();
    return listing;
  });
  await lap.cloud.noteDiskChange(BOOK);
  await lap.put({ [ONE]: 'The wide, wide sea.\n' });
  await settle(lap, desk);
  assert.deepEqual(await asked(desk, lap), []);
  await areEqual(desk, lap);
});

test('a writer who takes back what they wrote, and gives the book a new title, has restored nothing', async (t) => {
  const { desk, lap } = await twoComputers(t);
  await desk.put({ [ONE]: 'The wide sea.\n', [TWO]: 'The wide shore.\n' });
  await settle(desk, lap);
  await desk.put({ ...TWO_CHAPTERS, 'Tide/book.json': { ...listed('one', 'two'), title: 'Ebb' } });
  await settle(desk, lap);
  assert.deepEqual(await asked(desk, lap), []);
  assert.equal((await lap.shelf())[ONE], 'The sea.\n');
});

test('a text that is written after a wrong clock was put right is an edit', async (t) => {
  const { desk, lap } = await twoComputers(t);
  const nextYear = Date.now() / 1000 + 365 * 86_400;
  await desk.put({ [ONE]: 'The wide sea.\n' });
  await utimes(desk.at(ONE), nextYear, nextYear);
  await settle(desk, lap);
  await desk.put({ [ONE]: 'The wide, wide sea.\n' });
  await settle(desk, lap);
  assert.deepEqual(await asked(desk, lap), []);
  await areEqual(desk, lap);
});

const chaptersOf = async ({ library }: Computer) => {
  const { manifest, texts } = await library.loadAllChapters(BOOK);
  return allChapters(manifest).map(({ chapter: { id, title } }) => [id, title, texts[id]]);
};
for (const isFirst of [true, false])
  test(`a chapter removed on one computer and changed on the other is whole or gone, whichever syncs ${isFirst ? 'first' : 'last'}`, async (t) => {
    const { desk, lap } = await twoComputers(t);
    const [one, two] = listed('one', 'two').body;
    const changes: Record<string, () => Promise<unknown>> = {
      written: () => lap.put({ [ONE]: 'The wide sea.\n' }),
      unnumbered: () => lap.library.structureOp(BOOK, { type: 'update', id: 'one', unnumbered: true }),
      moved: () =>
        lap.put({
          'Tide/book.json': {
            ...listed(),
            body: [{ type: 'part', id: 'part', title: 'Part', chapters: [one] }, two],
          },
        }),
    };
    for (const [what, change] of Object.entries(changes)) {
      await desk.put(TWO_CHAPTERS);
      await settle(desk, lap);
      await desk.library.structureOp(BOOK, { type: 'remove', id: 'one' });
      await change();
      await (isFirst ? settle(desk, lap) : settle(lap, desk));
      await areEqual(desk, lap);
      const { adopted } = await desk.library.adoptOrphans(BOOK);
      const chapters = await chaptersOf(desk);
      assert.deepEqual([adopted, chapters.filter(([, , text]) => !text)], [[], []], what);
      if (what === 'written') assert.deepEqual(chapters[0], ['one', 'Part one', 'The wide sea.\n']);
    }
  });
