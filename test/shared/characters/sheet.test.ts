import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseEntry } from '../../../src/shared/characters/entry.ts';
import { groupCast, readSheet, writeSheet } from '../../../src/shared/characters/sheet/index.ts';

const books = ['The First', 'The Second Book'];

const SHEET = `Everyone ages.

# MAIN CHARACTERS
Told in order.

## Nell “Nellie” Ashby — the Captain (SECRET: she forged the map)

Free text.

**Role:** Smuggler.

Still her role.

**MBTI.** INTJ — the architect. **Enneagram:** 5w4.

**In The Second Book.** She returns.

**Hobbies.** Knots.

**Other notes.** Loose.

## "Birdie"
**With Nell.** Friends.

## Old Nell
See the entry above.

---
# Open questions
Where is the map?
`;

test('a sheet becomes entries and notes pages without losing text', () => {
  const { people, stubs, notes, profiles } = readSheet(SHEET, { books, taken: new Set(['nell-ashby']) });
  assert.deepEqual(
    people.map(({ id, name, aliases, importance, group, errors }) => [id, name, aliases, importance, group, errors]),
    [
      ['nell-ashby-2', 'Nell Ashby', ['Nellie', 'the Captain'], 'principal', 'MAIN CHARACTERS', []],
      ['birdie', 'Birdie', [], 'principal', 'MAIN CHARACTERS', []],
    ],
  );
  const { header, sections } = parseEntry(people[0]!.text);
  assert.deepEqual([header.get('mbti'), header.get('enneagram')], ['INTJ', '5w4']);
  assert.deepEqual(
    sections.filter(({ body }) => body !== 'Not established').map(({ heading, body }) => `${heading}: ${body}`),
    [
      'Primary role: Smuggler.\n\nStill her role.',
      'Secrets: she forged the map',
      'In The Second Book: She returns.\n\n**Hobbies.** Knots.',
      'Personality: **MBTI.** INTJ — the architect. **Enneagram:** 5w4.',
      'Other notes: Free text.\n\nLoose.',
    ],
  );
  assert.deepEqual(stubs, ['Old Nell']);
  assert.deepEqual(profiles, { mbti: true, enneagram: true, strengths: false });
  assert.deepEqual(notes, {
    rulings: 'Everyone ages.\n\nMAIN CHARACTERS: Told in order.',
    'open-questions': 'Where is the map?',
    pov: '',
  });
});

test('a written sheet reads back as the same people', () => {
  const first = readSheet(SHEET, { books });
  const sheet = writeSheet({ name: 'The Tide', characters: first.people, notes: first.notes });
  const again = readSheet(sheet, { books });
  const texts = ({ people }: typeof first) => people.map(({ text }) => text).sort();
  assert.deepEqual(texts(again), texts(first));
  assert.deepEqual(again.notes['open-questions'], first.notes['open-questions']);
  assert.match(
    writeSheet({
      name: 'X',
      characters: [{ id: 'a', name: 'a', group: '', importance: '', text: 'No entry.\n' }],
      notes: {},
    }),
    /^# X: Character Sheets\n\n# OTHERS\n\n## a\n\nNo entry\.\n$/,
  );
});

test('headings inside a text of the cast start no group and no person', () => {
  const notes = { rulings: 'Nobody ages.\n\n## From Two\n\nMagic costs.', pov: '# One\n\nAnn.', 'open-questions': '' };
  const loose = { id: 'bob', name: 'bob', group: '', importance: '', text: '## Quirks\n\nHums.\n' } as const;
  const again = readSheet(writeSheet({ name: 'Tides', characters: [loose], notes }));
  assert.deepEqual(
    again.people.map(({ name }) => name),
    ['bob'],
  );
  assert.match(again.people[0]!.text, /### Quirks\n\nHums\./);
  assert.deepEqual(again.notes, {
    rulings: 'Nobody ages.\n\n### From Two\n\nMagic costs.',
    pov: '### One\n\nAnn.',
    'open-questions': '',
  });
});

test('a section about a book finds its book whatever the titles look like', () => {
  const { people } = readSheet('## Ann\n**In Et al..** Sails.', { books: ['', 'Et al.'] });
  assert.match(people[0]!.text, /^## In Et al\.\n\nSails\.$/m);
});

test('the weightiest people and groups come first', () => {
  const person = (name: string, group: string, importance: 'principal' | 'supporting' | 'minor') => ({
    name,
    group,
    importance,
  });
  const order = groupCast([
    person('Abel', 'Court', 'supporting'),
    person('Lone', '', 'principal'),
    person('Mate', 'Crew', 'minor'),
    person('Zora', 'Court', 'principal'),
  ]);
  assert.equal(
    order.map(({ group, characters }) => `${group}: ${characters.map(({ name }) => name)}`).join('; '),
    'Court: Zora,Abel; Crew: Mate; : Lone',
  );
});
