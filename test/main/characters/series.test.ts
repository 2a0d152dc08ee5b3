import assert from 'node:assert/strict';
import { mkdir, readdir, rm, stat, utimes } from 'node:fs/promises';
import { test } from 'node:test';
import { copiesIn } from '../library/shelf.ts';
import { bookSet, person, SERIES, shelfWithSeries } from './cast.ts';

test('a book uses the cast of the series that lists it, until it has one of its own', async (t) => {
  const { library, at, put, json } = await shelfWithSeries(t);
  const { characters } = library;
  assert.deepEqual(await characters.scopeForBook('one'), SERIES);
  await put({ 'One/notes/pov.md': 'Ann' });
  assert.deepEqual(await characters.scopeForBook('one'), bookSet('one'));

  await put({ 'Two/book.json': { id: 'two', title: 'Two', seriesId: 'gone', modified: '2026-01-01T00:00:00.000Z' } });
  const then = new Date('2026-01-01T00:00:00.000Z');
  await utimes(at('Two/book.json'), then, then);
  assert.deepEqual(await characters.scopeForBook('two'), bookSet('two'));
  const { seriesId, modified } = await json('Two/book.json');
  assert.deepEqual([seriesId, modified], [undefined, then.toISOString()]);
  const { mtimeMs } = await stat(at('Two/book.json'));
  assert.ok(mtimeMs < then.getTime() + 60_000, 'a sync service may still bring what the writer changed elsewhere');
});

test('a series that cannot be read for a moment keeps its books', async (t) => {
  const { library, at, put, read } = await shelfWithSeries(t);
  const record = await read('One/book.json');
  const series = await read('_Series/Tides/series.json');
  await put({ '_Series/Tides/series.json': series.slice(0, 40) });
  await assert.rejects(library.characters.scopeForBook('one'), { code: 'BAD_SERIES' });
  await assert.rejects(library.characters.getSet(SERIES), { code: 'BAD_SERIES' }, 'it is not taken for deleted');
  await rm(at('_Series/Tides/series.json'));
  await put({ '_Series/Tides/characters/ann.md': person('ann', 'Ann') });
  await assert.rejects(library.characters.scopeForBook('one'), { code: 'BAD_SERIES' }, 'its people are still there');
  await mkdir(at('_Series/Tides/series.json'));
  await assert.rejects(library.characters.scopeForBook('one'));
  assert.equal(await read('One/book.json'), record);
});

test('a copy of a series beside it does not take its place', async (t) => {
  const old = { id: 'tides', name: 'Tides', books: [{ id: 'two', title: 'Two' }], sharedCharacters: true };
  const { library, json } = await shelfWithSeries(t, {
    '_Series/Backup of Tides/series.json': { ...old, modified: '2027-01-01T00:00:00.000Z' },
    '_Series/Backup of Tides/characters/ann.md': person('ann', 'Ann'),
  });
  const { characters } = library;
  assert.deepEqual(await characters.scopeForBook('two'), bookSet('two'), 'only the copy lists it');
  assert.deepEqual((await characters.getSet(SERIES)).characters, []);
  await characters.setNumbering('tides', { word: 'Volume' });
  assert.equal((await json('_Series/Tides/series.json')).numbering.word, 'Volume');
  assert.equal((await characters.listSeries()).length, 1);
});

test('an older file of a series is read in the language of its books, and merged with', async (t) => {
  const latin = Buffer.from(person('anna', 'Anna', { Background: '....' }), 'latin1');
  latin.set([0xc0, 0xed, 0xed, 0xe0], latin.indexOf('Anna')); // "Анна" in Windows-1251
  latin.set([0xcc, 0xee, 0xf0, 0xe5], latin.indexOf('....')); // "Море"
  const { library, read } = await shelfWithSeries(t, {
    'One/book.json': { id: 'one', title: 'One', language: 'ru', seriesId: 'tides', series: 'Tides' },
    '_Series/Tides/characters/anna.md': latin,
    'Two/characters/anna.md': person('anna', 'Анна', { Quirks: 'Поёт.' }),
  });
  const { characters } = await library.characters.getSet(SERIES);
  assert.deepEqual(
    characters.map(({ name }) => name),
    ['Анна'],
  );
  await library.characters.mergeBook('two', 'tides');
  assert.equal(
    await read('_Series/Tides/characters/anna.md'),
    person('anna', 'Анна', { Background: 'Море', Quirks: 'Поёт.' }),
  );
});

test('an entry of a shared cast that a crash cut off is kept when a book of the series is opened', async (t) => {
  const unsaved = '_Series/Tides/characters/ann.md.77-1.tmp';
  const { library, at, read } = await shelfWithSeries(t, { [unsaved]: 'Ann hums.\n' });
  const before = new Date(Date.now() - 120_000);
  await utimes(at(unsaved), before, before);
  await library.openBook('one');
  assert.deepEqual(await readdir(at('_Series/Tides/characters')), ['.versions']);
  const [kept] = await copiesIn(at('_Series/Tides/characters'));
  assert.equal(await read(`_Series/Tides/characters/.versions/${kept}`), 'Ann hums.\n');
});

