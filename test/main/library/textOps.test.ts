import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { test } from 'node:test';
import { bookshelf, snapshot } from './shelf.ts';

const record = {
  id: 'b1',
  title: 'Tide',
  modified: '2020-01-01T00:00:00.000Z',
  body: [
    { id: 'c1', title: 'One', file: 'chapters/one.md' },
    { id: 'c2', title: 'Two', file: 'one.md' },
    { id: 'c3', title: 'Gone', file: 'gone.md' },
  ],
};
const chapters = (one: string | Buffer, two: string) => ({
  'Tide/book.json': record,
  'Tide/chapters/one.md': one,
  'Tide/one.md': two,
});

test('scene breaks of a book are counted and converted', async (t) => {
  const { library, read, at } = await bookshelf(t, chapters('A\n\n\\* \\* \\*\n\nB\n\n***\n', 'C\n'));
  const heading = 'Chapter 1: One';
  const found = { escaped: 1, standard: 1 };
  assert.deepEqual(await library.scanSceneBreaks('b1'), { ...found, chapters: [{ id: 'c1', heading, ...found }] });
  assert.deepEqual(await library.convertSceneBreaks('b1', 'toStandard'), { converted: 1, chapters: 1 });
  assert.equal(await read('Tide/chapters/one.md'), 'A\n\n* * *\n\nB\n\n***\n');
  const before = await snapshot(at('Tide'));
  assert.deepEqual(await library.convertSceneBreaks('b1', 'toStandard'), { converted: 0, chapters: 0 });
  assert.deepEqual(await snapshot(at('Tide')), before);
});

test('diary dates become headings, and both files of one name are backed up', async (t) => {
  const one = Buffer.from('Jan. 3\n\nCaf\xe9.\n', 'latin1');
  const { library, at, read } = await bookshelf(t, chapters(one, 'Jan. 4, 1974\n\nFriday.\n\nText.\n'));
  const scan = await library.scanDateEntries('b1');
  assert.deepEqual([scan.dates, scan.already, scan.repeats, scan.prompt], [2, 0, 1, true]);
  assert.deepEqual(scan.chapters[1], { ...scan.chapters[1], repeats: ['Friday.'], sample: 'Jan. 4, 1974' });

  const { backup, ...done } = await library.convertDateEntries('b1', { removeRepeats: true });
  assert.deepEqual(done, { headings: 2, removed: 1, chapters: 2 });
  assert.match(backup, /^\.backups\/\d{4}-\d\d-\d\d \d\d-\d\d-\d\d before diary dates$/);
  assert.deepEqual(await snapshot(at(`Tide/${backup}`)), {
    'chapters/one.md': one.toString('latin1'),
    'one.md': 'Jan. 4, 1974\n\nFriday.\n\nText.\n',
  });
  assert.match(await read('Tide/chapters/one.md'), /^## Jan\. 3\n\nCafé\.\n$/);
  assert.equal((await library.convertDateEntries('b1')).backup, '');
});

test('a conversion that stops names the chapter that it stopped at', async (t) => {
  const { library, at } = await bookshelf(t, chapters('Text.\n', 'Jan. 4\n\nText.\n'));
  await writeFile(at('Tide/.backups'), 'in the way');
  await assert.rejects(library.convertDateEntries('b1'), { message: /^“Chapter 2.*” could not be changed: / });
});

test('a conversion can be kept to some chapters, and the offer of it turned off', async (t) => {
  const { library, read, json } = await bookshelf(t, chapters('Jan. 3\n\nText.\n', 'Jan. 4\n\nText.\n'));
  assert.equal((await library.convertDateEntries('b1', { chapterIds: ['c2'] })).chapters, 1);
  assert.equal(await read('Tide/chapters/one.md'), 'Jan. 3\n\nText.\n');
  assert.deepEqual(await library.setDatePrompt('b1', false), { prompt: false });
  assert.equal((await library.scanDateEntries('b1')).prompt, false);
  assert.equal((await json('Tide/book.json')).modified, record.modified);
});
