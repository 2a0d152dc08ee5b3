import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  chapterRefs,
  countRefs,
  mdToBlocks,
  notePlainText,
  notesToMd,
} from '../../../../src/shared/book/markdown/index.ts';
import { blocksToMd } from './blocksToMd.ts';

test('notes are written as numbered definitions', () => {
  assert.equal(notesToMd(['One.', 'Two.\r\n \n  Second']), '[^1]: One.\n\n[^2]: Two.\n\n      Second');
  assert.equal(notesToMd(['']), '[^1]:');
  assert.equal(notesToMd([]), '');
});

test('a save numbers notes in the order of their markers', () => {
  const md = 'x[^b] y[^a] z[^b]\n\n[^a]: A\n\n[^b]: B';
  assert.equal(blocksToMd(mdToBlocks(md, { refs: true })), 'x[^1] y[^2] z[^3]\n\n[^1]: B\n\n[^2]: A\n\n[^3]: B\n');
});

test('the notes and citations of a chapter in text order', () => {
  const md = '[@a] x[^n]\n\n> [@b]\n\n[^n]: See [@c] and [@d; @e]';
  const keys = chapterRefs(md).map((ref) =>
    'cite' in ref ? ref.cite.map(({ key }) => key) : ref.cites.map((cite) => cite.map(({ key }) => key)),
  );
  assert.deepEqual(keys, [['a'], [['c'], ['d', 'e']], ['b']]);
  assert.deepEqual(countRefs(md), { notes: 1, citations: 2, noteCitations: 2 });
  assert.deepEqual(chapterRefs('\\[@a]'), []);
  assert.equal(notePlainText('One *two*\\\nthree [@a, p. 4]\n\n* * *\n\nfour'), 'One two three [@a, p. 4]\nfour');
});