test("what a series' record cannot hold is kept beside it", async (t) => {
  const { library, at, read } = await shelfWithSeries(t, {}, { books: ['one', 'two'] });
  const record = await read('_Series/Tides/series.json');
  await library.characters.setNumbering('tides', { word: 'Volume' });
  const [copy] = await copiesIn(at('_Series/Tides'));
  assert.equal(await read(`_Series/Tides/.versions/${copy}`), record);
});

test('books join a series and leave it, and both sides of the link say so', async (t) => {
  const { library, json } = await shelfWithSeries(t, {
    'Two/characters/ann.md': person('ann', 'Ann'),
    'One/.spelling.json': { dictionary: ['kelpie'] },
  });
  const { characters } = library;
  await assert.rejects(characters.addBookToSeries('two', 'tides', { number: 'x' }), { code: 'BAD_NUMBER' });
  await assert.rejects(characters.addBookToSeries('two', 'tides'), { code: 'NEEDS_MERGE' });
  assert.equal((await json('_Series/Tides/series.json')).books.length, 1);
  await characters.deleteCharacter(bookSet('two'), 'ann');
  await characters.addBookToSeries('two', 'tides', { number: ' 0.5 ', position: -3 });
  const { series, seriesNumber, seriesId } = await json('Two/book.json');
  assert.deepEqual([series, seriesNumber, seriesId], ['Tides', '0.5', 'tides']);
  assert.deepEqual(await characters.share('tides', { dictionary: true }).then(({ books }) => books), ['one']);
  assert.deepEqual(await characters.sharedDictionaryOf('one').then((found) => found?.name), 'Tides');
  await assert.rejects(characters.setBookOrder('tides', ['one', 'one']), { code: 'BAD_ORDER' });
  await assert.rejects(characters.deleteSeries('tides'), { code: 'NOT_EMPTY' });

  await library.renameBook('two', 'Too');
  await characters.removeBookFromSeries('two', 'tides');
  const left = await json('_Series/Tides/series.json');
  assert.deepEqual([left.books, left.formerTitles], [[{ id: 'one', title: 'One' }], ['Too']]);
  const { books } = await characters.addBookToSeries('two', 'tides');
  assert.equal(books.at(-1)?.title, 'Too');
  assert.deepEqual((await json('_Series/Tides/series.json')).formerTitles, []);
});

test('a book whose record disagrees with the lists of the series gets it right again', async (t) => {
  const list = (id: string) => ({ id, name: id, books: [{ id: 'two', title: 'Two' }], sharedCharacters: true });
  const { library, put, json } = await shelfWithSeries(t, {
    'One/book.json': { id: 'one', title: 'One', series: '', seriesNumber: '' }, // leaving was cut short
    'Two/book.json': { id: 'two', title: 'Two', seriesId: 'wars', series: 'wars', seriesNumber: '2' },
    '_Series/arts/series.json': list('arts'),
    '_Series/wars/series.json': list('wars'),
  });
  const { characters } = library;
  assert.deepEqual(await characters.scopeForBook('one'), SERIES);
  assert.equal((await json('One/book.json')).series, 'Tides');
  await put({ '_Series/Tides/series.json': { ...(await json('_Series/Tides/series.json')), name: 'Deep Tides' } });
  await characters.scopeForBook('one');
  assert.equal((await json('One/book.json')).series, 'Deep Tides', 'a rename was cut short');

  await characters.removeBookFromSeries('two', 'arts');
  const { seriesId, series, seriesNumber } = await json('Two/book.json');
  assert.deepEqual([seriesId, series, seriesNumber], ['wars', 'wars', '2']);
  assert.deepEqual((await json('_Series/arts/series.json')).books, []);
});

test('a rename that was cut short goes on when it is asked for again', async (t) => {
  let isStuck = true;
  const { library, at, json } = await shelfWithSeries(t);
  const { characters } = library;
  const move = library.host;
  t.mock.method(move, 'pauseWatcher', async () => {
    if (isStuck) throw new Error('stuck');
  });
  await assert.rejects(characters.renameSeries('tides', 'Deep Tides'));
  assert.deepEqual(await readdir(at('_Series')), ['Tides']);
  isStuck = false;
  assert.deepEqual((await characters.renameSeries('tides', 'Deep Tides')).failed, []);
  assert.deepEqual(await readdir(at('_Series')), ['Deep Tides']);
  assert.equal((await json('One/book.json')).series, 'Deep Tides');
  await assert.rejects(characters.createSeries('deep tides'), { code: 'EXISTS' });
  await characters.renameSeries('tides', 'DEEP TIDES');
  assert.deepEqual(await readdir(at('_Series')), ['Deep Tides']);
});

test('series names typed on books are suggested', async (t) => {
  const { library } = await shelfWithSeries(t, {
    'Two/book.json': { id: 'two', title: 'Two', series: 'The Wars', seriesNumber: '2' },
    'Three/book.json': { id: 'three', title: 'Three', series: ' tides' },
  });
  assert.deepEqual(await library.characters.suggestedSeries(), [
    { name: 'The Wars', books: [{ id: 'two', title: 'Two', number: '2' }] },
  ]);
});
