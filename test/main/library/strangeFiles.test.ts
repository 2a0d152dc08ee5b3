import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { closeSync, openSync } from 'node:fs';
import { mkdir, symlink } from 'node:fs/promises';
import { type TestContext, test } from 'node:test';
import { LibraryWatcher } from '../../../src/main/watcher/index.ts';
import { bookshelf } from './shelf.ts';

const book = (id: string) => ({ id, title: id, body: [{ id: 'c1', title: 'One', file: 'chapters/one.md' }] });
const options = { skip: process.platform === 'win32', timeout: 60_000 };

/** Makes a pipe, whose readers wait for words that never come. */
function makePipe(t: TestContext, path: string): void {
  execFileSync('mkfifo', [path]);
  const writer = openSync(path, 'r+');
  t.after(() => closeSync(writer));
}

test('a pipe for a record and a chapter without end keep no other book from being listed', options, async (t) => {
  const { library, at } = await bookshelf(t, {
    'Tide/book.json': book('b1'),
    'Tide/chapters/one.md': 'The sea.',
    'Endless/book.json': book('b2'),
    'Endless/chapters/two.md': 'The bay.',
    'Pipe/chapters/one.md': 'The cape.',
  });
  makePipe(t, at('Pipe/book.json'));
  makePipe(t, at('Endless/.notes.json'));
  await symlink('/dev/zero', at('Endless/chapters/one.md'));
  const { active } = await library.listBooks();
  const cards = active.map((card) => [card.folder, card.broken ? card.error : card.words]).sort();
  assert.deepEqual(cards, [
    ['Endless', 0],
    ['Pipe', '"book.json" is no ordinary file, so it is not read.'],
    ['Tide', 2],
  ]);
  await assert.rejects(library.readChapter('b2', 'c1'), { code: 'NO_FILE' });
  const { unread } = await library.loadAllChapters('b2');
  assert.deepEqual(unread, [{ id: 'c1', file: 'chapters/one.md', missing: false, error: 'NO_FILE' }]);
});

test('a save waits for none of the files that the watcher looks at', options, async (t) => {
  const { library, at, read } = await bookshelf(t, { 'Tide/book.json': book('b1'), 'Other/book.json': book('b2') });
  await mkdir(at('Other/images'));
  await library.listBooks();
  const watcher = new LibraryWatcher(library, () => {});
  t.after(() => clearTimeout(watcher.libTimer));
  // More of them than there are threads for files.
  const pictures = [1, 2, 3, 4, 5].map((n) => at(`Other/images/${n}.png`));
  for (const picture of pictures) makePipe(t, picture);
  const looks = pictures.map((picture) => watcher.handle('add', picture));
  await library.writeChapter('b1', 'c1', 'Typed.');
  assert.equal(await read('Tide/chapters/one.md'), 'Typed.\n');
  await Promise.all(looks);
});

test('writing statistics take the place of a link, not of the file that it leads to', options, async (t) => {
  const { library, at, read, json } = await bookshelf(t, { 'Tide/book.json': book('b1'), 'novel.md': 'The novel.' });
  await symlink(at('novel.md'), at('Tide/.stats.json'));
  await library.listBooks();
  await library.setLastChapter('b1', 'c1');
  assert.equal(await read('novel.md'), 'The novel.');
  assert.equal((await json('Tide/.stats.json')).lastChapter, 'c1');
});
