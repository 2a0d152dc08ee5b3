import assert from 'node:assert/strict';
import { readdir, stat } from 'node:fs/promises';
import { test } from 'node:test';
import { parseBundle } from '../../../src/shared/characters/reply/index.ts';
import { bookSet, person, SERIES, shelfWithSeries } from './cast.ts';

const folderOf = (at: (path: string) => string, set: string) => readdir(at(`${set}/prompts`)).catch(() => null);

test('a cast gets its prompt files when it is opened, and they follow the set', async (t) => {
  const { library, at, read, put } = await shelfWithSeries(t);
  const { characters } = library;
  await characters.writePrompts(SERIES, { onlyIfThere: true });
  assert.equal(await folderOf(at, '_Series/Tides'), null);
  await characters.writePrompts(SERIES);
  assert.equal((await folderOf(at, '_Series/Tides'))?.length, 4);
  const file = '_Series/Tides/prompts/characters-generate.md';
  const { ino } = await stat(at(file));
  await characters.writePrompts(SERIES, { onlyIfThere: true });
  assert.equal((await stat(at(file))).ino, ino);
  await library.renameBook('one', 'Uno');
  await characters.writePrompts(SERIES, { onlyIfThere: true });
  assert.match(await read(file), /\*Uno\*: "Uno\/"/);

  await characters.writePrompts(bookSet('two'));
  await put({ 'Two/prompts/mine.md': 'x' });
  await characters.addBookToSeries('two', 'tides');
  assert.deepEqual(await folderOf(at, 'Two'), ['mine.md']);
});

const NOVEL = {
  'One/book.json': {
    id: 'one',
    title: 'One',
    author: 'A. Lee',
    front: [{ id: 'f', type: 'chapter', title: 'Map', file: 'map.md' }],
    body: [
      { id: 'a', type: 'chapter', title: '', file: 'a.md' },
      { id: 'b', type: 'chapter', title: 'Sea', file: 'b.md' },
    ],
    back: [],
  },
  'One/map.md': '![Map](images/map.png)\n',
  'One/a.md': 'One.\n\n![Boat](images/boat (1).png)\n\nTwo.\n\n![Sea](sea.png) and text (kept)\n',
  'One/b.md': 'Three.\n',
};

test('a chat AI gets the entries, then the chapters with text', async (t) => {
  const { library } = await shelfWithSeries(t, {
    ...NOVEL,
    '_Series/Tides/characters/ann.md': person('ann', 'Ann'),
  });
  const { characters } = library;
  assert.deepEqual(await characters.aiChapters(SERIES, 'one'), [
    { id: 'f', heading: 'Map', words: 0 },
    { id: 'a', heading: 'Chapter 1', words: 6 },
    { id: 'b', heading: 'Chapter 2: Sea', words: 1 },
  ]);
  const whole = await characters.aiUpload(SERIES, { bookId: 'one', job: 'update' });
  const manuscript =
    'THE MANUSCRIPT OF One, BY A. Lee\n\n# Chapter 1\n\nOne.\n\nTwo.\n\n![Sea](sea.png) and text (kept)\n\n# Chapter 2: Sea\n\nThree.\n';
  assert.ok(whole.text.startsWith('CHARACTER ENTRIES ALREADY IN THE DATABASE: 1\n\n=== characters/ann.md ===\n---\n'));
  assert.ok(whole.text.endsWith(`\n=== end ===\n\n${manuscript}`));
  assert.deepEqual(parseBundle(whole.text), [{ path: 'characters/ann.md', text: person('ann', 'Ann') }]);
  assert.deepEqual([whole.upload, whole.entries], ['One - for AI.txt', 1]);
  assert.match(whole.prompt, /^Please update/);

  const one = await characters.aiUpload(SERIES, { bookId: 'one', from: 'b', to: 'b', upload: 'my.txt' });
  assert.match(one.text, /BY A\. Lee \(only Chapter 2: Sea\)\n/);
  assert.match(one.prompt, /`my\.txt` holds/);
  const refused: [object, string][] = [
    [{ bookId: 'one', from: 'b', to: 'a' }, 'BAD_RANGE'],
    [{ bookId: 'one', from: 'x' }, 'BAD_RANGE'],
    [{ bookId: 'one', from: 'f', to: 'f' }, 'EMPTY'],
    [{ bookId: 'two' }, 'NOT_FOUND'],
  ];
  for (const [request, code] of refused)
    await assert.rejects(characters.aiUpload(SERIES, request as { bookId: string }), { code });
});

test('a chapter that cannot be read keeps the book from being sent in part', async (t) => {
  const { 'One/b.md': _missing, ...files } = NOVEL;
  const { library } = await shelfWithSeries(t, files);
  await assert.rejects(library.characters.aiUpload(SERIES, { bookId: 'one' }), { code: 'UNREAD', message: /“Sea”/ });
});
