import assert from 'node:assert/strict';
import { open, readdir, rename, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { isBeingWritten } from '../../../src/main/fileCalls.ts';
import { Library } from '../../../src/main/library/index.ts';
import { trashChapterFile } from '../../../src/main/library/trash.ts';
import type { BodyEntry } from '../../../src/shared/book/types.ts';
import type { StructureOp } from '../../../src/shared/library/types.ts';
import { chapter } from '../../shared/book/trees.ts';
import { bookshelf, copiesIn, type Files } from './shelf.ts';

/** A book "Tide" with the id "b1" whose chapters are named in `body`, with a text each. */
async function withBook(t: Parameters<typeof bookshelf>[0], body: object[], files: Files = {}) {
  const shelf = await bookshelf(t, { 'Tide/book.json': { id: 'b1', title: 'Tide', body }, ...files });
  return { ...shelf, files: () => readdir(shelf.at('Tide/chapters')) };
}

test('a chapter is added with its text, where it is asked for', async (t) => {
  const { library, read, json } = await withBook(t, [chapter('a'), chapter('b')]);
  const { created } = await library.structureOp('b1', {
    type: 'add',
    title: ' Chapter One ',
    anchorId: 'a',
    md: 'Hm.\r\n',
  });
  assert.ok(created?.type === 'chapter');
  assert.equal(created.file, `chapters/chapter-one--${created.id}.md`);
  assert.equal(await read(`Tide/${created.file}`), 'Hm.\n');
  const { body } = await json('Tide/book.json');
  assert.deepEqual(
    body.map(({ id }: { id: string }) => id),
    ['a', created.id, 'b'],
  );
  await assert.rejects(library.structureOp('b1', { type: 'turn' } as never), {
    code: 'BAD_OP',
    message: 'Unknown structure operation turn',
  });
});

test('a removed chapter goes to the recycle bin, but not a text that another entry names', async (t) => {
  const { library, files, bin } = await withBook(
    t,
    [chapter('a'), { ...chapter('b'), file: 'chapters\\A.md' }, { ...chapter('c'), file: 'book.json' }, chapter('d')],
    { 'Tide/chapters/a.md': 'A', 'Tide/chapters/d.md': 'D' },
  );
  for (const id of ['a', 'c', 'd']) await library.structureOp('b1', { type: 'remove', id });
  assert.deepEqual(await files(), ['a.md']);
  assert.deepEqual(await readdir(bin), ['d.md']);
});

test('a chapter that comes back from the recycle bin has the title and the place that it had', async (t) => {
  const ids = ['aaaaaaaaa1', 'bbbbbbbbb2', 'ccccccccc3', 'ddddddddd4'];
  const fileOf = (id: string) => `chapters/x--${id}.md`;
  const entries = ids.map((id, at) => ({
    id,
    title: ['Début', 'L’été à Genève', 'Fin', 'Après'][at],
    file: fileOf(id),
  }));
  const day = { type: 'part', id: 'p', title: 'Day', chapters: entries.slice(1, 3) };
  const inPart = 'Début, Day (L’été à Genève, Fin), Après';
  const loose = 'Début, L’été à Genève, Fin, Après';
  const cases: [removed: StructureOp[], then: string][] = [
    [ids.slice(0, 3).map((id) => ({ type: 'remove', id })), inPart],
    [[{ type: 'remove', id: 'p', keepChapters: false }], inPart],
    [
      [
        { type: 'remove', id: ids[2]! },
        { type: 'remove', id: 'p' },
      ],
      loose,
    ], // the part was dissolved, and stays so
  ];
  for (const [removed, then, oneByOne] of [...cases, [...cases[0]!, true] as const]) {
    const texts = Object.fromEntries(ids.map((id) => [`Tide/${fileOf(id)}`, id]));
    const { library, root, at, bin } = await withBook(t, [entries[0]!, day, entries[3]!], texts);
    for (const op of removed) await library.structureOp('b1', op);
    await library.uncopied.keepAll();
    const next = new Library({ getRoot: () => root });
    for (const [place, name] of (await readdir(bin)).sort().entries()) {
      await rename(join(bin, name), at(`Tide/chapters/${place ? '1700000000000-' : ''}${name}`)); // as `.deleted/` has it
      if (oneByOne) await next.openBook('b1');
    }
    await next.openBook('b1');
    const { body } = (await next.getBook('b1')).manifest;
    const titles = (list: BodyEntry[]): string =>
      list.map((one) => (one.type === 'part' ? `${one.title} (${titles(one.chapters)})` : one.title)).join(', ');
    assert.equal(titles(body), then);
  }
});

test('without a recycle bin, removed texts stay in the book’s own folder for them', async (t) => {
  const { library, at, put } = await bookshelf(t, {}, { moveToTrash: () => Promise.reject(new Error('none')) });
  await put({ 'Tide/a.md': 'one', 'Tide/chapters/a.md': 'two' });
  t.mock.method(Date, 'now', () => 1000);
  for (const file of ['a.md', 'chapters/a.md', 'gone.md', '.', '../Tide', ''])
    await trashChapterFile(library, at('Tide'), file);
  assert.deepEqual((await readdir(at('Tide/.deleted'))).sort(), ['1000-a.md', '1000-a.md (2)']);
});

test('a chapter’s file follows its title, and takes the place of no other', async (t) => {
  const { library, files, read } = await withBook(
    t,
    [chapter('a'), { ...chapter('b'), file: 'chapters/a.md' }, chapter('c')],
    {
      'Tide/chapters/a.md': 'A',
      'Tide/chapters/c.md': 'C',
      'Tide/chapters/the-end--c.md': 'of another program',
    },
  );
  await library.structureOp('b1', { type: 'update', id: 'a', title: 'New' });
  const { manifest } = await library.structureOp('b1', { type: 'update', id: 'c', title: 'The End' });
  assert.deepEqual(await files(), ['a.md', 'the-end--c-2.md', 'the-end--c.md']);
  assert.equal(await read('Tide/chapters/the-end--c-2.md'), 'C');
  const [a, , c] = manifest.body;
  assert.ok(a?.type === 'chapter' && c?.type === 'chapter');
  assert.deepEqual([a.title, a.file, c.file], ['New', 'chapters/a.md', 'chapters/the-end--c-2.md']);
});

test('a chapter that is read while its file gets another name reads with its text', async (t) => {
  const { library, files } = await withBook(t, [chapter('a')], { 'Tide/chapters/a.md': 'A' });
  const retitling = library.structureOp('b1', { type: 'update', id: 'a', title: 'New' });
  while ((await files()).includes('a.md'));
  assert.equal((await library.readChapter('b1', 'a')).md, 'A');
  await retitling;
});

test('a retitled chapter opens with its text, though the list of chapters cannot be written', async (t) => {
  t.mock.method(console, 'error', () => {});
  const { library } = await withBook(t, [chapter('a')], { 'Tide/chapters/a.md': 'A', 'Tide/_contents.md/x': '' });
  await library.structureOp('b1', { type: 'update', id: 'a', title: 'New' });
  assert.equal((await library.readChapter('b1', 'a')).md, 'A');
});

test('when the record cannot be stored, a retitled chapter keeps its file', async (t) => {
  const { library, files, json } = await withBook(t, [chapter('a')], { 'Tide/chapters/a.md': 'A' });
  await library.listBooks();
  const remember = library.selfWrites.set.bind(library.selfWrites);
  t.mock.method(library.selfWrites, 'set', (path: string, write: never) => {
    if (path.endsWith('book.json')) throw new Error('no room');
    return remember(path, write);
  });
  await assert.rejects(library.structureOp('b1', { type: 'update', id: 'a', title: 'New' }), { message: 'no room' });
  assert.deepEqual(await files(), ['a.md']);
  assert.equal((await json('Tide/book.json')).body[0].title, 'a');
});

test('chapter files of other programs are taken in when a book is opened, titled by their headings', async (t) => {
  const { library, read, json, files } = await withBook(t, [chapter('a')], {
    'Tide/chapters/a.md': 'A',
    'Tide/chapters/10-later.md': 'No heading.',
    'Tide/chapters/2.md': '\n\n## The *Storm* ##\n\nWind.\n',
    'Tide/chapters/guess.md': Buffer.from('# Caf\xe9 \xc3\xa9t\xc3\xa9\n\nText', 'latin1'),
    'Tide/chapters/CLAUDE.md': '',
    'Tide/chapters/_scratch.md': '',
  });
  const { adopted, unsure } = await library.openBook('b1');
  assert.deepEqual(
    adopted.map(({ title, file }) => [title, file]),
    [
      ['The *Storm* ##', 'chapters/2.md'],
      ['Later', 'chapters/10-later.md'],
      ['Guess', 'chapters/guess.md'],
    ],
  );
  assert.equal(await read('Tide/chapters/2.md'), 'Wind.\n');
  assert.deepEqual(unsure, [], 'a file changed this moment is left to the program that writes it');
  assert.equal((await json('Tide/book.json')).body.length, 4);
  assert.equal((await files()).length, 6);
  assert.deepEqual((await library.openBook('b1')).adopted, []);
});

test('a text that each of two computers takes in is one chapter', async (t) => {
  const ids = [];
  for (let computer = 0; computer < 2; computer++) {
    const { library } = await withBook(t, [chapter('a')], { 'Tide/chapters/a.md': 'A', 'Tide/chapters/new.md': 'New' });
    ids.push((await library.openBook('b1')).adopted.map(({ id }) => id));
  }
  assert.equal(ids[0]!.length, 1);
  assert.deepEqual(ids[0], ids[1]);
});

test('a file that a program writes in pieces is left alone until it is whole; its heading is kept', async (t) => {
  const { library, at, read } = await withBook(t, [chapter('a')], { 'Tide/chapters/a.md': 'Before.\n' });
  const files = [at('Tide/chapters/storm.md'), at('Tide/chapters/a.md')];
  const theirs = await Promise.all(files.map((file) => open(file, 'w')));
  for (const file of theirs) await file.write('# Storm\n');
  if (!(await isBeingWritten(files[0]!))) {
    await Promise.all(theirs.map((file) => file.close()));
    return t.skip('this system does not tell');
  }
  const { adopted, isUnfinished } = await library.adoptOrphans('b1');
  assert.deepEqual([adopted, isUnfinished], [[], true]);
  await assert.rejects(library.writeChapter('b1', 'a', 'Mine.', { base: '# Storm' }), { code: 'IN_USE' });

  for (const file of theirs) {
    await file.write('\nIt came at night.\n');
    await file.close();
  }
  const [storm] = (await library.adoptOrphans('b1')).adopted;
  assert.equal(storm?.title, 'Storm');
  assert.equal(await read('Tide/chapters/storm.md'), 'It came at night.\n');
  assert.equal(await read('Tide/chapters/a.md'), '# Storm\n\nIt came at night.\n');
  const [copy] = await copiesIn(at('Tide'));
  assert.equal(await read(`Tide/.versions/${copy}`), '# Storm\n\nIt came at night.\n');
});

test('a folder of Markdown files becomes a book whose chapters do not repeat their titles', async (t) => {
  const texts = {
    '1-the-keepers-daughter.md': '# The Keeper’s Daughter\r\n\r\nShe slept.\r\n',
    '2-буря.md': '## Буря\n\nIt came.\n',
    '3-ebb.md': '## Monday\n\nIt went.\n',
  };
  const put = Object.entries(texts).map(([name, text]) => [`Tide/chapters/${name}`, text]);
  const { library, at, json, read } = await bookshelf(t, Object.fromEntries(put));
  const [book] = (await library.listBooks()).active;
  await library.openBook(book!.id);
  const { body } = await json('Tide/book.json');
  assert.deepEqual(
    body.map(({ title }: { title: string }) => title),
    ['The Keeper’s Daughter', 'Буря', 'Ebb'],
  );
  const now = () => Promise.all(Object.keys(texts).map((name) => read(`Tide/chapters/${name}`)));
  assert.deepEqual(await now(), ['She slept.\n', 'It came.\n', texts['3-ebb.md']]);
  const copies = await Promise.all((await copiesIn(at('Tide'))).map((name) => read(`Tide/.versions/${name}`)));
  assert.deepEqual(copies.sort(), Object.values(texts).slice(0, 2).sort());

  // What the writer puts above a text of their own stays.
  await library.structureOp(book!.id, { type: 'update', id: body[2].id, title: 'Monday' });
  await library.openBook(book!.id);
  assert.equal((await library.readChapter(book!.id, body[2].id)).md, texts['3-ebb.md']);
});

test('a chapter whose renamed file the record does not know yet gets it back', async (t) => {
  const { library, json } = await withBook(t, [chapter('1234567890'), chapter('b1')], {
    'Tide/chapters/new-title--1234567890.md': '# A heading',
    'Tide/chapters/b1.md': 'B',
    'Tide/chapters/copy--b1.md': 'B',
  });
  const { adopted } = await library.openBook('b1');
  assert.deepEqual(
    adopted.map(({ file }) => file),
    ['chapters/copy--b1.md'],
  );
  const [first] = (await json('Tide/book.json')).body;
  assert.deepEqual([first.title, first.file], ['1234567890', 'chapters/new-title--1234567890.md']);
});

test('a chapter’s file is found whatever the letter case that the record lists it in', async (t) => {
  const { library } = await withBook(t, [{ ...chapter('a'), file: 'Chapters/Opening.md' }], {
    'Tide/chapters/opening.md': 'It began.',
  });
  assert.deepEqual((await library.openBook('b1')).adopted, []);
  assert.equal((await library.readChapter('b1', 'a')).md, 'It began.');
});

test('texts in an old format become UTF-8 when they are read for certain, and are kept as they were', async (t) => {
  const old = Buffer.from('Caf\xe9\r\n  ', 'latin1');
  const guess = Buffer.concat([old, Buffer.from('Café, été, déjà')]);
  const { library, read, at } = await withBook(t, ['a', 'b', 'c', 'd'].map(chapter), {
    'Tide/chapters/a.md': 'Café',
    'Tide/chapters/b.md': guess,
    'Tide/chapters/c.md': old,
    'Tide/chapters/d.md': old,
  });
  const earlier = new Date(Date.now() - 60_000);
  for (const name of ['a', 'b', 'c']) await utimes(at(`Tide/chapters/${name}.md`), earlier, earlier);
  const { converted, unsure } = await library.openBook('b1');
  assert.deepEqual(converted, [{ id: 'c', encoding: 'windows-1252', heading: 'Chapter 3: c' }]);
  assert.deepEqual(unsure, [{ id: 'b', encoding: 'mixed', heading: 'Chapter 2: b' }]);
  assert.equal(await read('Tide/chapters/c.md'), 'Café\r\n  ');
  const copies = await copiesIn(at('Tide'));
  assert.equal(copies.length, 1);
  assert.match(copies[0]!, /^c--.*--original-windows-1252\.md$/);
});
