import assert from 'node:assert/strict';
import fs from 'node:fs';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { dayStats } from '../../../src/main/library/stats.ts';
import type { AiCheck, StickyNote } from '../../../src/shared/book/types.ts';
import { makeOlder } from './month.ts';
import { bookshelf, copiesIn, type Files, snapshot } from './shelf.ts';

const book = async (t: TestContext, files: Files = {}) => {
  const shelf = await bookshelf(t, { 'Tide/book.json': { id: 'b1', title: 'Tide' }, ...files });
  return { ...shelf, copies: () => copiesIn(shelf.at('Tide')) };
};
const note = (id: string, text: string, more: Partial<StickyNote> = {}) =>
  ({ id, text, quote: 'sea', ...more }) as StickyNote;
const texts = (notes: StickyNote[] = []) => notes.map(({ text }) => text);

test('comments are merged with what another program wrote meanwhile', async (t) => {
  const { library, put } = await book(t);
  const base = await library.saveNotes('b1', 'c1', [note('1', 'Mine'), note('2', 'Old')]);
  const { c1: stored } = await library.getNotes('b1');
  assert.match(stored![0]!.created, /^\d{4}-/);
  const theirs = [...base, note('3', 'Theirs')].map((item) => (item.id === '2' ? { ...item, text: 'Edited' } : item));
  await put({ 'Tide/.notes.json': { c1: theirs, c2: [note('4', 'Elsewhere')] } });
  const saved = await library.saveNotes('b1', 'c1', [{ ...base[0]!, text: 'Mine, changed' }], base);
  assert.deepEqual(texts(saved).sort(), ['Edited', 'Mine, changed', 'Theirs']);
  assert.deepEqual(texts((await library.getNotes('b1')).c2), ['Elsewhere']);
});

test('comments of an earlier day can be found after the writer has deleted them', async (t) => {
  const { library, root, read, copies } = await book(t);
  const base = await library.saveNotes('b1', 'c1', [note('1', 'Of yesterday')]);
  await library.uncopied.keepAll();
  await makeOlder(root);
  await library.saveNotes('b1', 'c1', [...base, note('2', 'Of today')], base);
  await library.saveNotes('b1', 'c1', [], []);
  await library.uncopied.keepAll();
  const [copy, ...more] = await copies();
  assert.match(copy!, /^notes--.*--replaced\.json$/);
  assert.match(await read(`Tide/.versions/${copy}`), /Of yesterday/);
  assert.deepEqual(more, []);
});

test('comments that are deleted where the book takes no copies are in the program’s own folder', async (t) => {
  t.mock.method(console, 'error', () => {});
  const long = 'The river has to come in earlier, since the flood is prepared by what Anna sees here.';
  const { library, put, root } = await book(t);
  library.host.userData = () => join(root, '../data');
  await put({ 'Tide/.versions': 'in the way' });
  for (const notes of [[note('1', long)], [note('2', 'Short')], []]) {
    await library.saveNotes('b1', 'c1', notes);
    await library.uncopied.keepAll();
  }
  const [told] = await library.keptEdits('b1');
  const copies = (await readdir(told!.path)).map((name) => readFile(join(told!.path, name), 'utf8'));
  assert.match((await Promise.all(copies)).join(), new RegExp(long));
});

test('a comment stays among the copies while the disk has no room for the next one', async (t) => {
  t.mock.method(console, 'error', () => {});
  const { library, at } = await book(t);
  const base = await library.saveNotes('b1', 'c1', [note('1', 'Which sea?')]);
  await library.uncopied.keepAll();
  const { writeFile } = fs.promises;
  const full = t.mock.method(fs.promises, 'writeFile', async (...args: Parameters<typeof writeFile>) => {
    if (/notes--.*--saved/.test(`${args[0]}`)) throw new Error('ENOSPC');
    return writeFile(...args);
  });
  syncBuiltinESMExports();
  await library.saveNotes('b1', 'c1', [...base, note('2', 'And when?')], base);
  await library.uncopied.keepAll();
  full.mock.restore();
  syncBuiltinESMExports();
  const names = await readdir(at('Tide/.versions'));
  const copies = names.map((name) => readFile(at(`Tide/.versions/${name}`), 'utf8'));
  assert.match((await Promise.all(copies)).join(), /Which sea/);
});

