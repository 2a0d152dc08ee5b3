import assert from 'node:assert/strict';
import { test } from 'node:test';
import { convertDateEntries, dateHeadingText, scanDateEntries } from '../../../src/shared/book/dateEntries.ts';
import { parseDateLine } from '../../../src/shared/book/dateLines.ts';

test('a paragraph that is only a date is read, whatever its form', () => {
  const cases: [text: string, month: number, day: number, year?: number, weekday?: number][] = [
    ['**Tuesday, January 1, 1974.**', 0, 1, 1974, 2],
    ['Jan. 3', 0, 3],
    ['Sun Jan 1st', 0, 1, undefined, 0],
    ['May 5th, Monday', 4, 5, undefined, 1],
    ["3 May '74", 4, 3, 1974],
    ['3 May 49', 4, 3, 2049],
    ['*the 3rd of May, ’50:*', 4, 3, 1950],
    ['1/3/74', 0, 3, 1974],
    ['13\\.5\\.74', 4, 13, 1974],
    ['2024-02-29', 1, 29, 2024],
    ['Feb 29, 2023', 1, 29, 2023],
    ['thurs.  sept 9', 8, 9, undefined, 4],
  ];
  for (const [text, month, day, year, weekday] of cases)
    assert.deepEqual(
      parseDateLine(text),
      { month, day, ...(year && { year }), ...(weekday !== undefined && { weekday }) },
      text,
    );
  for (const text of [
    '13/13/74',
    'Feb 30',
    'Monday',
    'May',
    '',
    'On May 5 we left',
    `May 5,${' '.repeat(9)}1974${'.'.repeat(9)}x`,
  ])
    assert.equal(parseDateLine(text), undefined, text);
});

/** The lines that a scan finds: "d" before a date, "h" before a heading, "r" before a repeated day. */
function found(...paragraphs: string[]): string[] {
  const { dates, already, repeats } = scanDateEntries(paragraphs.join('\n\n'));
  const named = { d: dates, h: already, r: repeats };
  return Object.entries(named)
    .flatMap(([kind, entries]) => entries.map(({ line, text }) => ({ line, shown: `${kind} ${text}` })))
    .sort((a, b) => a.line - b.line)
    .map(({ shown }) => shown);
}

test('dates, headings that are dates, and day lines that repeat them', () => {
  const cases: [paragraphs: string[], found: string[]][] = [
    [
      ['## January 1, 1974', 'Tuesday.'],
      ['h ## January 1, 1974', 'r Tuesday.'],
    ],
    [['## January 2, 1974', 'Tuesday.'], ['h ## January 2, 1974']],
    [
      ['Jan 3', 'Monday', '3 Jan'],
      ['d Jan 3', 'r Monday', 'r 3 Jan'],
    ],
    [
      ['Aug 26', '*[in pencil]*', '26 Aug [sic]'],
      ['d Aug 26', 'r 26 Aug [sic]'],
    ],
    [
      ['May 1', 'Some text.', 'May 1', 'Text.', 'May 2'],
      ['d May 1', 'r May 1', 'd May 2'],
    ],
    [['May 1', '* * *', 'Monday'], ['d May 1']],
    [['May 1', 'two\nlines', 'Monday'], ['d May 1']],
    [
      ['May 1, 1974', 'May 1, 1975'],
      ['d May 1, 1974', 'd May 1, 1975'],
    ],
    [[`# May 1,${' '.repeat(3000)}1974 ##`], [`h # May 1,${' '.repeat(3000)}1974 ##`]],
    [['## Notes', '1. May 1', '> May 2', 'May 3\nand more'], []],
    // Dates inside a note or a list item stay there; an indented paragraph of the chapter is one like any other.
    [['[^1]: A note', '    May 1', '- item', '  May 2', 'text', '   May 3'], ['d May 3']],
  ];
  for (const [paragraphs, expected] of cases) assert.deepEqual(found(...paragraphs), expected, paragraphs.join(' / '));
});

test('dates become headings, and repeated days go', () => {
  const diary = 'May 1, 1974:\r\n\r\nWednesday\r\n\r\nText.\r\n\r\n**May 2.**\r\n\r\nThursday';
  assert.deepEqual(convertDateEntries(diary, { removeRepeats: true, level: 3 }), {
    md: '### May 1, 1974\n\nText.\n\n### May 2\n',
    headings: 2,
    removed: 2,
  });
  assert.deepEqual(convertDateEntries(diary, { headings: false }), {
    md: diary.replaceAll('\r', ''),
    headings: 0,
    removed: 0,
  });
  assert.equal(dateHeadingText('_May 1, Mon._ '), 'May 1, Mon.');
});
