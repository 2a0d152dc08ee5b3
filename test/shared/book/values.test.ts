import assert from 'node:assert/strict';
import { test } from 'node:test';
import { textOf, toNumber } from '../../../src/shared/book/values.ts';

test('stored values read as texts and numbers without ever failing', () => {
  const cases: [unknown, string, number][] = [
    [undefined, '', Number.NaN],
    [null, '', 0],
    [1984, '1984', 1984],
    [false, 'false', 0],
    [' 6 ', ' 6 ', 6],
    ['.5', '.5', 0.5],
    ['0x10', '0x10', Number.NaN],
    ['Infinity', 'Infinity', Number.NaN],
    ['six', 'six', Number.NaN],
    ['  ', '  ', 0],
    [['Ada', 'Ben'], 'Ada, Ben', Number.NaN],
    [{ name: 'Ada' }, '{"name":"Ada"}', Number.NaN],
  ];
  for (const [value, text, number] of cases) {
    assert.equal(textOf(value), text);
    assert.equal(toNumber(value), number);
  }
});
