import assert from 'node:assert/strict';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { copiesIn } from '../library/shelf.ts';
import { bookSet, person, SERIES, shelfWithSeries } from './cast.ts';

const failure = (result: Promise<unknown>) =>
  result.then(
    () => assert.fail('It went through.'),
    (error) => error,
  );

test('an entry changed outside is not written over, and the typed text is kept', async (t) => {
  const ann = person('ann', 'Ann');
  const { library, put, read } = await shelfWithSeries(t, { 'Two/characters/ann.md': ann });
  const { characters } = library;
  const mine = ann.replace('Not established', 'Tall.');
  const theirs = ann.replace('Not established', 'Short.');
  await put({ 'Two/characters/ann.md': theirs });
  const error = await failure(characters.writeCharacter(bookSet('two'), 'ann', mine, { base: ann }));
  assert.equal(error.code, 'CHANGED_ON_DISK');
  assert.equal(await read('Two/characters/ann.md'), theirs);
  assert.equal(await read(`Two/characters/${error.details.kept}`), mine);
  await characters.writeCharacter(bookSet('two'), 'ann', mine, { base: ann, overwrite: true });
  assert.equal(await read('Two/characters/ann.md'), mine);
});

test('a person whom the recycle bin refuses goes where everything else of the book does', async (t) => {
  const files = { 'Two/characters/ann.md': person('ann', 'Ann'), 'Two/characters/ann.jpg': 'picture' };
  const { library, at } = await shelfWithSeries(t, files);
  t.mock.method(library.host, 'moveToTrash', () => Promise.reject(new Error('refused')));
  await library.characters.removePortrait(bookSet('two'), 'ann');
  await library.characters.deleteCharacter(bookSet('two'), 'ann');
  assert.deepEqual((await readdir(at('Two/.deleted'))).map((name) => name.replace(/^\d+-/, '')).sort(), [
    'ann.jpg',
    'ann.md',
  ]);
  assert.deepEqual(await readdir(at('Two/characters')), []);
});

test('what the writer saved in an entry or a notes page outlives an older text that a program writes back', async (t) => {
  const ann = person('ann', 'Ann');
  const { library, put, read, at } = await shelfWithSeries(t, { 'Two/characters/ann.md': ann });
  const { characters } = library;
  const sentence = 'Tall, and hums as she mends the nets of the whole village.';
  const steps = [7, 12, 17, 22, 27, 32, 37, 42, 47, 52, 58].map((typed) =>
    ann.replace('Not established', sentence.slice(0, typed)),
  );
  let base = ann;
  t.mock.timers.enable({ apis: ['setTimeout'] });
  for (const text of steps) {
    await characters.writeCharacter(bookSet('two'), 'ann', text, { base });
    await characters.writeNotes(bookSet('two'), 'rulings', text, { base: base === ann ? '' : base });
    base = text;
    t.mock.timers.tick(1); // it is copied at once: the program may be killed
    await library.uncopied.keep('');
  }
  await put({ 'Two/characters/ann.md': ann, 'Two/notes/rulings.md': '' });
  for (const folder of ['characters', 'notes']) {
    const [kept, ...more] = await copiesIn(at(`Two/${folder}`));
    assert.deepEqual([await read(`Two/${folder}/.versions/${kept}`), more], [base, []]);
  }
});

test('an entry or a notes page that is typed over has a copy, also where its folder takes none', async (t) => {
  t.mock.method(console, 'error', () => {});
  const ann = person('ann', 'Ann', { Background: `Born in ${'a small town by the sea, '.repeat(9)}long ago.` });
  const blocked = { 'Two/characters/.versions': 'in the way', 'Two/notes/.versions': 'in the way' };
  const { library, at } = await shelfWithSeries(t, {
    ...blocked,
    'Two/characters/ann.md': ann,
    'Two/notes/rulings.md': ann,
  });
  library.host.userData = () => at('../data');
  await library.characters.writeCharacter(bookSet('two'), 'ann', person('ann', 'Ann'), { base: ann });
  await library.characters.writeNotes(bookSet('two'), 'rulings', 'x', { base: ann });
  await library.uncopied.keepAll();
  for (const { path } of await library.keptEdits()) {
    const copies = (await readdir(path)).map((name) => readFile(join(path, name), 'utf8'));
    assert.ok((await Promise.all(copies)).includes(ann), path);
  }
  assert.equal((await library.keptEdits()).length, 2);
});

