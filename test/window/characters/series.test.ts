import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { SeriesDesk } from '../../../src/window/characters/series/seriesDesk.ts';
import {
  exampleLine,
  leaveSeriesMessage,
  sharedContentText,
} from '../../../src/window/characters/series/seriesTexts.ts';
import { person } from '../../main/characters/cast.ts';
import { type Files, putFiles } from '../../main/library/shelf.ts';
import { newProgram } from '../../main/program.ts';
import { requestsTo } from '../requestsTo.ts';

/** The series of a bookshelf, looked at for the book "Two", by a writer who gives these answers. */
async function openDesk(t: TestContext, files: Files, answers: (boolean | string | null)[] = []) {
  const program = await newProgram(t);
  await putFiles(program.library.root(), files);
  const told: string[] = [];
  const answer = async ({ title }: { title: string }) => {
    told.push(title);
    return answers.shift() as never;
  };
  const desk = new SeriesDesk({
    bookId: 'two',
    request: requestsTo(program),
    dialogs: { confirm: answer, prompt: answer },
    toast: (message) => {
      told.push(message);
      return '';
    },
    onChanged: async () => {},
  });
  await desk.load();
  const books = () => desk.getView().series.map(({ name, books }) => [name, ...books.map(({ title }) => title)]);
  return { desk, books, told };
}

const book = (title: string, record: object = {}) => ({
  [`${title}/book.json`]: { id: title.toLowerCase(), title, ...record },
});
const typed = (title: string, seriesNumber = '') => book(title, { series: 'The Wars', seriesNumber });
const series = (name: string, titles: string[], record: object = {}) => ({
  [`_Series/${name}/series.json`]: {
    ...{ id: name.toLowerCase(), name, books: titles.map((title) => ({ id: title.toLowerCase(), title })) },
    ...record,
  },
});

test('a series that was typed in the details of books takes them in by number, those without one last', async (t) => {
  const { desk, books } = await openDesk(t, {
    ...{ ...typed('Zero'), ...typed('Ten', '10'), ...typed('Two', '2'), ...typed('Half', '1.5'), ...book('Other') },
  });
  assert.ok(await desk.placeBook({ kind: 'suggested', name: 'The Wars' }));
  assert.deepEqual(books(), [['The Wars', 'Half', 'Two', 'Ten', 'Zero']]);
  assert.equal(desk.selected?.name, 'The Wars');
});

test('a book changes its series only when the writer lets it go', async (t) => {
  const files = { ...book('One'), ...book('Two'), ...series('Ebb', ['One', 'Two']), ...series('Flow', []) };
  const { desk, books, told } = await openDesk(t, files, [false, null, 'Flow', true]);
  const before = [['Ebb', 'One', 'Two'], ['Flow']];
  await desk.placeBook({ kind: 'series', id: 'ebb' }); // it is there
  await desk.placeBook({ kind: 'series', id: 'flow' });
  await desk.placeBook({ kind: 'new' });
  assert.deepEqual([told.splice(0), books()], [['Take “Two” out of Ebb?', 'New series'], before]);

  assert.equal(await desk.placeBook({ kind: 'new' }), false, 'the name is taken');
  assert.deepEqual(books(), [['Ebb', 'One'], ['Flow']]);
  assert.deepEqual(told.splice(2), ['A series named "Flow" already exists.']);
  await desk.placeBook({ kind: 'series', id: 'flow' });
  assert.deepEqual(books(), [
    ['Ebb', 'One'],
    ['Flow', 'Two'],
  ]);
});

test('changes that follow each other quickly each begin with what the one before has left', async (t) => {
  const titles = ['One', 'Two', 'Three'];
  const { desk, books, told } = await openDesk(t, {
    ...Object.assign({}, ...titles.map((title) => book(title))),
    ...series('Ebb', titles),
  });
  const refused = desk.setNumber('two', 'x');
  void desk.move('three', -1);
  void desk.move('three', -1);
  void desk.move('three', -1);
  assert.ok(await desk.settled());
  assert.equal(await refused, false);
  assert.deepEqual(books(), [['Ebb', 'Three', 'One', 'Two']]);
  assert.deepEqual(told, ['The number in the series must be a number, such as 2 or 2.5.']);
});

test('books with characters of their own are reviewed one after the other, and no more once one review is cancelled', async (t) => {
  const files = {
    ...{ ...book('One'), ...book('Two'), ...book('Three'), ...book('Four') },
    ...{ 'One/characters/ann.md': person('ann', 'Ann'), 'Three/notes/pov.md': 'Ann tells it.\n' },
    ...{ 'Four/characters/ann.md': person('ann', 'Ann') },
    ...series('Ebb', ['One', 'Two', 'Three']),
  };
  const { desk, books } = await openDesk(t, files, [true]);
  const merges = () => desk.getView().merges.map(({ bookId }) => bookId);
  await desk.share('characters');
  assert.deepEqual(merges(), ['one', 'three']);
  await desk.finishMerge();
  assert.deepEqual(merges(), ['three']);
  await desk.addBook('four');
  assert.deepEqual(merges(), ['three', 'four']);
  const slow = desk.setNumbering({ word: 'Volume' });
  desk.cancelMerges();
  desk.merge('three'); // a change that takes its time swallows no press
  await slow;
  assert.deepEqual([merges(), books()], [['three'], [['Ebb', 'One', 'Two', 'Three']]]);
});

test('the writer reads what a series shares before it is deleted, or left by a book', () => {
  const contents = [
    [3, true, 12, '3 characters, its notes pages and 12 dictionary words'],
    [1, false, 1, '1 character and 1 dictionary word'],
    [0, true, 0, 'its notes pages'],
    [0, false, 0, ''],
  ] as const;
  for (const [characters, notes, words, text] of contents)
    assert.equal(sharedContentText({ shared: { characters, notes, words } }), text);

  const leaving = [
    [
      true,
      true,
      /shared characters and dictionary\. .* no characters and an empty spell-check dictionary of its own\./,
    ],
    [true, false, /shared characters\. .* with no characters of its own\. What the shared entries say/],
    [false, true, /shared dictionary\. .* with an empty spell-check dictionary of its own\./],
    [false, false, /^The book itself isn’t changed/],
  ] as const;
  for (const [sharedCharacters, sharedDictionary, text] of leaving)
    assert.match(leaveSeriesMessage({ sharedCharacters, sharedDictionary }, 'One'), text);
});

test('the example of a series line is of its first book with a number', () => {
  const numbering = { word: 'Vol.', numerals: 'roman', order: 'numberFirst' } as const;
  const line = (...numbers: string[]) =>
    exampleLine({ name: 'Ebb', numbering, books: numbers.map((number) => ({ number })) as never });
  assert.deepEqual([line(), line('', '4', '1')], ['Vol. II of Ebb', 'Vol. IV of Ebb']);
});
