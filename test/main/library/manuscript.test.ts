import assert from 'node:assert/strict';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { chapter } from '../../shared/book/trees.ts';
import { bookshelf, snapshot } from './shelf.ts';

const book = {
  'Tide/book.json': {
    id: 'b1',
    title: 'Tide',
    author: 'Ada',
    cover: 'images/cover.png',
    pinned: 'x',
    body: [chapter('a'), { ...chapter('b'), file: 'b.md' }],
  },
  'Tide/chapters/a.md': 'Old A',
  'Tide/b.md': 'Old B',
  'Tide/images/cover.png': 'cover',
  'Tide/images/map.png': 'map',
  'Tide/.notes.json': {},
  'Tide/.spelling.json': { dictionary: ['Ebb'] },
  'Tide/.versions/a.md': 'older',
};
const structure = { body: [{ title: 'New', md: 'New words here.' }] };

test('a new manuscript takes the place of all that belongs to the old one', async (t) => {
  const { library, at, bin, json } = await bookshelf(t, book);
  const { manifest, archived } = await library.replaceManuscript('b1', {
    structure,
    files: new Map(['cover', 'ship'].map((name) => [`images/${name}.png`, Buffer.from(name)])),
    archiveTitle: 'Tide 1',
    patch: { title: 'Ebb', edition: ' 2 ' },
  });
  const [first] = manifest.body;
  const file = first?.type === 'chapter' ? first.file : '';
  const now = await snapshot(at('Ebb'));
  assert.deepEqual(Object.keys(now), [
    ...['.spelling.json', '_contents.md', 'book.json', file],
    ...['images/cover.png', 'images/ship.png'],
  ]);
  assert.equal(now[file], 'New words here.\n');
  const stored = await json('Ebb/book.json');
  assert.deepEqual([stored.id, stored.title, stored.author, stored.edition], ['b1', 'Ebb', 'Ada', '2']);
  assert.equal((await json('Ebb/.stats.json')).start, 3);

  const [old] = await readdir(bin);
  assert.deepEqual(Object.keys(await snapshot(join(bin, old!))), [
    '.notes.json',
    '.versions/a.md',
    'b.md',
    'chapters/a.md',
    'images/map.png',
  ]);
  const copy = await json('_Archive/Tide 1/book.json');
  assert.deepEqual([copy.id, copy.title, copy.pinned, copy.body.length], [archived, 'Tide 1', undefined, 2]);
});

test('a replacement that is refused changes nothing', async (t) => {
  const { library, root, put } = await bookshelf(t, book);
  await put({ 'Ebb/x': '' });
  await library.updateMeta('b1', { author: 'Bea' });
  const before = await snapshot(root);
  const refused = [
    [{ structure: { body: [] } }, 'EMPTY'],
    [{ structure, patch: { title: 'Ebb' } }, 'EXISTS'],
    [{ structure, patch: { pcnLast: '99' } }, 'BAD_PCN'],
    [{ structure, patch: { author: 'Cy' }, base: { author: 'Ada' } }, 'DETAILS_CHANGED'],
  ] as const;
  for (const [manuscript, code] of refused)
    await assert.rejects(library.replaceManuscript('b1', { archiveTitle: 'Copy', ...manuscript } as never), { code });
  assert.deepEqual(await snapshot(root), before);
});

test('a replacement that fails at its last step puts all back, beside what was kept meanwhile', async (t) => {
  const { library, at } = await bookshelf(t, {
    ...book,
    'Tide/book.json': { ...book['Tide/book.json'], contributors: ['of another form'] },
  });
  await library.listBooks();
  const before = await snapshot(at('Tide'));
  const { set } = library.selfWrites;
  library.selfWrites.set = (path, write) => {
    if (path === at('Tide/book.json')) throw Object.assign(new Error('The disk is full.'), { code: 'ENOSPC' });
    return set.call(library.selfWrites, path, write);
  };
  await assert.rejects(library.replaceManuscript('b1', { structure }), /\(ENOSPC\).* The book was left as it was\.$/);
  const after = Object.entries(await snapshot(at('Tide')));
  const isCopyOfRecord = ([path]: [string, string]) => /^\.versions\/book--.*--original\.md$/.test(path);
  assert.deepEqual(Object.fromEntries(after.filter((file) => !isCopyOfRecord(file))), before);
});

test('a replacement that was cut off is settled when the program starts again', async (t) => {
  const { library, at, put, read } = await bookshelf(t, book);
  const pictures = { 'images/map.png': 'map' };
  const files = { 'chapters/a.md': 'Old A', 'b.md': 'Old B', ...pictures, '.notes.json': '{}', '.versions/a.md': 'x' };
  const replaced = 'Tide/.manuscript-replaced-20260101-000000-000Z';
  for (const [path, text] of Object.entries(files)) {
    await put({ [`${replaced}/${path}`]: text });
    await rm(at(`Tide/${path}`));
  }
  await put({ 'Tide/chapters/new--c1.md': 'New, and not listed yet', 'Tide/.versions/book.md': 'Kept meanwhile' });
  await library.listBooks();
  for (const [path, text] of Object.entries(files)) assert.equal(await read(`Tide/${path}`), text);
  assert.deepEqual(await readdir(at('Tide/chapters')), ['a.md']);

  await put({
    'Ebb/book.json': { id: 'b2', body: [chapter('n')] },
    'Ebb/chapters/n.md': 'New',
    [`Ebb/${replaced.slice(5)}/chapters/a.md`]: 'Old',
  });
  await library.listBooks();
  assert.deepEqual(Object.keys(await snapshot(at('Ebb/chapters'))), ['n.md']);
  assert.deepEqual(
    (await readdir(at('Ebb'))).filter((name) => name.startsWith('.man')),
    [],
  );
});

test('old texts that went back only in part after a failure are joined by the others, not replaced', async (t) => {
  const { library, at } = await bookshelf(t, {
    ...book,
    'Tide/book.json': { ...book['Tide/book.json'], body: ['a', 'c'].map(chapter) },
    'Tide/.manuscript-replaced-20260101-000000-000Z/chapters/c.md': 'Old C',
  });
  await library.listBooks();
  assert.deepEqual(await snapshot(at('Tide/chapters')), { 'a.md': 'Old A', 'c.md': 'Old C' });
});