test('a text that would lose track of its file is refused, any other fault is saved and named', async (t) => {
  const { library, at, read } = await shelfWithSeries(t);
  const { characters } = library;
  const { id, text } = await characters.createCharacter(bookSet('two'), { name: 'Ann' });
  const error = await failure(characters.writeCharacter(bookSet('two'), id, text.replace('id: ann', 'id: bob')));
  assert.deepEqual([error.code, (await copiesIn(at('Two/characters'))).length], ['BAD_ENTRY', 1]);
  const { errors } = await characters.writeCharacter(bookSet('two'), id, text.replace('## Quirks', '## Habits'));
  assert.deepEqual(
    errors.map(({ code }) => code),
    ['SECTION_ORDER', 'SECTION_ORDER', 'MISSING_SECTION'],
  );
  assert.match(await read('Two/characters/ann.md'), /## Habits/);
  assert.equal((await characters.createCharacter(bookSet('two'), { name: 'ANN' })).id, 'ann-2');
  for (const bad of ['', '..', 'a/b', 'a:b'])
    await assert.rejects(characters.readCharacter(bookSet('two'), bad), { code: 'BAD_ID' });
});

test('a cast is listed with its faults, and read beside the text without secrets or later books', async (t) => {
  const { library, at } = await shelfWithSeries(
    t,
    {
      'Two/book.json': { id: 'two', title: 'Two', seriesId: 'tides' },
      '_Series/Tides/characters/ann.md': person('ann', 'Ann', {
        Quirks: 'Hums.',
        Secrets: 'A spy.',
        'In One': 'Sails.',
        'In Two': 'Drowns.',
        secrets: 'A thief.',
      }),
      '_Series/Tides/characters/broken.md': '---\nno key\n---\n',
      '_Series/Tides/characters/ann--one.jpg': 'x',
      '_Series/Tides/characters/ann.png': 'x',
    },
    {
      books: [
        { id: 'one', title: 'One' },
        { id: 'two', title: 'Two' },
      ],
    },
  );
  await mkdir(at('_Series/Tides/characters/locked.md'));
  const { characters } = library;
  const cast = await characters.getSet(SERIES);
  assert.deepEqual(
    cast.characters.map(({ id, errors, portraits }) => [id, errors[0]?.code, portraits.length]),
    [
      ['ann', undefined, 2],
      ['broken', 'BAD_HEADER', 0],
      ['locked', 'UNREADABLE', 0],
    ],
  );
  assert.deepEqual(await characters.getMembers(SERIES, ['gone', 'ann']), cast.characters.slice(0, 1));
  const { characters: people } = await characters.writingSet('one');
  assert.deepEqual(
    people.map(({ facts, portrait }) => [facts.map(({ heading }) => heading), portrait]),
    [[['Quirks', 'In One'], 'ann--one.jpg']],
  );
  const { people: checked } = await characters.checkCast('two', 'Ann went. Bob stayed.');
  assert.match(checked[0]!.text, /^### Ann \(id: ann\)[\s\S]*A spy\.[\s\S]*Drowns\./);
});

test("another computer's version joins this one", async (t) => {
  const { library, read } = await shelfWithSeries(t, {
    'Two/characters/ann.md': person('ann', 'Ann'),
    'Two/notes/pov.md': 'Here.\n',
  });
  const { characters } = library;
  const keep = (rel: string, text: string) =>
    characters.keepOtherVersion(bookSet('two'), rel, text, 'from Desk, Dec 30');
  assert.equal(await keep('characters/ann.md', person('ann', 'Ann')), 'characters/ann-from-desk-dec-30.md');
  assert.match(await read('Two/characters/ann-from-desk-dec-30.md'), /^name: Ann \(from Desk, Dec 30\)$/m);
  await keep('notes/pov.md', 'There.');
  assert.equal(await read('Two/notes/pov.md'), 'Here.\n\n## From Desk, Dec 30\n\nThere.\n');
});

test('a new portrait takes the place of the old one, which is kept three times at most', async (t) => {
  const { library, at, put } = await shelfWithSeries(t, {
    'Two/characters/ann.md': person('ann', 'Ann'),
    'Two/characters/Ann.JPG': 'old',
  });
  const { characters } = library;
  const save = (text: string, options = {}) =>
    characters.savePortrait(bookSet('two'), 'ann', { data: Buffer.from(text), ...options });
  await save('png', { ext: 'png' });
  for (const text of ['1', '2', '3', '4']) await save(text);
  const names = await readdir(at('Two/characters'));
  assert.deepEqual(names.sort(), ['.versions', 'ann.jpg', 'ann.md']);
  assert.equal((await copiesIn(at('Two/characters'))).length, 3);
  assert.equal(await readFile(at('Two/characters/ann.jpg'), 'utf8'), '4');
  await put({ 'Two/characters/ANN.png': 'theirs' });
  await save('5');
  const copies = (await copiesIn(at('Two/characters'))).map((name) => name.replace(/--.*--/, ' '));
  assert.deepEqual(copies.sort(), ['ANN replaced.png', 'ann replaced.jpg', 'ann replaced.jpg']);
  await assert.rejects(save('x', { book: 'Other' }), { code: 'NOT_FOUND' });
  assert.equal(await characters.portraitFile(bookSet('two'), '../ann.jpg'), null);
  assert.equal(await characters.portraitFile(bookSet('two'), 'ann.jpg'), at('Two/characters/ann.jpg'));
});
