import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  bookOfHeading,
  isValidId,
  newEntryText,
  parseEntry,
  sameHeading,
  serializeEntry,
  slugFor,
} from '../../../src/shared/characters/entry.ts';

const headerOf = (...lines: string[]) => {
  const { header, problems } = parseEntry(['---', ...lines, '---'].join('\n'));
  return { ...Object.fromEntries(header), ...(problems.length && { problems }) };
};

test('header lines are read as values, lists and problems', () => {
  const cases: [lines: string[], read: object][] = [
    [['name: Ann', '', '# a comment', 'Name: other'], { name: 'Ann', Name: 'other' }],
    [['aliases: []', 'nomatch: []', 'group:'], { aliases: [], nomatch: '', group: '' }],
    [['aliases:', '', '  - Ann', '# more', '- "B, C"'], { aliases: ['Ann', 'B, C'] }],
    [["aliases: [a, , \"b, c\", 'd''s', O'Hara]"], { aliases: ['a', 'b, c', "d's", "O'Hara"] }],
    [['name: "A \\"quoted\\" name"', "group: 'x"], { name: 'A "quoted" name', group: "'x" }],
    [['constructor: x'], { constructor: 'x' }],
    [['name: Ann\u2028Lee', 'aliases:', '- A\u2028L'], { name: 'Ann\u2028Lee', aliases: ['A\u2028L'] }],
    [['name:Ann'], { problems: ['Line 2 of the header is not "key: value": name:Ann'] }],
    [['name: Ann', '- Bob'], { name: 'Ann', problems: ['Line 3 of the header is not "key: value": - Bob'] }],
    [['name: Ann', 'name: Bob'], { name: 'Ann', problems: ['The header has "name" twice.'] }],
    [
      ['aliases:', '  [', '    "B, C",', '    # not in book two', "    '[x]',", '  ]', 'group: x'],
      { aliases: ['B, C', '[x]'], group: 'x' },
    ],
    [
      ['aliases: [Ann,', '', "'the old", "one' ]", '- Nan'],
      { aliases: ['Ann', 'the old one'], problems: ['Line 6 of the header is not "key: value": - Nan'] },
    ],
    [['aliases: [a,', 'group: b]'], { aliases: '[a,', group: 'b]' }],
    [['aliases: ["a, b]'], { problems: ['The list in "aliases" has a quote that is never closed.'] }],
  ];
  for (const [lines, read] of cases) assert.deepEqual(headerOf(...lines), read, lines.join(' / '));
});

test('only proper heading lines start sections', () => {
  const text = `\uFEFFBefore\r\n## Title ##\r\n\r\n  one\r\n\r\ntwo  \r\n### Sub\r\n##Glued\r\n## C#\n${`## ${'x'.repeat(498)}`}`;
  const { hasHeader, preamble, sections } = parseEntry(text);
  assert.equal(hasHeader, false);
  assert.equal(preamble, 'Before');
  assert.deepEqual(sections, [
    { heading: 'Title', body: '  one\n\ntwo  \n### Sub\n##Glued' },
    { heading: 'C', body: `## ${'x'.repeat(498)}` },
  ]);
});

test('what is written reads back the same, in the order of the format', () => {
  const header = new Map<string, string | string[]>([
    ['mood', '- odd: #1'],
    ['name', ' A "B" \\ C'],
    ['aliases', ['x, y', '[z]', "O'Hara"]],
    ['id', 'a'],
    ['group', ''],
  ]);
  const sections = [{ heading: 'Quirks', body: 'One\n\nTwo' }];
  const text = serializeEntry({ header, preamble: 'First', sections });
  const read = parseEntry(text);
  assert.deepEqual([...read.header.keys()], ['id', 'name', 'aliases', 'group', 'mood']);
  assert.deepEqual(Object.fromEntries(read.header), Object.fromEntries(header));
  assert.deepEqual([read.problems, read.preamble, read.sections], [[], 'First', sections]);
  assert.equal(serializeEntry(read), text);
});

test('a new entry names every core section', () => {
  assert.match(
    newEntryText({ id: 'the-ferryman', name: 'The ferryman', unnamed: true }),
    /^---\nid: the-ferryman\nname: The ferryman\naliases: \[\]\nimportance: minor\nunnamed: true\n---\n\n## Physical description\n\nNot established\n\n(?:## [A-Z][a-z ]+\n\nNot established\n\n){6}## Relationships\n\nNot established\n$/,
  );
});

test('ids are made from names, never a reserved or taken one', () => {
  const cases: [name: string, id: string, taken?: string[]][] = [
    ["Old Tom's boy", 'old-toms-boy'],
    [' Dock boy #2 ', 'dock-boy-2'],
    ['Dock boy', 'dock-boy-3', ['dock-boy', 'dock-boy-2']],
    ['COM1', 'com1-character'],
    ['!!!', 'character'],
    ['\u0301Zoë', 'zoë'],
  ];
  for (const [name, id, taken] of cases) {
    assert.equal(slugFor(name, new Set(taken)), id);
    assert.ok(isValidId(id), id);
  }
  for (const id of ['ann--lee', 'ann-', '-ann', 'Ann', 'claude', 'nul', 'a/b', 'x'.repeat(81)])
    assert.equal(isValidId(id), false, id);
});

test('headings are compared by what they name', () => {
  assert.equal(bookOfHeading('Interlude'), undefined);
  assert.ok(sameHeading('In *The Long Tide*', 'In  _the long tide_'));
  assert.ok(sameHeading('In The Ferryman’s Daughters', "In The Ferryman's Daughters"));
  assert.ok(sameHeading('quirks', 'Quirks'));
  assert.ok(!sameHeading('In Quirks', 'Quirks'));
});
