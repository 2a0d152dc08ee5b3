import assert from 'node:assert/strict';
import { readdir, utimes } from 'node:fs/promises';
import { test } from 'node:test';
import { Library } from '../../../src/main/library/index.ts';
import { chapter } from '../../shared/book/trees.ts';
import { bookshelf } from './shelf.ts';

const note = (id: string, resolved = false) => ({ id, text: '', resolved });
const book = (id: string, more: object = {}) => ({ id, title: id, modified: '2020-01-01T00:00:00.000Z', ...more });

test('a card shows what the bookshelf needs of a book', async (t) => {
  const { library, at } = await bookshelf(t, {
    'Tide/book.json': book('b1', { front: [chapter('f')], body: [chapter('a'), chapter('b')], cover: 'cover.jpg' }),
    'Tide/chapters/f.md': 'One two.',
    'Tide/chapters/a.md': 'Three *four* five.',
    'Tide/cover.jpg': 'x',
    'Tide/.notes.json': { a: [note('1'), note('2', true)], gone: [note('3')] },
    '_Archive/Ebb/book.json': book('b2', { body: [chapter('a')] }),
  });
  const time = new Date('2021-02-03T04:05:06.789Z');
  await utimes(at('Tide/chapters/f.md'), time, time);
  await utimes(at('Tide/chapters/a.md'), time, time);
  await utimes(at('Tide/cover.jpg'), time, time);
  await library.setLastChapter('b1', 'a');
  const { active, archived } = await library.listBooks();
  const card = active[0]!;
  assert.ok(!card.broken);
  const { words, chapters, matterPages, modified, coverRev, openNotes, lastChapter } = card;
  assert.deepEqual(
    { words, chapters, matterPages, modified, coverRev, openNotes, lastChapter },
    {
      words: 5,
      chapters: 2,
      matterPages: 1,
      modified: time.toISOString(),
      coverRev: time.getTime(),
      openNotes: 2,
      lastChapter: { id: 'a', heading: 'Chapter 1: a' },
    },
  );
  assert.equal(archived[0]?.id, 'b2');
  assert.ok(!(await readdir(at('_Archive/Ebb'))).includes('.stats.json'), 'an archived book is only read');
  assert.deepEqual((await library.getBook('b1')).missing, ['b']);
});

test('the book changed last comes first, but for a copy that only differs in its folder’s name', async (t) => {
  const of = (id: string, month: number, more: object = {}) =>
    book(id, {
      title: 'Tide',
      author: 'Ada',
      modified: `2099-0${month}-01T00:00:00.000Z`,
      body: [chapter('a')],
      ...more,
    });
  const { library } = await bookshelf(t, {
    'Tide - Copy/book.json': of('copy', 5),
    'Salt/book.json': of('salt', 4, { title: 'Salt' }),
    'Old tide/book.json': of('other', 3, { author: 'Eve' }),
    'Tide/book.json': of('tide', 1),
    ...Object.fromEntries(['Tide - Copy', 'Salt', 'Old tide', 'Tide'].map((name) => [`${name}/chapters/a.md`, 'One.'])),
  });
  const order = async () => (await library.listBooks()).active.map(({ id }) => id).join(' ');
  assert.equal(await order(), 'tide salt other copy');
  await library.writeChapter('copy', 'a', 'One more.');
  assert.equal(await order(), 'copy salt other tide');
});

test('a record without dates does not make its book the latest', async (t) => {
  const { library, at, json } = await bookshelf(t, {
    'Tide/book.json': { title: 'Tide', body: [chapter('a')] }, // no id either: it is written back
    'Tide/chapters/a.md': 'One two.',
    'Ebb/book.json': book('b2', { modified: '2022-01-01T00:00:00.000Z' }),
  });
  const time = new Date('2021-02-03T04:05:06.789Z');
  await utimes(at('Tide/chapters/a.md'), time, time);
  for (const look of ['first', 'second'])
    assert.deepEqual(
      (await library.listBooks()).active.map((card) => !card.broken && [card.title, card.modified]),
      [
        ['b2', '2022-01-01T00:00:00.000Z'],
        ['Tide', time.toISOString()],
      ],
      look,
    );
  assert.ok((await json('Tide/book.json')).id);
});

test('a chapter counts anew when its file changes, and the files of the program never count', async (t) => {
  const { library, put } = await bookshelf(t, {
    'Tide/book.json': book('b1', { body: [chapter('a'), { ...chapter('b'), file: 'book.json' }] }),
    'Tide/chapters/a.md': 'One two.',
  });
  assert.deepEqual((await library.getBook('b1')).words, { a: 2, b: 0 });
  await put({ 'Tide/chapters/a.md': 'One two three.' });
  assert.deepEqual((await library.getBook('b1')).words, { a: 3, b: 0 });
});

test('a later run of the program reads only the chapters that have changed', async (t) => {
  const texts = Array.from({ length: 200 }, (_, n) => [`Tide/${n}.md`, 'One two.']);
  const { library, put, at, root } = await bookshelf(t, Object.fromEntries(texts), { userData: () => at('../bin') });
  const wordsOf = async (shelf: Library) => (await shelf.listBooks()).active.map((card) => !card.broken && card.words);
  const time = new Date('2021-02-03T04:05:06.789Z');
  await utimes(at('Tide/1.md'), time, time);
  assert.deepEqual(await wordsOf(library), [400]);

  await put({ 'Tide/1.md': 'Unread..', 'Tide/2.md': 'One two three.' });
  await utimes(at('Tide/1.md'), time, time); // as if it had not changed, which shows that nobody looks into it
  assert.deepEqual(await wordsOf(new Library({ getRoot: () => root, userData: () => at('../bin') })), [401]);
});

test('pinning is no change of the book', async (t) => {
  const { library, json } = await bookshelf(t, { 'Tide/book.json': book('b1') });
  const { pinned } = await library.setPinned('b1', true);
  assert.deepEqual(await json('Tide/book.json').then((m) => [m.pinned, m.modified]), [pinned, book('b1').modified]);
  assert.deepEqual(await library.setPinned('b1', false), { pinned: '' });
  assert.equal('pinned' in (await json('Tide/book.json')), false);
});

test('the words of a day are counted from its first save on, or from the first look at it', async (t) => {
  const { library } = await bookshelf(t, {
    'Tide/book.json': book('b1', { body: [chapter('a')] }),
    'Tide/chapters/a.md': 'One two.',
  });
  const shown = async () => {
    const [card] = (await library.listBooks()).active;
    return card && !card.broken && card.todayWords;
  };
  const days: [text: string, words: number][] = [
    ['One two three.', 0], // nobody has looked at the book yet
    ['One two three four five.', 2],
    ['One two.', 0],
    ['One two three.', 1],
  ];
  t.mock.timers.enable({ apis: ['Date'] });
  for (const [day, [text, words]] of days.entries()) {
    t.mock.timers.setTime(Date.UTC(2027, 0, 10 + day, 12));
    await library.writeChapter('b1', 'a', text);
    assert.equal(await shown(), words, text);
  }
  t.mock.timers.setTime(Date.UTC(2027, 0, 20, 12));
  await library.structureOp('b1', { type: 'add', title: 'Second half', md: 'Two three.' });
  await library.writeChapter('b1', 'a', 'One, and more.');
  assert.equal(await shown(), 2, 'a chapter that is divided adds no words');
});
