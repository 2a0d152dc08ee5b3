import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newEntryText } from '../../../src/shared/characters/entry.ts';
import { validateEntry, validateSet } from '../../../src/shared/characters/validate.ts';

const NEW = newEntryText({ id: 'ann', name: 'Ann' });
const books = ['First', 'Second'];

const codes = (text: string, options = {}) => {
  const { errors, warnings } = validateEntry(text, { id: 'ann', books, ...options });
  return [...errors, ...warnings].map(({ code, section }) => (section ? `${code} ${section}` : code));
};

test('each fault of an entry is named once', () => {
  const withHeader = (line: string) => NEW.replace('importance: minor', `importance: minor\n${line}`);
  const withEnd = (...headings: string[]) => NEW + headings.map((heading) => `\n## ${heading}\n\ntext\n`).join('');
  const cases: [text: string, found: string[]][] = [
    [NEW, []],
    [NEW.replace('id: ann', 'id: Ann'), ['BAD_ID']],
    [NEW.replace('id: ann', 'id: bob'), ['ID_NOT_FILE']],
    [NEW.replace('aliases: []', 'aliases: Bob'), ['BAD_ALIASES']],
    [withHeader('group: [a]'), ['BAD_GROUP']],
    [withHeader('unnamed:'), ['BAD_UNNAMED']],
    [withHeader('nomatch:\nmood: any'), []],
    [NEW.replace('## Quirks\n\nNot established', '## Quirks\n'), ['EMPTY_SECTION Quirks']],
    [NEW.replace('## Quirks', '## quirks:'), ['HEADING_SPELLING quirks:', 'MISSING_SECTION Quirks']],
    [withEnd('In *First*', 'In first'), ['DUPLICATE_SECTION In first']],
    [withEnd('In Second', 'In First'), ['BOOK_ORDER In First']],
    [withEnd('In Third'), ['UNKNOWN_BOOK In Third']],
    [withEnd('Notes', 'In First'), ['SECTION_ORDER In First']],
    [withEnd('In First', 'Secrets'), ['SECTION_ORDER Secrets']],
    [withEnd('secrets', 'Notes'), []],
  ];
  for (const [text, found] of cases) assert.deepEqual(codes(text), found);
  assert.equal(codes('').length, 9);
  assert.deepEqual(codes(NEW, { profiles: { mbti: true } }), ['NO_PROFILE']);
  assert.equal(validateEntry(NEW, { profiles: { mbti: true } }).ok, true);
  assert.equal(validateEntry(NEW, { profiles: { mbti: true }, strict: true }).ok, false);
});

test('two entries that may be one person are pointed out', () => {
  const person = (id: string, name: string, ...aliases: string[]) => ({ id, name, aliases, unnamed: false });
  const warnings = validateSet([
    person('a', 'Ann', 'Wren', 'ann'),
    person('b', 'ann ', 'Cat'),
    person('c', 'Cat', 'wren'),
    { ...person('d', 'Cat', 'Wren'), unnamed: true },
  ]);
  assert.deepEqual(
    warnings.map(({ code, ids }) => [code, ...ids]),
    [
      ['DUPLICATE_NAME', 'a', 'b'],
      ['ALIAS_CLASH', 'c', 'b'],
      ['ALIAS_CLASH', 'a', 'c'],
    ],
  );
});
