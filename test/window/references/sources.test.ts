import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Source } from '../../../src/shared/book/types.ts';
import { formatDate, parseDate, typedDate } from '../../../src/window/references/sourceDates.ts';
import { fieldGroups, fieldLabel, styleVariables } from '../../../src/window/references/sourceFields.ts';
import { sourceLine } from '../../../src/window/references/sourceLine.ts';
import { personRows, sourceComplete, withPeople } from '../../../src/window/references/sourcePeople.ts';

test('dates are read as writers type them, and shown so that they can be typed again', () => {
  const cases: [typed: string, shown: string, parts?: number[][], circa?: true][] = [
    ['1697', '1697', [[1697]]],
    ['1697-5', '1697-05', [[1697, 5]]],
    ['-44', '-44', [[-44]]],
    ['12 May 1697', '1697-05-12', [[1697, 5, 12]]],
    ['May 12, 1697', '1697-05-12', [[1697, 5, 12]]],
    ['Sept. 1701', '1701-09', [[1701, 9]]],
    ['c. 1680', 'c. 1680', [[1680]], true],
    ['Circa1680 – 1682', 'c. 1680–1682', [[1680], [1682]], true],
    ['32 May 1697', '32 May 1697'],
    ['c. Spring 1697', 'c. Spring 1697'],
  ];
  for (const [typed, shown, parts, circa] of cases) {
    const date = parts ? { 'date-parts': parts, ...(circa && { circa }) } : { literal: typed };
    assert.deepEqual(parseDate(` ${typed} `), date, typed);
    assert.equal(formatDate(date), shown);
  }
  assert.equal(parseDate('  '), null);
  assert.deepEqual(parseDate('1914-18'), { 'date-parts': [[1914, 18]] });
  assert.deepEqual(typedDate('1914-18'), { literal: '1914-18' }, 'two years, and no month');
});

test('people go through the form without losing parts of their names', () => {
  const source: Source = {
    ...{ id: 'a', type: 'book', contributor: [{ family: 'Kept' }] },
    author: [
      { family: 'Lanyon', given: 'Ada', 'non-dropping-particle': 'van', suffix: 'Jr.' },
      { literal: 'The Board' },
    ],
  };
  const [ada, board] = personRows(source);
  const added = withPeople(source, [{ ...ada!, given: 'Ida' }, board!, { ...board!, role: 'editor', literal: ' ' }]);
  assert.deepEqual(added.author, [{ ...source.author![0], given: 'Ida' }, { literal: 'The Board' }]);
  assert.deepEqual([added.editor, added.contributor], [undefined, source.contributor]);
  assert.deepEqual(withPeople(source, [{ ...ada!, family: 'Sturgess' }]).author, [
    { family: 'Sturgess', given: 'Ada' },
  ]);
  const givenOnly = withPeople(source, [{ ...ada!, family: '' }]);
  assert.deepEqual(givenOnly.author, [{ family: 'Ada' }]);
  assert.equal(sourceComplete(givenOnly), true);
  assert.equal(sourceComplete({ id: 'b', type: 'book', title: ' ' }), false);
});

test('the form shows first what the type needs and the style prints', () => {
  const first = (printed?: Set<string>) => fieldGroups('book', printed).main.map(({ variable }) => variable);
  assert.deepEqual(first(), ['title', 'edition', 'publisher', 'publisher-place', 'issued']);
  const printed = styleVariables('<text variable="edition issued"/><names variable="author">');
  assert.deepEqual(first(printed), ['title', 'edition', 'issued']);
  assert.equal(fieldGroups('book', printed).more.find(({ variable }) => variable === 'publisher')?.prints, false);
  assert.equal(fieldLabel('map', 'issued', 'mla'), 'Publication date');
  assert.equal(fieldLabel('constructor', 'page', 'apa'), 'Pages');
});

test('a source has a line of its own whatever is known of it', () => {
  const line = (fields: object) => sourceLine({ id: 'a', type: 'book', ...fields });
  assert.equal(line({}), '(no title)');
  const board = { editor: [{ literal: 'The Board' }], issued: { literal: 'Spring 1697' } };
  assert.equal(line({ ...board, title: 1984 }), 'The Board, 1984 (Spring 1697)');
});
