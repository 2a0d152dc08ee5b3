import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import { test } from 'node:test';
import { ZipFile } from 'yazl';
import type { AiImportPlan } from '../../../src/shared/characters/answers.ts';
import { bundleText } from '../../../src/shared/characters/reply/index.ts';
import { copiesIn } from '../library/shelf.ts';
import { person, SERIES, shelfWithSeries } from './cast.ts';

function zipOf(files: Record<string, string>): Promise<Buffer> {
  const zip = new ZipFile();
  for (const [path, text] of Object.entries(files))
    zip.addBuffer(Buffer.from(text), path, { compress: text.length > 1 });
  zip.end();
  return buffer(zip.outputStream);
}

const bundle = (...entries: string[]) => bundleText(entries.map((text, at) => ({ rel: `characters/${at}.md`, text })));
const kinds = ({ people }: AiImportPlan) => people.map(({ kind, name, id, maybe }) => [kind, name, id, maybe?.reason]);

test('people are told by their names; whom a name leaves open, the writer decides', async (t) => {
  const { library } = await shelfWithSeries(t, {
    '_Series/Tides/characters/ann-lee.md': person('ann-lee', 'Ann Lee', {}, ['Lee']),
    '_Series/Tides/characters/bob.md': person('bob', 'Bob'),
  });
  const text = bundle(
    person('ann', 'ANN LEE'),
    person('ann-lee', 'Lee', { Quirks: 'Hums.' }),
    person('tom-lee', 'Tom', {}, ['Lee']),
    person('bob', 'Robert'),
    person('con', 'Cy'),
    person('x', 'Cy'),
    person('x', 'Cy'),
    person('dock-boy', 'Lee').replace('importance', 'unnamed: true\nimportance'),
  );
  const plan = await library.characters.aiImportRead(SERIES, { text });
  assert.deepEqual(kinds(plan), [
    ['same', 'ANN LEE', undefined, undefined],
    ['update', 'Lee', undefined, undefined],
    ['new', 'Tom', 'tom-lee', 'alias'],
    ['new', 'Robert', 'robert', 'id'],
    ['new', 'Cy', 'cy', undefined],
    ['new', 'Cy', 'x', undefined],
    ['new', 'Cy', 'cy-2', undefined],
    ['new', 'Lee', 'dock-boy', undefined],
  ]);
});

test('what the writer chose is saved, to the entry as it is by then', async (t) => {
  const ann = person('ann', 'Ann', { Background: 'A pilot.' });
  const { library, put, read, at } = await shelfWithSeries(t, {
    '_Series/Tides/characters/ann.md': ann,
    '_Series/Tides/notes/pov.md': '- Ch. 1: Ann\n',
  });
  const { characters } = library;
  const reply = {
    text: `${bundle(person('ann', 'Ann', { Background: 'A smuggler.', Quirks: 'Hums.' }), person('bob', 'Bob'), person('cy', 'Cy'), person('annie', 'Annie', {}, ['Ann']))}=== notes/pov.md ===\n- Ch. 2: Bob`,
  };
  const stale = await characters.aiImportRead(SERIES, reply);
  const { token, people, notes } = await characters.aiImportRead(SERIES, reply);
  assert.deepEqual(notes, [{ id: 'pov', label: 'POV', words: 3 }]);
  assert.equal(people[0]?.changes?.find(({ kind }) => kind === 'differs')?.mine, 'A pilot.');
  await assert.rejects(characters.aiImportCommit(stale.token), { code: 'STALE' });

  const meanwhile = ann.replace('## Physical description\n\nNot established', '## Physical description\n\nTall.');
  await put({ '_Series/Tides/characters/ann.md': meanwhile, '_Series/Tides/characters/cy.md': 'Mine.' });
  const result = await characters.aiImportCommit(token, {
    addBelow: { 0: ['Background'] },
    importance: { 1: 'principal' },
    same: ['3'],
    notes: ['pov'],
  });
  assert.deepEqual(result, { added: 1, updated: 2, skipped: ['Cy'], failed: [], scope: SERIES });
  const joined = await read('_Series/Tides/characters/ann.md');
  assert.equal(
    joined,
    meanwhile
      .replace('A pilot.', 'A pilot.\n\nA smuggler.')
      .replace('## Quirks\n\nNot established', '## Quirks\n\nHums.')
      .replace('aliases: []', 'aliases: [Annie]'),
  );
  assert.match(await read('_Series/Tides/characters/bob.md'), /importance: principal/);
  assert.equal(await read('_Series/Tides/characters/cy.md'), 'Mine.');
  assert.equal(await read('_Series/Tides/notes/pov.md'), '- Ch. 1: Ann\n\n- Ch. 2: Bob\n');
  const [copy] = await copiesIn(at('_Series/Tides/characters'));
  assert.equal(await read(`_Series/Tides/characters/.versions/${copy}`), meanwhile);
  await assert.rejects(characters.aiImportCommit(token), { code: 'STALE' });
});

