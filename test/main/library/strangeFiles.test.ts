import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { closeSync, openSync } from 'node:fs';
import { mkdir, readdir, symlink, utimes, writeFile } from 'node:fs/promises';
import { type TestContext, test } from 'node:test';
import { temporaryFor } from '../../../src/main/textFile/index.ts';
import { LibraryWatcher } from '../../../src/main/watcher/index.ts';
import { bookshelf, putFiles, snapshot } from './shelf.ts';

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
    ['Pipe', '"book.json" is not an ordinary file, so it was not read.'],
    ['Tide', 2],
  ]);
  await assert.rejects(library.readChapter('b2', 'c1'), { code: 'NO_FILE' });
  await library.cloneBook('b2', 'Copy');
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

test('chapters whose names leave no room for an ending are saved, and have copies of their own', async (t) => {
  const names = ['а', 'б'].map((last) => `${'Ж'.repeat(121)}${last}.md`);
  const body = names.map((name) => ({ id: name.at(-4), title: 'One', file: `chapters/${name}` }));
  const paths = names.map((name) => `Tide/chapters/${name}`);
  const { library, at, put, read } = await bookshelf(t, {
    'Tide/book.json': { id: 'b1', title: 'Tide', body },
    ...Object.fromEntries(paths.map((path) => [path, 'Theirs.\n'])),
  });
  const kept = new Set<string>();
  for (const id of ['а', 'а', 'б'])
    await library.writeChapter('b1', id, 'Mine.', { base: 'Old.\n' }).catch((error) => kept.add(error.details.kept));
  assert.equal(kept.size, 2, 'one for each chapter');
  for (const copy of kept) assert.match(copy, /^\.versions\/Ж{80,}~[0-9a-f]{8}--.*--not-saved\.md$/);
  await library.writeChapter('b1', 'а', 'Mine.', { base: 'Theirs.\n' });
  assert.equal(await read(paths[0]!), 'Mine.\n');

  const cutOff = temporaryFor(at(paths[1]!));
  await put({ [paths[1]!]: 'Theirs.\n' });
  await writeFile(cutOff, 'My last words');
  await utimes(cutOff, 0, 0);
  await library.openBook('b1');
  const copies = await readdir(at('Tide/.versions'));
  assert.equal(await read(`Tide/.versions/${copies.find((name) => name.endsWith('--unsaved.md'))}`), 'My last words\n');
  assert.deepEqual((await readdir(at('Tide/chapters'))).sort(), names);
});

test('a linked folder of notes stays as it is, but for the chapter that the writer types in', async (t) => {
  const listed = ['one', 'two', 'old'];
  const body = listed.map((id) => ({ id, title: id, file: `chapters/${id}.md` }));
  const { library, at, json } = await bookshelf(t, { 'Tide/book.json': { id: 'b1', title: 'Tide', body } });
  const notes = at('../Notes');
  await putFiles(notes, {
    'one.md': '# One\n\nThe sea.\n',
    'two.md': 'The bay.',
    'old.md': Buffer.from('Caf\xe9', 'latin1'),
    'Shopping.md': '# Shopping\n\nBread.\n',
    'theirs.md.1-1.tmp': 'Words of another program',
  });
  for (const name of await readdir(notes)) await utimes(`${notes}/${name}`, 0, 0);
  await symlink(notes, at('Tide/chapters'), 'junction');
  const before = await snapshot(notes);

  await library.listBooks();
  assert.deepEqual(await library.openBook('b1'), { adopted: [], converted: [], unsure: [], syncCopies: [] });
  assert.equal((await library.readChapter('b1', 'one')).md, '# One\n\nThe sea.\n');
  await library.structureOp('b1', { type: 'update', id: 'one', title: 'Storm' });
  await library.structureOp('b1', { type: 'remove', id: 'two' });
  const clone = await library.cloneBook('b1', 'Ebb');
  await library.openBook(clone.id);
  assert.deepEqual((await readdir(at('Ebb/chapters'))).sort(), ['old.md', 'one.md']);
  assert.deepEqual(await snapshot(notes), before);
  assert.equal((await json('Tide/book.json')).body[0].file, 'chapters/one.md');

  await library.writeChapter('b1', 'one', 'Typed.');
  assert.deepEqual(await snapshot(notes), { ...before, 'one.md': 'Typed.\n' });
  await library.replaceManuscript('b1', {
    structure: { body: [{ type: 'chapter', title: 'New', md: 'New.' }] },
  } as never);
  assert.deepEqual(await snapshot(notes), { ...before, 'one.md': 'Typed.\n' });
});