test('a long comment can be found after it was deleted on the day on which it was written', async (t) => {
  for (const long of [
    'The river has to come in earlier, since the flood of chapter nine is prepared by what Anna sees here.',
    '彼女はまだ海を見たことがないので、最後の場面を書き直すこと。',
  ]) {
    const { library, read, copies } = await book(t);
    const save = async (...notes: StickyNote[]) => {
      await library.saveNotes('b1', 'c1', notes);
      await library.uncopied.keepAll();
    };
    await save(note('1', long), note('2', 'Short'), note('3', 'Also short'));
    await save(note('2', 'Short', { prefix: 'what stands before it now, since the chapter has changed there' }));
    await save();
    const [copy, ...more] = await copies();
    assert.match(await read(`Tide/.versions/${copy}`), new RegExp(long));
    assert.deepEqual(more, []);
  }
});

test('so can the text about a series when another one took its place', async (t) => {
  const { library, root } = await book(t);
  const blurb = 'These books tell of a town at the sea, and of those who never came home from beyond the weir.';
  const { id } = await library.characters.createSeries('Tides');
  for (const text of [blurb, 'x']) {
    await library.characters.setSeriesPage(id, { blurb: text });
    await library.uncopied.keepAll();
  }
  const folder = `${root}/_Series/Tides`;
  const [copy] = await copiesIn(folder);
  assert.equal(JSON.parse(await readFile(`${folder}/.versions/${copy}`, 'utf8')).seriesPage.blurb, blurb);
});

test('a file without anything in it goes, and the watcher is told so', async (t) => {
  const { library, at, put } = await book(t);
  await library.saveNotes('b1', 'c1', [note('1', 'Mine')]);
  await library.saveNotes('b1', 'c1', []);
  await put({ 'Tide/.spelling.json': { dictionary: ['brindle'] } });
  await library.updateSpelling('b1', { remove: { list: 'dictionary', word: 'brindle' } });
  assert.deepEqual(Object.keys(await snapshot(at('Tide'))), ['book.json']);
  assert.ok(library.isSelfWrite(at('Tide/.notes.json'), ''));
});

const changes: [file: string, change: (library: Awaited<ReturnType<typeof book>>['library']) => Promise<unknown>][] = [
  ['.notes.json', (library) => library.saveNotes('b1', 'c1', [note('1', 'Mine')])],
  ['sources.json', (library) => library.saveSources('b1', { sources: [{ id: 'a', type: 'book' }] })],
  ['.spelling.json', (library) => library.updateSpelling('b1', { add: 'brindle' })],
  ['.ai-editor.json', (library) => library.saveEditorRun('b1', 'c1', {} as never)],
  ['.ai-checks.json', (library) => library.recordAiCheck('b1', 'c1', {} as AiCheck)],
];
for (const [file, change] of changes) {
  test(`${file} is left alone when it cannot be read or understood`, async (t) => {
    const { library, at } = await book(t, { [`Tide/${file}/something`]: 'in the way' });
    const before = await snapshot(at('Tide'));
    await assert.rejects(change(library), { code: 'IO', message: /could not be read \(EISDIR\)/ });
    assert.deepEqual(await snapshot(at('Tide')), before);

    const other = await book(t, { [`Tide/${file}`]: '{"c1": [' });
    await assert.rejects(change(other.library), {
      code: 'SIDE_FILE_BROKEN',
      message: `The file ${file} in the book folder "Tide" is damaged (it is not valid JSON), so it was left as it is and this change was not saved. Fix the file, or move it out of the book folder, then try again.`,
    });
    assert.equal(await other.read(`Tide/${file}`), '{"c1": [');
  });
}

