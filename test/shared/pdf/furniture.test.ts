import assert from 'node:assert/strict';
import { test } from 'node:test';
import { runningText } from '../../../src/shared/pdf/furniture.ts';

test('a running head names what the book calls it, and the chapter where that is missing', () => {
  const coauthor = { role: 'coauthor', custom: '', name: 'B. Other' };
  const m = { title: 'Proof', author: 'A. Writer', contributors: [coauthor] };
  const page = { chapter: 'Landfall', partInfo: { label: 'Part One', title: 'Sea' }, sub: 'Dawn' };
  const outside = { chapter: 'Landfall' };
  const cases = [
    ['title', 'Proof', 'Proof'],
    ['author', 'A. Writer and B. Other', 'A. Writer and B. Other'],
    ['part', 'Part One: Sea', 'Landfall'],
    ['partChapter', 'Part One: Sea, Landfall', 'Landfall'],
    ['subheading', 'Dawn', 'Landfall'],
    ['custom', 'Own', 'Own'],
    ['none', '', ''],
  ] as const;
  for (const [kind, inPart, alone] of cases) {
    assert.deepEqual([runningText(kind, 'Own', m, page), runningText(kind, 'Own', m, outside)], [inPart, alone]);
  }
});