test('a run’s notes come once, a chat AI’s as they are', async (t) => {
  const { library, read } = await shelfWithSeries(t, { '_Series/Tides/notes/pov.md': '## One\n\n- Chapter 1: Ann\n' });
  const { characters } = library;
  const text = '## One\n\n- Chapter 1: Ann\n- Chapter 2: Bob\n\n## Two\n\n- Chapter 1: Ann\n';
  const files = [{ path: 'notes/pov.md', text }];
  const { token } = await characters.aiImportRead(SERIES, { files, from: 'A run' });
  await characters.aiImportCommit(token, { notes: ['pov'] });
  const page = await read('_Series/Tides/notes/pov.md');
  assert.equal(page, '## One\n\n- Chapter 1: Ann\n\n## One\n\n- Chapter 2: Bob\n\n## Two\n\n- Chapter 1: Ann\n');
  assert.deepEqual((await characters.aiImportRead(SERIES, { files, from: 'A run' })).notes, []);
  const pasted = await characters.aiImportRead(SERIES, { text: `=== notes/pov.md ===\n${text}` });
  assert.equal(pasted.notes.length, 1);
});

test('a zip is read for its texts, and no further than a cast would reach', async (t) => {
  const { library, at } = await shelfWithSeries(t);
  const read = async (bytes: Buffer) => {
    await writeFile(at('ai.zip'), bytes);
    return library.characters.aiImportRead(SERIES, { file: at('ai.zip') });
  };
  const ann = person('ann', 'Ann');
  const plan = await read(
    await zipOf({
      'top/characters/ann.md': ann,
      '__MACOSX/characters/ann.md': ann,
      'top/.hidden/bob.md': ann,
      'ann.png': 'x',
      'READ.txt': 'Hello',
    }),
  );
  assert.deepEqual(
    [plan.from, plan.ignored, kinds(plan)],
    ['ai.zip', ['READ.txt'], [['new', 'Ann', 'ann', undefined]]],
  );
  const many = Object.fromEntries(Array.from({ length: 3001 }, (_, at) => [`${at}.md`, 'x']));
  const whole = await zipOf({ 'a.md': ann.repeat(50) });
  const refused: [Buffer, string][] = [
    [await zipOf(many), 'TOO_LARGE'],
    [await zipOf({ 'a.md': 'x'.repeat(2 * 1024 * 1024 + 1) }), 'TOO_LARGE'],
    [Buffer.from('PK and no more'), 'BAD_ZIP'],
    [Buffer.concat([whole.subarray(0, 60), Buffer.alloc(20, 0xff), whole.subarray(80)]), 'BAD_ZIP'],
    [await zipOf({ 'a.md': 'No entry.' }), 'NOTHING'],
  ];
  for (const [bytes, code] of refused) await assert.rejects(read(bytes), { code });
});
