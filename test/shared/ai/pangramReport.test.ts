import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parsePangramReport } from '../../../src/shared/ai/pangramReport.ts';
import { matchPangramReport, type PangramSegment } from '../../../src/shared/ai/reportText.ts';
import type { PdfTextItem } from '../../../src/shared/import/types.ts';

const HEAD = ['AI Detection Report', 'Pangram 3.1 July 4, 2026'];

/** A page of lines from its top, in type of 10 points. */
const page = (...lines: string[]): PdfTextItem[] =>
  lines.map((s, at) => ({ s, x: 50, y: 700 - 14 * at, w: 5 * s.length, h: 10 }));

test('the passages of a report go over its pages; footers and small counts are none of their words', () => {
  const first = page(...HEAD, 'AI 30 Words medium Confidence', 'One two', 'Page 1 / 2');
  const count = { s: '3', x: 95, y: 658, w: 3, h: 6 };
  const second = page('three.', 'Human Written 1,070 Words Low Confidence', 'Four.', '4 July Page 2 / 2');
  const report = parsePangramReport([[...first, count], second]);
  assert.ok(report.ok);
  assert.deepEqual(report.segments, [
    { label: 'AI', words: 30, confidence: 'Medium', text: 'One two three.' },
    { label: 'Human Written', words: 1070, confidence: 'Low', text: 'Four.' },
  ]);
  const { aiPercent, humanPercent, version, reportDate } = report.summary;
  assert.deepEqual([aiPercent, humanPercent, version, reportDate], [2.7, 97.3, 'Pangram 3.1', 'July 4, 2026']);
});

test('what is no report, or says nothing of any passage, is refused', () => {
  for (const [lines, reason] of [
    [['A novel'], /not a Pangram/],
    [HEAD, /no passages/],
  ] as const) {
    const report = parsePangramReport([page(...lines), page(...HEAD, 'AI 3 Words Low Confidence')].slice(0, 1));
    assert.match(report.ok ? '' : report.error, reason);
  }
});

const segments = (...texts: string[]): PangramSegment[] =>
  texts.map((text) => ({ label: 'AI', words: 1, confidence: 'High', text }));

test('a report fits its text whatever became of spaces, invisible characters and ligatures', () => {
  const text = 'The ﬁrst…\n\nSec\u00ADond \uFFFC one. 🌊';
  const match = matchPangramReport(text, segments('The  first...', '', 'Second one. 🌊'));
  assert.ok(match.ok);
  assert.deepEqual(
    match.windows.map(({ start, end }) => text.slice(start, end)),
    ['The ﬁrst…', 'Sec\u00ADond \uFFFC one. 🌊'],
  );
});

test('a report on another text is refused, with the place where they part', () => {
  const reasonFor = (report: string) => {
    const match = matchPangramReport('One two three.', segments(report));
    return match.ok ? [] : [match.reason, match.at, match.report];
  };
  assert.deepEqual(reasonFor('Zero'), ['different', 0, 'Zero']);
  assert.deepEqual(reasonFor('One two'), ['reportShorter', 8, 'One two']);
  assert.deepEqual(reasonFor('One two three. Four'), ['chapterShorter', 14, 'One two three. Four']);
  assert.deepEqual(reasonFor('One too three.'), ['differs', 5, 'One too three.']);
});