test('sources in an old text format keep their letters, and their bytes', async (t) => {
  const polish = Buffer.from(
    '{"version":1,"sources":[{"id":"a","type":"book","title":"Za\xbf\xf3\xb3\xe6"}]}',
    'latin1',
  );
  const files = { 'Tide/book.json': { id: 'b1', language: 'pl' }, 'Tide/sources.json': polish };
  const { library, at, json, copies } = await book(t, files);
  const { sources } = await library.getSources('b1');
  assert.equal(sources[0]!.title, 'Zażółć');
  await library.saveSources('b1', { sources: [...sources, { id: 'b', type: 'book' }] });
  assert.equal((await json('Tide/sources.json')).sources[0].title, 'Zażółć');
  const [copy] = await copies();
  assert.deepEqual(await readFile(at(`Tide/.versions/${copy}`)), polish);

  const mixed = Buffer.concat([polish.subarray(0, -2), Buffer.from(',\n{"id":"c","title":"Zażółć"}]}')]);
  const unsure = await book(t, { ...files, 'Tide/sources.json': mixed });
  await assert.rejects(unsure.library.saveSources('b1', { sources: [] }), { code: 'SIDE_FILE_BROKEN' });
});

test('a source is copied before it changes or goes, and not when one is added', async (t) => {
  const { library, read, copies } = await book(t);
  const first = await library.saveSources('b1', { sources: [{ id: 'a', type: 'book', title: 'Tides' }] });
  const added = await library.saveSources('b1', { sources: [...first.sources, { id: 'b', type: 'book' }] }, first);
  assert.equal(added.sources[0]!.modified, first.sources[0]!.modified);
  const stored = await read('Tide/sources.json');
  await library.saveSources('b1', added, added);
  assert.deepEqual([await copies(), await read('Tide/sources.json')], [[], stored]);

  const [a, b] = added.sources;
  await library.saveSources('b1', { sources: [{ ...a!, title: 'Tides II' }, b!] }, added);
  const [copy] = await copies();
  assert.match(copy!, /^sources--\d{8}-\d{6}-\d{3}Z--replaced\.json$/);
  assert.equal(await read(`Tide/.versions/${copy}`), stored);
  for (let n = 0; n < 21; n++) await library.saveSources('b1', { sources: [{ ...a!, title: `${n}` }] });
  assert.equal((await copies()).length, 20);
  assert.equal((await copies())[0], copy, 'what was there before a day of many changes');
});

test('what the writer noted on a source can be found after a slip, however many changes follow on that day', async (t) => {
  const { library, read, copies } = await book(t);
  const long = 'He had the ledgers before the fire, so whatever he says of the weir and of its three winters counts.';
  for (const note of ['', 'See there.', long, 'x', ...Array.from({ length: 25 }, (_, n) => `x${n}`)])
    await library.saveSources('b1', { sources: [{ id: 'a', type: 'book', note }] });
  const kept = await Promise.all((await copies()).map((name) => read(`Tide/.versions/${name}`)));
  assert.ok(kept.some((text) => text.includes(long)));
  assert.ok(kept.length < 25);
});

test('what a change cannot hold is kept aside first', async (t) => {
  const stored = JSON.stringify({ c1: [{ text: 'An agent’s comment without an id' }], c2: [note('1', 'Kept')] });
  const { library, read, copies } = await book(t, { 'Tide/.notes.json': stored });
  await library.saveNotes('b1', 'c2', [note('2', 'Mine')], []);
  const [copy, ...more] = await copies();
  assert.deepEqual([await read(`Tide/.versions/${copy}`), more], [stored, []]);
  await library.saveNotes('b1', 'c2', []);
  assert.equal((await copies()).length, 1);
});

