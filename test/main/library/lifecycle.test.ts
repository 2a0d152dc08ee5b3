import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { mkdir, readdir, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { chapter } from '../../shared/book/trees.ts';
import { bookshelf, snapshot } from './shelf.ts';

const visible = async (folder: string) => (await readdir(folder)).filter((name) => !/\.md$/.test(name)).sort();

test('a new book has one empty chapter, and is there whole or not at all', async (t) => {
  const { library, root, at, read, json, put } = await bookshelf(t);
  const { id, body } = await library.createBook({ title: 'High Tide', author: 'Ada' });
  assert.deepEqual(library.index.get(id), { dir: at('High Tide'), location: 'active' });
  const stored = await json('High Tide/book.json');
  assert.deepEqual([stored.author, stored.fictionStatement], ['Ada', { enabled: true, text: '' }]);
  const chapter = body[0]!;
  assert.ok(chapter.type === 'chapter' && chapter.file === `chapters/chapter--${chapter.id}.md`);
  assert.equal(await read(`High Tide/${chapter.file}`), '');

  await put({ Notes: 'a file' });
  await assert.rejects(library.createBook({ title: 'Notes' }), {
    code: 'EXISTS',
    message: 'A book named "Notes" already exists.',
  });
  await assert.rejects(
    library.createBook({ title: 'high tide' }),
    (error: { status: object }) => 'activeId' in error.status,
  );

  const bad = { body: [{ title: 'One', md: { toString: () => assert.fail() } as unknown as string }] };
  await assert.rejects(library.createBook({ title: 'Ebb', structure: bad }));
  assert.deepEqual(await visible(root), ['High Tide', 'Notes'], 'nothing of a failed book stays');
  await library.createBook({ title: 'Ebb' });
});

test('an imported tree keeps its parts, titles and texts', async (t) => {
  const { library, read } = await bookshelf(t);
  const { front, body } = await library.createBook({
    title: 'Tide',
    structure: {
      front: [{ title: 'Preface', md: 'Words.\r\n\r\n' }],
      body: [{ type: 'part', title: 'One', numbering: 'independent', chapters: [{ title: 'Café', unnumbered: true }] }],
    },
  });
  assert.equal(await read(`Tide/${front[0]!.file}`), 'Words.\n');
  const part = body[0]!;
  assert.ok(part.type === 'part' && part.numbering === 'independent');
  assert.match(part.chapters[0]!.file, /^chapters\/cafe--[0-9a-f]{10}\.md$/);
  assert.equal(part.chapters[0]!.unnumbered, true);
});

test('a new title renames the folder and tells the cast, whatever comes of that', async (t) => {
  const { library, at, json } = await bookshelf(t);
  t.mock.method(console, 'error', () => {});
  const told = t.mock.method(library.characters, 'doBookRenamed', async () => assert.fail());
  const { id } = await library.createBook({ title: 'Tide' });
  await library.createBook({ title: 'Ebb' });
  await library.renameBook(id, 'TIDE');
  assert.equal((await library.locate(id)).dir, at('TIDE'));
  assert.deepEqual(told.mock.calls[0]?.arguments.slice(1), [id, 'Tide', 'TIDE']);
  await assert.rejects(library.renameBook(id, 'Ebb'), { code: 'EXISTS' });
  assert.equal((await json('TIDE/book.json')).title, 'TIDE');
});

test('a clone is a book of its own, without the first one’s past', async (t) => {
  const { library, at, put, json } = await bookshelf(t);
  const { id } = await library.createBook({
    title: 'Tide',
    meta: { seriesId: 's1', series: 'Sea', pcnLast: '26J06A' },
  });
  await put({ 'Tide/.versions/a.md': 'old', 'Tide/images/a.png': 'picture', 'Tide/.notes.json': {} });
  const clone = await library.cloneBook(id, 'Tide Two');
  assert.notEqual(clone.id, id);
  const stored = await json('Tide Two/book.json');
  assert.deepEqual([stored.title, stored.series, stored.seriesId, stored.pcnLast], ['Tide Two', 'Sea', undefined, '']);
  const names = Object.keys(await snapshot(at('Tide Two')));
  assert.ok(names.includes('images/a.png') && names.includes('.notes.json') && !names.includes('.versions/a.md'));
  assert.equal((await library.locate(clone.id)).dir, at('Tide Two'));
});

test('behind links of a stranger’s book, private files stay private', {
  skip: process.platform === 'win32', // which lets only administrators make links
}, async (t) => {
  const { library, at } = await bookshelf(t, {
    'Tide/book.json': { id: 'b1', title: 'Tide', body: [chapter('a'), { ...chapter('b'), file: 'extra/id_rsa' }] },
    'Keys/id_rsa': 'secret',
    'Keys/hosts.png': 'a picture',
  });
  await mkdir(at('Tide/chapters'));
  await symlink('../../Keys/id_rsa', at('Tide/chapters/a.md'));
  await symlink('../Keys', at('Tide/extra'));
  for (const id of ['a', 'b']) await assert.rejects(library.readChapter('b1', id), { code: 'NOT_A_TEXT' });
  await assert.rejects(library.writeChapter('b1', 'a', 'The sea.', { base: '' }), { code: 'NOT_A_TEXT' });
  await mkdir(at('Tide/characters'));
  await mkdir(at('Tide/notes'));
  await symlink('../../Keys/id_rsa', at('Tide/characters/Ann.md'));
  await symlink('../../Keys/id_rsa', at('Tide/notes/pov.md'));
  const cast = { kind: 'book', id: 'b1' } as const;
  await assert.rejects(library.characters.readCharacter(cast, 'Ann'), { code: 'NOT_A_TEXT' });
  await assert.rejects(library.characters.readNotes(cast, 'pov'), { code: 'NOT_A_TEXT' });
  await library.cloneBook('b1', 'Ebb');
  assert.deepEqual(await readdir(at('Ebb/extra')), ['hosts.png']);
});

test('what is written in a clone stays out of a book whose chapters are in a linked folder', {
  skip: process.platform === 'win32', // which lets only administrators make links
}, async (t) => {
  const { library, at, read } = await bookshelf(t, {
    'Tide/book.json': { id: 'b1', title: 'Tide', body: [chapter('a')] },
    'Elsewhere/a.md': 'The sea.',
  });
  await symlink('../Elsewhere', at('Tide/chapters'));
  const { id } = await library.cloneBook('b1', 'Ebb');
  await library.writeChapter(id, 'a', 'Another sea.', { base: 'The sea.' });
  assert.deepEqual([await read('Tide/chapters/a.md'), await read('Ebb/chapters/a.md')], ['The sea.', 'Another sea.\n']);
});

test('books go to the Archive under a free name, and come back under a free title', async (t) => {
  const { library, at, json, put } = await bookshelf(t);
  const { id } = await library.createBook({ title: 'Tide' });
  await put({ '_Archive/Tide/x': '' });
  await library.archiveBook(id);
  assert.deepEqual(await library.locate(id), { dir: at('_Archive/Tide (2)'), location: 'archive' });

  await library.createBook({ title: 'Tide' });
  await assert.rejects(library.restoreBook(id), {
    code: 'EXISTS',
    message: 'A book named "Tide" is already on the bookshelf.',
  });
  await library.restoreBook(id, 'Tide Again');
  assert.equal((await json('Tide Again/book.json')).title, 'Tide Again');
});

test('a book that cannot be moved or deleted stays as it was', async (t) => {
  const steps: string[] = [];
  const { library, at } = await bookshelf(
    t,
    {},
    {
      pauseWatcher: async () => void steps.push('pause'),
      resumeWatcher: async () => void steps.push('resume'),
      moveToTrash: async () => {
        throw new Error('it is full');
      },
    },
  );
  const { id } = await library.createBook({ title: 'Tide' });
  const before = await snapshot(at('Tide'));
  await assert.rejects(library.deleteBook(id), {
    code: 'IO',
    message: 'Could not move the book to the Recycle Bin: it is full',
  });

  await mkdir(at('_Archive'));
  await writeFile(join(at('_Archive'), 'x'), '');
  t.mock.method(library, 'archiveRoot', () => at('_Archive/x'));
  await assert.rejects(library.archiveBook(id));
  assert.deepEqual(await snapshot(at('Tide')), before);
  assert.ok(existsSync((await library.locate(id)).dir));
  assert.deepEqual(steps.slice(0, 2), ['pause', 'resume']);
});
