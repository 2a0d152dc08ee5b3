import assert from 'node:assert/strict';
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { type TestContext, test } from 'node:test';
import timers from 'node:timers/promises';
import { fileCalls } from '../../../src/main/fileCalls.ts';
import type { Library } from '../../../src/main/library/index.ts';
import type { StickyNote } from '../../../src/shared/book/types.ts';
import { chapter } from '../../shared/book/trees.ts';
import { bookshelf } from './shelf.ts';

/** Lets other programs act right after the library's looks at what a change is to replace, one after each look. */
function afterLooks(t: TestContext, file: string, acts: (() => void)[]): void {
  const { readFileSync } = fs;
  const look = (path: fs.PathOrFileDescriptor) => {
    const found = readFileSync(path);
    if (`${path}`.startsWith(file)) acts.shift()?.();
    return found;
  };
  const { mock } = t.mock.method(fs, 'readFileSync', look);
  syncBuiltinESMExports();
  t.after(() => {
    mock.restore();
    syncBuiltinESMExports();
  });
}

/** Whether the drive of two files can do all that such a save needs. */
async function canExchange(one: string, other: string): Promise<boolean> {
  const calls = await fileCalls();
  const descriptor = fs.openSync(one, 'r+');
  const isTold = calls?.isOpenForWriting(one);
  fs.closeSync(descriptor);
  return isTold === true && calls!.exchange(one, other);
}

/** What another program does to write "Theirs." to a file. */
const WAYS: Record<string, (file: string) => (() => void)[]> = {
  'written into the file': (file) => [() => fs.writeFileSync(file, 'Theirs.')],
  'that takes the place of the file': (file) => [
    () => {
      fs.writeFileSync(`${file}.new`, 'Theirs.');
      fs.renameSync(`${file}.new`, file);
    },
  ],
  'written into the file by a program that had it open': (file) => {
    let descriptor: number;
    const open = () => {
      descriptor = fs.openSync(file, 'r+');
    };
    const write = () => {
      fs.writeSync(descriptor, 'Theirs.');
      fs.closeSync(descriptor);
    };
    return [open, write];
  },
};

for (const [way, acts] of Object.entries(WAYS))
  test(`a text ${way} in the last moment of a save is not lost`, async (t) => {
    const { library, at, read } = await bookshelf(t, {
      'Tide/book.json': { id: 'b1', title: 'Tide', body: [chapter('a')] },
      'Tide/chapters/a.md': 'Before.',
      'one.txt': '1',
      'other.txt': '2',
    });
    if (!(await canExchange(at('one.txt'), at('other.txt')))) return t.skip('this drive exchanges no files');
    const file = at('Tide/chapters/a.md');
    afterLooks(t, file, acts(file));
    await assert.rejects(library.writeChapter('b1', 'a', 'Mine.', { base: 'Before.' }), { code: 'CHANGED_ON_DISK' });
    assert.equal(await read('Tide/chapters/a.md'), 'Theirs.');
    assert.deepEqual(fs.readdirSync(at('Tide/chapters')), ['a.md']);
  });

const comment = (id: string) => ({ id, quote: 'sea', text: 'Which one?' }) as StickyNote;

test('a comment that another program adds while the last one is removed stays', async (t) => {
  const [mine, theirs] = [comment('mine'), comment('theirs')];
  const { library, at, json } = await bookshelf(t, {
    'Tide/book.json': { id: 'b1', title: 'Tide', body: [chapter('a')] },
    'Tide/.notes.json': { a: [mine] },
  });
  const file = at('Tide/.notes.json');
  afterLooks(t, file, [() => fs.writeFileSync(file, JSON.stringify({ a: [mine, theirs] }))]);
  await library.saveNotes('b1', 'a', [], [mine]);
  const { a: left } = await json('Tide/.notes.json');
  assert.deepEqual([left.length, left[0].id], [1, 'theirs']);
});

