import assert from 'node:assert/strict';
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { test } from 'node:test';
import { parseEntry, slugFor } from '../../../src/shared/characters/entry.ts';
import { proposedDecisions } from '../../../src/window/characters/series/mergeChoices.ts';
import { snapshot } from '../library/shelf.ts';
import { bookSet, person, SERIES, shelfWithSeries } from './cast.ts';

const files = {
  '_Series/Tides/characters/ann.md': person('ann', 'Ann', { Background: 'Born at sea.' }),
  '_Series/Tides/notes/rulings.md': 'Nobody ages.\n',
  'Two/characters/ann.md': person('ann', 'Annie', { Background: 'Born inland.', Quirks: 'Hums.' }, ['ANN']),
  'Two/characters/ann.png': 'face',
  'Two/characters/bob.md': 'Bob is only a note.\n',
  'Two/notes/rulings.md': 'Magic costs.\n',
};

test("a book's cast joins its series' cast, and nothing is lost", async (t) => {
  const { library, at, read, json } = await shelfWithSeries(t, files);
  const { characters } = library;
  const preview = await characters.mergePreview('two', 'tides');
  assert.deepEqual(
    preview.items.map(({ id, reason, matchName, differences }) => [id, reason, matchName, differences.length]),
    [
      ['ann', 'alias', 'Ann', 1],
      ['bob', '', '', 0],
    ],
  );
  const decisions = { ann: { picks: { Background: 'both' } } } as const;
  assert.deepEqual(await characters.mergeBook('two', 'tides', { number: '2', decisions }), { added: 1, merged: 1 });
  const { header, sections } = parseEntry(await read('_Series/Tides/characters/ann.md'));
  const bodyOf = (heading: string) => sections.find((section) => section.heading === heading)?.body;
  assert.deepEqual(header.get('aliases'), ['Annie']);
  assert.deepEqual([bodyOf('Background'), bodyOf('Quirks')], ['Born at sea.\n\nBorn inland.', 'Hums.']);
  assert.equal(await read('_Series/Tides/characters/bob.md'), 'Bob is only a note.\n');
  assert.equal(await read('_Series/Tides/characters/ann.png'), 'face');
  assert.equal(await read('_Series/Tides/notes/rulings.md'), 'Nobody ages.\n\n## From Two\n\nMagic costs.\n');
  assert.deepEqual(await readdir(at('Two/characters')), []);
  assert.equal((await json('Two/book.json')).seriesNumber, '2');
  assert.deepEqual(await characters.scopeForBook('two'), SERIES);
});

