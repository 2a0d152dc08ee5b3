import assert from 'node:assert/strict';
import { execFileSync, spawnSync } from 'node:child_process';
import { EventEmitter, on, once } from 'node:events';
import fs from 'node:fs';
import { readFile, rename, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { type TestContext, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { exists } from '../../src/main/disk.ts';
import { chapterPath } from '../../src/main/library/chapters/chapterText.ts';
import { Library } from '../../src/main/library/index.ts';
import { writeFileTracked } from '../../src/main/library/trackedWrites.ts';
import { mendNamesAtRoots } from '../../src/main/watcher/driveRoots.ts';
import { LibraryWatcher, type WatcherSink } from '../../src/main/watcher/index.ts';
import { isIgnored } from '../../src/main/watcher/watched.ts';
import { bookshelf, copiesIn, type Files } from './library/shelf.ts';

const ONE = 'Tide/chapters/one.md';
const TWO = 'Tide/chapters/two.md';
const record = {
  id: 'b1',
  title: 'Tide',
  body: [
    { id: 'c1', title: 'One', file: 'chapters/one.md' },
    { id: 'c2', title: 'Two', file: 'chapters\\two.md' }, // as some programs write it
  ],
};

const inOrder = (events: Told[]) => events.sort((a, b) => (JSON.stringify(a) < JSON.stringify(b) ? -1 : 1));

type Told = { event: string; [detail: string]: unknown };

/** A bookshelf to watch. The watcher stops before the folder is deleted: Windows deletes none that is watched. */
async function watchable(t: TestContext, files: Files = {}) {
  let watcher: LibraryWatcher | undefined;
  t.after(() => watcher?.stop());
  const shelf = await bookshelf(t, files);
  const watch = async (emit: WatcherSink, library = shelf.library) => {
    watcher = new LibraryWatcher(library, emit);
    await watcher.start();
    return watcher;
  };
  return { ...shelf, watch };
}

/** A watched bookshelf with one book. `told` gives what has been reported of all changes up to now. */
async function watched(t: TestContext, files: Files = {}) {
  const texts = { [ONE]: 'The sea.\n', [TWO]: 'The bay.\n' };
  const shelf = await watchable(t, { 'Tide/book.json': record, ...texts, ...files });
  await shelf.library.listBooks();
  const events: Told[] = [];
  const heard = new EventEmitter();
  const watcher = await shelf.watch((event, payload) => {
    if (event !== 'library:changed') events.push({ event, ...payload });
    heard.emit(event, payload);
  });
  await watcher.watcher!.ready;
  const isMark = ({ type }: Told) => type === 'sources';
  let marks = 0;
  const mark = async () => {
    await shelf.put({ 'Tide/sources.json': { mark: ++marks } });
    while (!events.some(isMark)) await once(heard, 'book:changed');
    events.splice(events.findIndex(isMark), 1);
  };
  const told = async () => {
    await mark();
    await mark(); // What was handled together with the first one is through by now.
    return events.splice(0);
  };
  return { ...shelf, watcher, heard, told };
}

const changed = (md: string) => [{ event: 'book:changed', bookId: 'b1', type: 'chapter', chapterId: 'c1', md }];

test('other programs’ changes of a chapter are told once each, whatever way they write', async (t) => {
  const { at, told } = await watched(t);

  await writeFile(at('Tide/chapters/new'), 'The tide.\n');
  await rename(at('Tide/chapters/new'), at(ONE));
  assert.deepEqual(await told(), changed('The tide.\n'));

  // Without a pause, in which the chapter would be missing.
  fs.renameSync(at(ONE), at(`${ONE}~`));
  fs.writeFileSync(at(ONE), 'The cape.\n');
  fs.rmSync(at(`${ONE}~`));
  assert.deepEqual(await told(), changed('The cape.\n'));
});

test('what git brings back is told like any other change', {
  skip: spawnSync('git', ['--version']).status !== 0 && 'needs git',
}, async (t) => {
  const { root, at, told } = await watched(t);
  const git = (...args: string[]) =>
    execFileSync('git', ['-C', root, '-c', 'user.name=T', '-c', 'user.email=t@t', ...args]);
  git('init', '-q');
  git('add', '.');
  git('commit', '-qm', 'As it was');
  await writeFile(at(ONE), 'The tide.\n');
  assert.deepEqual(await told(), changed('The tide.\n'));
  git('checkout', '-q', '--', '.');
  assert.deepEqual(await told(), changed('The sea.\n'));
});

test('the program’s own saves are not told, and the same text from outside is once another one came between', async (t) => {
  const { library, at, put, told } = await watched(t);
  for (let n = 1; n <= 20; n++) await library.writeChapter('b1', 'c1', `Save ${n}.`);
  const failing = library.serial(() => writeFileTracked(library, at(ONE), 'Save 21.', { read: null }));
  await assert.rejects(failing, { code: 'IO' });
  await library.saveNotes('b1', 'c1', [{ id: 'n', text: 'Note' } as never]);
  await library.saveNotes('b1', 'c1', []);
  assert.deepEqual(await told(), []);
  const texts: unknown[] = [];
  for (const text of ['Theirs.\n', 'Save 20.\n']) {
    await put({ [ONE]: text });
    texts.push(...(await told()).map(({ md }) => md));
  }
  assert.deepEqual(texts, ['Theirs.\n', 'Save 20.\n']);
});

test('what is looked at while the program changes it is no change from outside', async (t) => {
  const { library, watcher, at, told } = await watched(t);
  const update = (title: string) => library.structureOp('b1', { type: 'update', id: 'c1', title });
  const pathNow = async () => chapterPath(at('Tide'), await library.readManifest(at('Tide')), 'c1');
  const notes = (text: string) => library.saveNotes('b1', 'c1', [{ id: 'n', text } as never]);
  const changes: [path: () => Promise<string>, event: string, change: (n: number) => Promise<unknown>][] = [
    [async () => at(ONE), 'change', (n) => library.writeChapter('b1', 'c1', `Save ${n}.`)],
    [async () => at('Tide/book.json'), 'change', (n) => library.updateMeta('b1', { subtitle: `${n}` })],
    [async () => at('Tide/.notes.json'), 'change', (n) => notes(`${n}`)],
    [pathNow, 'unlink', (n) => update(`Title ${n}`)],
  ];
  for (const [path, event, change] of changes) {
    await change(0);
    for (let n = 1; n <= 10; n++) {
      const file = await path();
      let isChanging = true;
      const changed = change(n).finally(() => {
        isChanging = false;
      });
      const look = async () => {
        while (isChanging) await watcher.handle(event, file);
      };
      await Promise.all([changed, look(), look(), look()]);
    }
  }
  assert.deepEqual(await told(), []);
});

test('a save does not wait for hundreds of files that another program changed', async (t) => {
  const { library, watcher, at } = await watched(t);
  let looked = 0;
  const looks = Array.from({ length: 300 }, () => watcher.handle('change', at(ONE)).then(() => looked++));
  await library.writeChapter('b1', 'c2', 'Typed.');
  assert.ok(looked < 10, `${looked}`);
  await Promise.all(looks);
});

test('what changed is told in the terms of the book', async (t) => {
  const { at, put, told } = await watched(t, {
    '_Series/Sea/series.json': { id: 's1' },
    'Tide/.notes.json': {},
    'Tide/characters/ada.md': 'Ada',
  });
  const book = { event: 'book:changed', bookId: 'b1' };
  const cast = { event: 'characters:changed', disk: true };
  await put({
    'Tide/book.json': { ...record, author: 'An agent' },
    'Tide/.notes.json': { c1: [] },
    [ONE]: Buffer.from('\uFEFFÉté\n', 'utf16le'),
    [TWO]: Buffer.concat([Buffer.from('Été\n'), Buffer.from('\xc9t\xe9\n', 'latin1')]),
    'Tide/characters/ada.md': 'Ada L.',
    '_Series/Sea/.spelling.json': { dictionary: ['brindle'] },
    'Tide/ideas.md': 'Mine',
    'Tide/chapters/CLAUDE.md': 'Rules',
    'Ebb/book.json': { id: 'b2' },
  });
  assert.deepEqual(inOrder(await told()), [
    { ...book, type: 'chapter', chapterId: 'c1', md: 'Été\n', encoding: 'utf-16le' },
    { ...book, type: 'chapter', chapterId: 'c2', md: 'Été\nÉté\n', encoding: 'mixed', unsure: true },
    { ...book, type: 'manifest' },
    { ...book, type: 'notes' },
    { ...cast, scope: { kind: 'book', id: 'b1' }, files: ['characters/ada.md'] },
    { ...cast, scope: { kind: 'series', id: 's1' }, files: ['.spelling.json'] },
  ]);
  await rm(at(ONE));
  await rm(at('Tide/ideas.md'));
  assert.deepEqual(await told(), [{ ...book, type: 'chapter-missing', chapterId: 'c1' }]);
});

test('a book that another program takes away whole leaves none of its chapters unmentioned', async (t) => {
  const { root, at, heard } = await watched(t, { 'Bay/one.md': 'The bay.\n' });
  const missing: string[] = [];
  heard.on('book:changed', ({ type, chapterId }) => type === 'chapter-missing' && missing.push(chapterId));
  await rename(at('Tide'), `${root}-away`);
  while (missing.length < 2) await once(heard, 'book:changed');
  assert.deepEqual(missing.sort(), ['c1', 'c2']);
});

test('a book whose folder another program renames is watched at its new place', async (t) => {
  const { heard, at } = await watched(t);
  const changes = on(heard, 'book:changed');
  await rename(at('Tide'), at('Ebb'));
  await writeFile(at('Ebb/chapters/one.md'), 'In the new folder.\n');
  for await (const [{ md }] of changes) if (md === 'In the new folder.\n') break;
});

test('new chapter files are taken in together, once they have been left alone for a moment', async (t) => {
  const { put, told, heard } = await watched(t);
  await put({ 'Tide/chapters/03-the_cape.md': 'Text.\n', 'Tide/chapters/new.md': '# A Bay\n\nText.\n' });
  await once(heard, 'book:changed');
  const [adoption, ...more] = await told();
  assert.deepEqual(adoption?.adopted, ['The Cape', 'A Bay']);
  assert.deepEqual(more, []);
});

test('what another program writes under a chapter’s old name is a change of that chapter', async (t) => {
  const { library, at, put, told, heard } = await watched(t);
  const before = await library.readManifest(at('Tide'));
  await library.structureOp('b1', { type: 'update', id: 'c1', title: 'Dawn' });
  await library.structureOp('b1', { type: 'update', id: 'c1', title: 'Day' });
  await told();
  for (const [text, others, chapters] of [
    ['The sea, corrected.\n', { 'Tide/chapters/day--c1-b.md': 'A second half.\n' }, 3],
    ['The sea, again.\n', { 'Tide/book.json': before }, 2],
  ] as const) {
    await put({ ...others, [ONE]: text });
    for await (const [{ md }] of on(heard, 'book:changed')) if (md === text && !(await exists(at(ONE)))) break;
    const { manifest, texts } = await library.loadAllChapters('b1');
    assert.deepEqual([texts.c1, manifest.body.length], [text, chapters]);
  }
  const copies = await copiesIn(at('Tide'));
  const kept = await Promise.all(copies.map((name) => readFile(at(`Tide/.versions/${name}`), 'utf8')));
  assert.deepEqual(kept, ['The sea.\n', 'The sea, corrected.\n']);
});

test('the list of chapters follows a record that another program has written', async (t) => {
  const { library, put, read, told } = await watched(t, { 'Tide/_contents.md': 'of last week' });
  const inOrder = async () => [...(await read('Tide/_contents.md')).matchAll(/Chapter \d+: \w+/g)].join();
  await library.openBook('b1');
  assert.equal(await inOrder(), 'Chapter 1: One,Chapter 2: Two');
  await told();
  await put({ 'Tide/book.json': { ...record, body: record.body.toReversed() } });
  while ((await inOrder()) !== 'Chapter 1: Two,Chapter 2: One') await sleep(50);
});

test('watching stops while anyone needs it to', async (t) => {
  const { watcher, put, told, heard } = await watched(t);
  await watcher.pause();
  await watcher.pause();
  await watcher.resume();
  assert.equal(watcher.watcher, null);
  await put({ [ONE]: 'While nobody looked.\n' });
  const listed = once(heard, 'library:changed');
  await watcher.resume();
  await watcher.watcher!.ready;
  await listed;
  assert.deepEqual(await told(), []);

  const starting = watcher.start();
  await Promise.all([starting, watcher.pause()]);
  assert.equal(watcher.watcher, null);
});

test('what changes before the bookshelf is looked through is listed afterwards', async (t) => {
  const { library, put, watch } = await watchable(t);
  const heard = new EventEmitter();
  const listed = once(heard, 'library:changed').then(() => library.listBooks());
  await watch((event) => heard.emit(event));
  await put({ 'Tide/One.md': 'The sea.' });
  assert.equal((await listed).active.length, 1);
});

test('a bookshelf that goes is missed, though it has no books', async (t) => {
  const { at, library, watch } = await watchable(t);
  await library.listBooks();
  const heard = new EventEmitter();
  const change = () => once(heard, 'library:changed');
  const begun = change();
  await watch((event) => heard.emit(event));
  await begun;
  const gone = change();
  await rm(at(''), { recursive: true });
  await gone;
});

test('a bookshelf that cannot be reached is waited for, and told when it is back', async (t) => {
  t.mock.method(console, 'error', () => {});
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const { at, put, watch } = await watchable(t);
  await symlink(at('drive'), at('Books'), 'junction'); // the one kind of link that anybody may make on Windows
  const told: string[] = [];
  const watcher = await watch((event) => told.push(event), new Library({ getRoot: () => at('Books') }));
  const first = watcher.watcher;
  const pass = async () => {
    t.mock.timers.tick(1000);
    await stat(at(''));
  };
  for (let second = 0; second < 20; second++) await pass();
  assert.ok(watcher.watcher === first);

  await put({ 'drive/Tide/One.md': 'The sea.' });
  while (!told.length) await pass();
  assert.ok(watcher.watcher !== first);
  assert.deepEqual(told, ['library:changed']);
});

test('at the root of a drive, too, changes are named from there on', (t) => {
  const names = ['\\Tide\\One.md', 'Tide\\One.md', '\\\\server\\Tide', null];
  const told: unknown[] = [];
  t.after(syncBuiltinESMExports);
  t.mock.method(fs, 'watch', (_path: string, _options: object, tell: (event: string, name: string | null) => void) => {
    for (const name of names) tell('change', name);
  });
  mendNamesAtRoots();
  fs.watch('E:\\', {}, (_event, name) => told.push(name));
  assert.deepEqual(told, ['Tide\\One.md', 'Tide\\One.md', '\\\\server\\Tide', null]);
});

test('what is no one’s business is not watched', () => {
  const ignored = (path: string) => isIgnored('/shelf', `/shelf/${path}`);
  const quiet = ['_Archive', '_Archive/Tide/book.json', 'Tide/prompts/x.md', '_Series/Sea/prompts', 'Tide/.versions'];
  const files = [
    'Tide/.stats.json',
    'Tide/~$one.docx',
    'Tide/one.md.1-2.TMP',
    'Tide/_contents.md',
    'ReadMe.md',
    'AGENTS.md',
    'Tide/a/b/c/d.md',
    'System Volume Information',
  ];
  for (const path of [...quiet, ...files]) assert.ok(ignored(path), path);
  assert.ok(isIgnored('/shelf', '/shelf/Tide/site/node_modules/package', true)); // a folder of nothing but such files
  const told = [
    '',
    'Tide',
    'Tide/.notes.json',
    '_Series/Sea/.spelling.json',
    'Tide/AGENTS.md',
    'Tide/chapters/prompts',
    'Tide/a/b/c.md',
  ];
  for (const path of told) assert.ok(!ignored(path), path);
});