test('books of a series can share one dictionary', async (t) => {
  const { library, at, json, put, root } = await book(t, { 'Tide/.spelling.json': { dictionary: ['own'] } });
  await mkdir(at('_Series/Sea'), { recursive: true });
  library.characters.sharedDictionaryOf = async () => ({ dir: at('_Series/Sea'), id: 's1', name: 'Sea' });
  const { dictionary, shared } = await library.updateSpelling('b1', { add: 'brindle' });
  assert.deepEqual([dictionary, shared], [['brindle', 'own'], { id: 's1', name: 'Sea' }]);
  assert.deepEqual(await json('_Series/Sea/.spelling.json'), { v: 1, dictionary, ignoredWords: [], ignored: [] });
  assert.deepEqual(
    Object.keys(await snapshot(root)).filter((file) => file.startsWith('Tide/')),
    ['Tide/book.json'],
  );

  await library.updateSpelling('b1', { ignoreWord: 'teh' });
  assert.deepEqual((await json('Tide/.spelling.json')).ignoredWords, ['teh']);
  await put({ 'Tide/.spelling.json': { dictionary: ['late'] } });
  assert.deepEqual((await library.getSpelling('b1')).dictionary, ['brindle', 'late', 'own']);
});

test('highlights are stored only with the check that they belong to', async (t) => {
  const { library, read } = await book(t);
  const passages = [{ quote: 'The sea.' }] as AiCheck['passages'];
  const check = await library.recordAiCheck('b1', 'c1', { detector: 'x', passages } as AiCheck);
  const stored = await read('Tide/.ai-checks.json');
  assert.deepEqual(await library.saveAiHighlights('b1', 'c1', 'another time', []), check);
  assert.equal(await library.saveAiHighlights('b1', 'c2', check.date, []), null);
  assert.equal(await read('Tide/.ai-checks.json'), stored);
  const { passages: _, ...bare } = check;
  assert.deepEqual(await library.saveAiHighlights('b1', 'c1', check.date, []), bare);
  assert.deepEqual(JSON.parse(await read('Tide/.ai-checks.json')), { c1: bare });
});

test('the words of today are counted from the first look', async (t) => {
  const { library, at, json } = await book(t, { 'Tide/.stats.json': 'null' });
  assert.deepEqual(await dayStats(at('Tide'), 500), { today: 0, lastChapter: '' });
  await library.setLastChapter('b1', 'c7');
  assert.deepEqual(await dayStats(at('Tide'), 750), { today: 250, lastChapter: 'c7' });
  assert.equal((await dayStats(at('Tide'), 450)).today, 0);
  assert.equal((await json('Tide/.stats.json')).start, 500);
});

test('what is written in a new book before the bookshelf shows it counts for today', async (t) => {
  const { library } = await book(t);
  const { id: ebb, body } = await library.createBook({ title: 'Ebb' });
  await library.getBook(ebb);
  await library.writeChapter(ebb, body[0]!.id, 'Two words.');
  const card = (await library.listBooks()).active.find(({ id }) => id === ebb)!;
  assert.ok(!card.broken);
  assert.equal(card.todayWords, 2);
});

test('of an index that was changed by hand, only what makes sense is read', async (t) => {
  const { library, put } = await book(t);
  const terms = [{ heading: ' Sea ', find: ['sea', 7, ''], aliases: 'none' }, 'sea', { heading: '' }];
  await put({ 'Tide/index.json': { terms, entries: 90, preview: null, categories: { people: false, places: 'no' } } });
  const index = await library.readIndex('b1');
  assert.deepEqual(index?.terms, [
    { heading: 'Sea', sub: '', category: '', find: ['sea', '7'], aliases: [], seeAlso: [] },
  ]);
  assert.deepEqual([index?.entries, index?.preview, index?.categories], [0, [], { people: false }]);
  await put({ 'Tide/index.json': ['sea'] });
  assert.equal(await library.readIndex('b1'), null);
});