test('a merge that stops leaves the book as it was, and can be run again', async (t) => {
  const { library, at, put, read } = await shelfWithSeries(t, {
    ...files,
    'Two/characters/zoe.md': person('zoe', 'Zoe'),
    '_Series/Tides/characters/cat.md': person('cat', 'Cat'),
    'Two/characters/cat.md': person('cat', 'Cat', { Quirks: 'Another one.' }),
  });
  const decisions = { cat: { action: 'separate' }, ann: { picks: { Background: 'both' } } } as const;
  const { characters } = library;
  await mkdir(at('Two/characters/zoe.png'));
  const before = await snapshot(at('Two'));
  await assert.rejects(characters.mergeBook('two', 'tides', { decisions }), { code: 'IO' });
  assert.deepEqual(await snapshot(at('Two')), before);
  const bob = await read('_Series/Tides/characters/bob.md');
  const ann = await read('_Series/Tides/characters/ann.md');
  assert.match(ann, /Born at sea\.\n\nBorn inland\./);

  await rm(at('Two/characters/zoe.png'), { recursive: true });
  await put({ '_Series/Tides/notes/rulings.md': 'Nobody ages.\n\n## From Two\n\nMagic costs.\n\nLater.\n' });
  await characters.mergeBook('two', 'tides', { decisions });
  assert.equal((await read('_Series/Tides/notes/rulings.md')).match(/## From Two/g)?.length, 1);
  assert.deepEqual((await readdir(at('_Series/Tides/characters'))).sort(), [
    '.versions',
    'ann.md',
    'ann.png',
    'bob.md',
    'cat-2.md',
    'cat.md',
    'zoe.md',
  ]);
  assert.equal(await read('_Series/Tides/characters/bob.md'), bob);
  assert.equal(await read('_Series/Tides/characters/ann.md'), ann);
});

/** The files of a hundred people, some of one name; what is said about each is said about nobody else. */
const crowd = (folder: string, book: string, nameOf: (at: number) => string, prefix = '') => {
  const taken = new Set<string>();
  return Object.fromEntries(
    Array.from({ length: 100 }, (_, at) => {
      const id = slugFor(prefix + nameOf(at), taken);
      taken.add(id);
      const sections = { Background: `${book} knows No. ${at}.`, [`In ${book}`]: `${book} tells of No. ${at}.` };
      return [`${folder}/characters/${id}.md`, person(id, nameOf(at), sections, [`Uncle ${at % 7}`])];
    }),
  );
};
const nameAt = (at: number) => `Jakob ${String.fromCharCode(65 + at)}`;

for (const [again, isReopened] of [
  ['the review is opened again', true],
  ['“Merge” is pressed again', false],
] as const)
  test(`a merge that stopped makes one person of no two people of a book when ${again}`, async (t) => {
    const { library, at, read } = await shelfWithSeries(t, {
      // Some names are borne by more people of the book than of the series, who get ids that others had in the book.
      ...crowd('_Series/Tides', 'One', (at) => nameAt(at % 20), 'old '),
      ...crowd('Two', 'Two', (at) => nameAt(Math.floor(at / 9))),
    });
    const { characters } = library;
    const propose = async () => proposedDecisions(await characters.mergePreview('two', 'tides'));
    const swapped = { 'jakob-a': { target: 'old-jakob-a-2' }, 'jakob-a-2': { target: 'old-jakob-a' } };
    const decisions = { ...(await propose()), ...swapped };
    await mkdir(at('Two/characters/jakob-i.png')); // which cannot be copied
    await assert.rejects(characters.mergeBook('two', 'tides', { decisions }), { code: 'IO' });
    await rm(at('Two/characters/jakob-i.png'), { recursive: true });
    await characters.mergeBook('two', 'tides', { decisions: isReopened ? await propose() : decisions });

    const files = (await readdir(at('_Series/Tides/characters'))).filter((name) => name.endsWith('.md'));
    const texts = await Promise.all(files.map((name) => read(`_Series/Tides/characters/${name}`)));
    const told = texts.map((text) => [...new Set(text.match(/(?<=Two .*No\. )\d+/g))]);
    assert.deepEqual(
      told.filter(({ length }) => length > 1),
      [],
    );
    assert.equal(told.flat().length, 100);
    const unmatched = 11 * (9 - 5);
    assert.equal(files.length, 100 + unmatched);
  });

test('a merge that cannot end well writes nothing into the series', async (t) => {
  const { library, at } = await shelfWithSeries(t, {
    ...files,
    '_Series/Wars/series.json': {
      id: 'wars',
      name: 'Wars',
      books: [{ id: 'two', title: 'Two' }],
      sharedCharacters: true,
    },
  });
  const before = await snapshot(at('_Series'));
  await assert.rejects(library.characters.mergeBook('two', 'tides'), { code: 'IN_SERIES' });
  await assert.rejects(library.characters.mergeBook('two', 'wars', { number: 'x' }), { code: 'BAD_NUMBER' });
  assert.deepEqual(await snapshot(at('_Series')), before);
});

test('what is written into a book while its cast is merged stays there', async (t) => {
  const shelf = await shelfWithSeries(t, files);
  const { library, at, put } = shelf;
  const late = { 'Two/characters/bob.md': 'Bob is a spy.\n', 'Two/characters/new.md': person('new', 'New') };
  const trash = library.host.moveToTrash;
  t.mock.method(library.host, 'moveToTrash', async (path: string) => {
    if (path.endsWith('ann.md')) await put(late);
    return trash(path);
  });
  await library.characters.mergeBook('two', 'tides');
  assert.deepEqual((await readdir(at('Two/characters'))).sort(), ['bob.md', 'new.md']);
  assert.deepEqual(await library.characters.scopeForBook('two'), bookSet('two'));
});

test('a book that cannot let go of its own cast says that it still uses it', async (t) => {
  const { library, at } = await shelfWithSeries(t, files);
  const trash = library.host.moveToTrash;
  let isLocked = true;
  t.mock.method(library.host, 'moveToTrash', async (path: string) => {
    if (isLocked && path.endsWith('bob.md')) throw new Error('locked');
    return trash(path);
  });
  await writeFile(at('Two/.deleted'), ''); // nor can it go there
  await assert.rejects(library.characters.mergeBook('two', 'tides'), /goes on using its own.* bob\.md could not/);
  assert.deepEqual(await library.characters.scopeForBook('two'), bookSet('two'));
  isLocked = false;
  await library.characters.mergeBook('two', 'tides');
  assert.deepEqual(await library.characters.scopeForBook('two'), SERIES);
});

test('only what has joined the series leaves the book', async (t) => {
  const kept = {
    'Two/characters/README.md': 'Who may die, and who may not.\n',
    'Two/characters/ghost.png': 'a face without an entry',
    'Two/characters/old/ann.md': 'Ann as she was planned.\n',
  };
  const { library, at, bin } = await shelfWithSeries(t, { ...files, ...kept });
  await library.characters.mergeBook('two', 'tides');
  const names = Object.keys(kept).map((path) => path.slice('Two/characters/'.length));
  assert.deepEqual(Object.keys(await snapshot(at('Two/characters'))), names);
  assert.deepEqual((await readdir(bin)).sort(), ['ann.md', 'ann.png', 'bob.md', 'rulings.md']);
});

test('what an entry says twice, or otherwise in its header, is not dropped unseen', async (t) => {
  const twice = '\n## Background\n\nRaised by monks.\n\n## Quirks\n\nHums.\n\n## Quirks\n\nLimps.\n';
  const age = (text: string, age: string) => text.replace('name: Ann\n', () => `name: Ann\nage: ${age}\n`);
  const { library, read } = await shelfWithSeries(t, {
    '_Series/Tides/characters/ann.md': age(person('ann', 'Ann', { Background: 'Born at sea.' }), '40'),
    'Two/characters/ann.md': age(person('ann', 'Ann'), '34') + twice,
    'Two/characters/eve.md': person('eve', 'Eve').replace('name: Eve', '# Ask Mum.\nname: Eve'),
  });
  const { characters } = library;
  const [ann] = (await characters.mergePreview('two', 'tides')).items;
  const background = { heading: 'Background', series: 'Born at sea.', book: 'Raised by monks.' };
  assert.deepEqual(ann?.differences, [background]);
  await characters.mergeBook('two', 'tides');
  const merged = await read('_Series/Tides/characters/ann.md');
  assert.match(merged, /## Quirks\n\nHums\.\n\nLimps\.\n/);
  assert.match(merged, /\nage: 40\n[\s\S]*## Notes\n\nage: 34\n/);
  assert.match(await read('_Series/Tides/characters/eve.md'), /# Ask Mum\.\nname: Eve/);
});

test('text without a heading goes into the notes of the person it is merged with', async (t) => {
  const { library, read } = await shelfWithSeries(t, {
    '_Series/Tides/characters/bob.md': person('bob', 'bob'),
    'Two/characters/bob.md': 'Bob is only a note.\n',
    '_Series/Tides/characters/old-tom.md': 'Tom, the miller.\n',
    'Two/characters/tom.md': person('tom', 'Old-Tom', { Quirks: 'Hums.' }, ['Tom']),
    '_Series/Tides/characters/zoe.md': 'Zoe sings.\n',
    'Two/characters/zoe.md': 'Zoe dances.\n',
    '_Series/Tides/characters/eve.md': person('eve', 'Eve'),
    'Two/characters/eve.md': '---\nname: Eve\nstory: >\n  Born at sea.\n---\n',
  });
  await library.characters.mergeBook('two', 'tides');
  assert.match(await read('_Series/Tides/characters/eve.md'), /## Notes\n\n[^#]*Born at sea\.\n$/);
  assert.match(await read('_Series/Tides/characters/bob.md'), /## Notes\n\nBob is only a note\.\n$/);
  const tom = person('old-tom', 'Old-Tom', { Quirks: 'Hums.' }, ['Tom']);
  const withoutHeader = 'the header comes from the book when the series has none';
  assert.equal(
    await read('_Series/Tides/characters/old-tom.md'),
    tom.replace('---\n\n', '---\n\nTom, the miller.\n\n'),
    withoutHeader,
  );
  assert.equal(await read('_Series/Tides/characters/zoe.md'), 'Zoe sings.\n\n## Notes\n\nZoe dances.\n');
});

test('a cast goes out as a sheet and comes into an empty book the same', async (t) => {
  const cast = Object.fromEntries(
    Array.from({ length: 12 }, (_, n) => {
      const id = `person-${n}`;
      return [`Two/characters/${id}.md`, person(id, `Person ${n}`, { Background: `Born in ${n}.\n\nMoved.` })];
    }),
  );
  const { library, at, put, json } = await shelfWithSeries(t, {
    ...cast,
    'Three/book.json': { id: 'three', title: 'Two' },
  });
  const { characters } = library;
  const { text } = await characters.exportSheet(bookSet('two'));
  await put({ 'sheet.md': `${text}\n# POV\n\nAnn.\n` });
  assert.equal(await characters.importKind(at('sheet.md')), 'sheet');
  const stale = await characters.importRead(bookSet('three'), at('sheet.md'));
  const plan = await characters.importRead(bookSet('three'), at('sheet.md'));
  await assert.rejects(characters.importCommit(stale.token), { code: 'STALE' });
  assert.equal((await characters.importCommit(plan.token, { notes: ['pov'] })).added, 12);
  const sections = async (id: string, at: number) => {
    const { entry } = await characters.readCharacter(bookSet(id), `person-${at}`);
    return entry.sections.slice(0, 8);
  };
  for (const n of [0, 11]) assert.deepEqual(await sections('three', n), await sections('two', n));
  assert.equal(await characters.readNotes(bookSet('three'), 'pov'), 'Ann.\n');
  assert.ok(await json('Three/book.json'));

  await put({ 'Two/notes/rulings.md': '# Magic\n\nIt costs.\n', 'Two/notes/pov.md': 'Ann.\n' });
  const again = await characters.exportSheet(bookSet('two'));
  await put({ 'sheet.md': again.text.replace('\nAnn.\n', '\nAnn.\n\nBob, too.\n') });
  const { notes } = await characters.importRead(bookSet('two'), at('sheet.md'));
  assert.deepEqual(
    notes.map(({ id, exists }) => [id, exists]),
    [
      ['rulings', true],
      ['pov', false],
    ],
  );
  for (const [file, kind] of [
    ['cast.docx', 'a Word document'],
    ['cast.rtf', 'not a text file'],
  ] as const)
    await assert.rejects(characters.importKind(at(file)), {
      code: 'NOT_TEXT',
      message: new RegExp(`^This is ${kind}\\.`),
    });

  await put({ 'diary.md': '## Monday\n\nRain.\n\n'.repeat(6000) }); // picked by mistake
  await assert.rejects(characters.importRead(bookSet('three'), at('diary.md')), { code: 'TOO_LARGE' });
});

test("a book's new title goes into its cast", async (t) => {
  const { library, at, read, json } = await shelfWithSeries(t, {
    '_Series/Tides/characters/ann.md': person('ann', 'Ann', { 'In *One*': 'Sails.' }),
    '_Series/Tides/characters/ann--one.jpg': 'face',
  });
  await library.renameBook('one', 'Won $& Lost');
  assert.match(await read('_Series/Tides/characters/ann.md'), /^## In Won \$& Lost$/m);
  assert.deepEqual((await json('_Series/Tides/series.json')).books, [{ id: 'one', title: 'Won $& Lost' }]);
  assert.ok((await readdir(at('_Series/Tides/characters'))).includes('ann--won-lost.jpg'));
});

test('the cast of a copy of a book follows its title, on the shelf and in the Archive', async (t) => {
  const cast = { 'ann.md': person('ann', 'Ann', { 'In Two': 'Sails.' }), 'ann--two.jpg': 'face' };
  const { library, at, read } = await shelfWithSeries(
    t,
    Object.fromEntries(Object.entries(cast).map(([name, text]) => [`Two/characters/${name}`, text])),
  );
  await library.cloneBook('two', 'Ebb');
  const structure = { body: [{ title: 'New', md: 'New.' }] };
  await library.replaceManuscript('two', { structure, archiveTitle: 'Two (before)' });
  for (const [folder, title, portrait] of [
    ['Ebb', 'Ebb', 'ann--ebb.jpg'],
    ['_Archive/Two (before)', 'Two (before)', 'ann--two-before.jpg'],
    ['Two', 'Two', 'ann--two.jpg'],
  ]) {
    assert.ok((await read(`${folder}/characters/ann.md`)).includes(`\n## In ${title}\n`));
    assert.ok((await readdir(at(`${folder}/characters`))).includes(portrait!));
  }
});