const CHANGES: Record<string, (library: Library) => Promise<unknown>> = {
  'chapters/a.md': (library) => library.writeChapter('b1', 'a', 'New words.', { base: 'Before.' }),
  '.notes.json': (library) => library.saveNotes('b1', 'a', [comment('New words.')], []),
  'book.json': (library) => library.updateMeta('b1', { author: 'New words.' }),
};

for (const [name, change] of Object.entries(CHANGES))
  test(`a change of ${name} follows the book whose folder gets another name in the middle of it`, async (t) => {
    const { library, root, at, read } = await bookshelf(t, {
      'Tide/book.json': { id: 'b1', title: 'Tide', body: [chapter('a')] },
      'Tide/chapters/a.md': 'Before.',
    });
    await library.listBooks();
    // The watcher's record of a write is set between the reading and the writing.
    const { set } = library.selfWrites;
    library.selfWrites.set = (...entry) => {
      library.selfWrites.set = set;
      fs.renameSync(at('Tide'), at('Ebb'));
      return library.selfWrites.set(...entry);
    };
    await change(library);
    assert.match(await read(`Ebb/${name}`), /New words\./);
    assert.ok(!fs.readdirSync(root).includes('Tide'));
  });

test('a record that another program is just writing is waited for', async (t) => {
  const { library, at, json } = await bookshelf(t, {
    'Tide/book.json': { id: 'b1', title: 'Tide', body: [chapter('a')] },
    'Tide/.notes.json': '{"a": [{"id": "theirs", "quo',
  });
  await library.listBooks();
  const file = at('Tide/.notes.json');
  const finish = async () => fs.writeFileSync(file, JSON.stringify({ a: [comment('theirs')] }));
  const { mock } = t.mock.method(timers, 'setTimeout', finish);
  syncBuiltinESMExports();
  await library.saveNotes('b1', 'a', [comment('mine')], []);
  mock.restore();
  syncBuiltinESMExports();
  const { a: both } = await json('Tide/.notes.json');
  assert.deepEqual(both.map(({ id }: StickyNote) => id).sort(), ['mine', 'theirs']);
});

test('the folder of a saved text and that of a new book are flushed: a power cut would take the move back', async (t) => {
  if (process.platform === 'win32') return t.skip('Windows flushes no folder');
  const { library, root, at } = await bookshelf(t, {
    'Tide/book.json': { id: 'b1', title: 'Tide', body: [chapter('a')] },
    'Tide/chapters/a.md': 'Before.',
  });
  await library.listBooks();
  const flushed = new Set<string>();
  const { open } = fs.promises;
  const { mock } = t.mock.method(fs.promises, 'open', async (path: string, flags: string) => {
    const handle = await open(path, flags);
    t.mock.method(handle, 'sync', async () => flushed.add(path));
    return handle;
  });
  syncBuiltinESMExports();
  t.after(() => {
    mock.restore();
    syncBuiltinESMExports();
  });
  for (const [folder, change] of [
    [at('Tide/chapters'), () => library.writeChapter('b1', 'a', 'New words.', { base: 'Before.' })],
    [root, () => library.createBook({ title: 'Ebb' })],
  ] as const) {
    await change();
    while (!flushed.has(folder)) await timers.setTimeout(5);
  }
});

test('a text has its copy before a save takes it away: the program may end in between', async (t) => {
  const text = `${Array.from({ length: 30 }, (_, n) => `w${n}`).join(' ')}\n`;
  const { library, read } = await bookshelf(t, {
    'Tide/book.json': { id: 'b1', title: 'Tide', body: [chapter('a')] },
    'Tide/chapters/a.md': text,
  });
  const { writeFile } = fs.promises;
  const found: string[] = [];
  const { mock } = t.mock.method(fs.promises, 'writeFile', async (...args: Parameters<typeof writeFile>) => {
    if (args[1] === text) {
      await timers.setTimeout(100);
      found.push(await read('Tide/chapters/a.md'));
    }
    return writeFile(...args);
  });
  syncBuiltinESMExports();
  t.after(() => {
    mock.restore();
    syncBuiltinESMExports();
  });
  await library.writeChapter('b1', 'a', '', { base: text });
  assert.deepEqual(found, [text]);
});
