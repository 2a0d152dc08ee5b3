import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cleanOutput } from '../src/main/ai/cleanOutput.ts';
import { parseEditorJson } from '../src/main/ai/editor/reply.ts';
import { extractMeta } from '../src/main/import/detection/index.ts';
import { readStyleSheet } from '../src/main/import/readers/epub/looks.ts';
import { withoutForeignMarks } from '../src/main/import/readers/foreignMarkdown.ts';
import { parseDayLine } from '../src/shared/book/dateLines.ts';
import { slugFor } from '../src/shared/characters/entry.ts';
import { locateAnchor } from '../src/window/editor/marks/anchors.ts';

// What others wrote is read in a time that grows as its length does. Where it grew with the square, or faster, a case here
// would take an hour or never end.

const SIZE = 1_000_000;
const between = (filling: string) => `a${filling.repeat(SIZE / filling.length)}b`;

const unchanged: [what: string, read: (text: string) => string, text: string][] = [
  ['a rewritten passage with a long blank', (text) => cleanOutput(text, ''), between(' ')],
  ['a rewritten passage of many paragraphs', (text) => cleanOutput(text, ''), between('b\n\n')],
  ['dots in braces', withoutForeignMarks, `(please print){${'.'.repeat(SIZE)}`],
  ['opening brackets', withoutForeignMarks, between('[')],
  ['a heading with a long blank', withoutForeignMarks, `# ${between(' ')}`],
  ['colons at the start of a line', withoutForeignMarks, `${':'.repeat(SIZE)}  !`],
];
for (const [what, read, text] of unchanged)
  test(`${what}: read to its end, and left as it is`, () => assert.ok(read(text) === text));

test('an answer with a long blank is no review', () => assert.equal(parseEditorJson(between(' ')), null));

test('a manuscript of empty lines names no publisher', () => {
  const meta = {};
  extractMeta(between('\n'), meta);
  assert.deepEqual(meta, {});
});

test('thousands of spans, one in the other', () => {
  const depth = SIZE / 10;
  assert.equal(withoutForeignMarks(`${'['.repeat(depth)}sea${']{.a}'.repeat(depth)}`), 'sea');
});

test('a style sheet that is none', () => {
  for (const filling of ['a', '@', '/*']) assert.equal(readStyleSheet(between(filling)).size, 0);
});

test('a line of brackets under a date', () => assert.equal(parseDayLine(between('[ ')), undefined));

test('a comment on many empty paragraphs', () => {
  const text = between('\n');
  assert.equal(locateAnchor({ text, toPos: (at) => at }, { quote: `a${'\n\n'.repeat(20)}c` }), null);
});

test('a cast of people who all have one name', () => {
  const taken = new Set<string>();
  for (let person = 0; person < 50_000; person++) taken.add(slugFor('Ann', taken));
  assert.deepEqual([taken.size, taken.has('ann-2'), taken.has('ann-50000')], [50_000, true, true]);
});
