import assert from 'node:assert/strict';
import { join, resolve } from 'node:path';
import { test } from 'node:test';
import {
  folderNameFor,
  slugify,
  titleFromFileName,
  uniqueFile,
  uniqueTarget,
} from '../../../src/main/library/names.ts';
import { chapterFile, pathInside } from '../../../src/main/library/paths.ts';
import { bookshelf } from './shelf.ts';

test('every title gets a folder name that every system takes', () => {
  const names: Record<string, string> = {
    '': 'Untitled Book',
    '...': 'Untitled Book',
    __: 'Untitled Book',
    'Tide: A Novel...': 'Tide A Novel',
    '  Two \u00a0 blanks ': 'Two blanks',
    con: 'con Book',
    _CON: 'CON Book',
    'Aux. A Novel': 'Aux Book. A Novel',
    'Lost+Found': 'Lost+Found Book', // a drive's own folder, which is never a book
    __Notes: 'Notes',
    '_ _Notes': 'Notes',
    [`${'a'.repeat(119)} b`]: 'a'.repeat(119),
    [`${'a'.repeat(119)}🌊`]: 'a'.repeat(119),
    ['海'.repeat(120)]: '海'.repeat(66), // Linux counts bytes
  };
  for (const [title, name] of Object.entries(names)) assert.equal(folderNameFor(title), name);
});

test('a file name gives a title', () => {
  const titles: Record<string, string> = {
    'chapters/02-the_storm.md': 'The Storm',
    '01 Opening.md': 'Opening',
    'the-end--a1b2c3d4e5-2.md': 'The End',
    'the-sailor’s-été.md': 'The Sailor’s Été',
    'e\u0301cole.md': 'E\u0301cole',
    '12.md': 'Untitled',
  };
  for (const [file, title] of Object.entries(titles)) assert.equal(titleFromFileName(file), title);
});

test('a free folder name counts on from the taken ones', async (t) => {
  const { root, at } = await bookshelf(t, { 'Tide/x': '', 'Tide (2)/x': '' });
  assert.equal(await uniqueTarget(root, 'Tide'), at('Tide (3)'));
  assert.equal(await uniqueTarget(root, 'Ebb'), at('Ebb'));
});

test('a stored path never leaves its folder', () => {
  const dir = resolve('/shelf/Tide');
  for (const inside of ['chapters/a.md', 'chapters\\a.md', 'x/../chapters/a.md', './chapters/a.md'])
    assert.equal(pathInside(dir, inside), join(dir, 'chapters', 'a.md'));
  const refused = [
    '',
    '.',
    '..',
    '../Ebb/a.md',
    'a/../..',
    '..\\Ebb',
    '/etc/passwd',
    'C:\\a.md',
    'c:a.md',
    '//host/share/a',
    '\\\\?\\C:\\a',
    'nul',
    'x/CON.md',
    'a\0.md',
  ];
  for (const path of refused) assert.equal(pathInside(dir, path), null, path);
});

test('the files of the program are no chapters', () => {
  const isChapter = (file: string) => chapterFile('/shelf/Tide', { cover: 'art/front.png' }, file) !== null;
  for (const file of ['chapters/a.md', 'a.md', 'notes.txt', 'cover.md', 'chapters/book.json'])
    assert.ok(isChapter(file), file);
  for (const file of [
    'Book.JSON',
    'book.json. ',
    'x/../_contents.md',
    'sources.json',
    'index.json',
    'cover.jpg',
    'Art/Front.png',
    'images/a.md',
    '.notes.json',
    'chapters/.a.md',
    '.versions/a.md',
  ])
    assert.ok(!isChapter(file), file);
});

test('chapter files get plain names that no other chapter has', () => {
  assert.equal(slugify('  Père & Fils: l’Été! '), 'pere-fils-l-ete');
  const taken = new Set(['chapters/ONE--a1.md']);
  const names = ['One', 'One', 'Ελένη'].map((title) => uniqueFile({ id: 'a1', title }, taken));
  assert.deepEqual(names, ['chapters/one--a1-2.md', 'chapters/one--a1-3.md', 'chapters/chapter--a1.md']);
  assert.match(uniqueFile({ id: '../../x', title: 'One' }, taken), /^chapters\/one--[0-9a-f]{10}\.md$/);
});
