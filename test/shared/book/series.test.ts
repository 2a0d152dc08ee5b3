import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cleanNumbering, SERIES_NUMBER_RE, seriesLineText, seriesNumeral } from '../../../src/shared/book/series.ts';

test('a number in its series is written as the series wants', () => {
  const cases: [number: string, arabic: string, words: string, roman: string][] = [
    ['2', '2', 'Two', 'II'],
    ['21', '21', 'Twenty-One', 'XXI'],
    ['007', '7', 'Seven', 'VII'],
    ['0', '0', 'Zero', '0'],
    ['0100', '100', '0100', 'C'],
    ['2.5', '2.5', '2.5', '2.5'],
  ];
  for (const [number, ...written] of cases) {
    assert.deepEqual(
      ['arabic', 'words', 'roman'].map((numerals) => seriesNumeral(number, numerals)),
      written,
    );
  }
});

test('the series line puts name and number in the order chosen', () => {
  const cases: [name: string, number: unknown, numbering: unknown, line: string][] = [
    [' S ', 2, undefined, 'S, Book 2'],
    ['S', '2', { word: 'Vol.', order: 'numberFirst' }, 'Vol. 2 of S'],
    ['S', '2', { word: '', order: 'numberFirst' }, 'S 2'],
    ['S', ' ', { word: 'No.' }, 'S'],
    [' ', '2', {}, ''],
  ];
  for (const [name, number, numbering, line] of cases) assert.equal(seriesLineText(name, number, numbering), line);
  assert.deepEqual(cleanNumbering({ word: 'Tome', numerals: 'roman' }), {
    word: 'Book',
    numerals: 'roman',
    order: 'nameFirst',
  });
});

test('numbers in a series have at most two decimals', () => {
  assert.ok(['2', '2.5', '2.50', '1234'].every((text) => SERIES_NUMBER_RE.test(text)));
  assert.ok(!['12345', '2.555', '2.', '.5', '2 ', 'II'].some((text) => SERIES_NUMBER_RE.test(text)));
});
