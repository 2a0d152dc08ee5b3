import assert from 'node:assert/strict';
import { test } from 'node:test';
import { attachNotes, noteLine, openNotes } from '../../../src/shared/book/comments.ts';
import { mdToBlocks } from '../../../src/shared/book/markdown/index.ts';
import type { StickyNote } from '../../../src/shared/book/types.ts';

const comment = (quote: string, text = 'Check', resolved = false): StickyNote => ({
  id: quote,
  quote,
  text,
  resolved,
  prefix: '',
  suffix: '',
  color: 'yellow',
  created: '',
  updated: '',
  resolvedAt: '',
});

test('only open comments with a text are printed', () => {
  const open = comment('a');
  const all = { one: [open, comment('b', 'x', true)], two: [comment('c', ' \n')], three: 'broken' as never };
  assert.deepEqual(openNotes(all), { one: [open] });
  assert.deepEqual(openNotes(null), {});
});

test('a comment stands with the paragraph that holds its passage, else with the last one', () => {
  const chapter = '# Fog\n\nThe *storm*\\\ncame   early.\n\nThe storm came late.\n\n* * *';
  const cases: [quote: string, blocks: number[]][] = [
    ['The storm', [1]],
    ['storm came\tearly.\n\nThe storm', [1]],
    ['came late', [2]],
    ['storm  came early .', [1]], // with a note before the full stop
    ['calm', [2]],
    ['', [2]],
  ];
  for (const [quote, expected] of cases) {
    const blocks = attachNotes(mdToBlocks(chapter), [comment(quote)]);
    assert.deepEqual(
      blocks.flatMap(({ notes }, i) => (notes ? [i] : [])),
      expected,
      quote,
    );
  }
  const [, block] = attachNotes(mdToBlocks(chapter), [comment('The storm'), comment('storm')]);
  assert.deepEqual(
    block?.notes?.map(({ id }) => id),
    ['The storm', 'storm'],
  );
  assert.ok(attachNotes(mdToBlocks('* * *'), [comment('x')]).every(({ notes }) => !notes));
});

test('of several paragraphs with the words, the one is meant that stands where the passage stood', () => {
  const chapter =
    'He nodded.\n\nThe rain, and then fog.\n\nHe nodded.\n\nThe wind, and then rain. So they and he went.';
  const cases: [passage: Partial<StickyNote>, block: number][] = [
    [{ quote: 'and', prefix: 'He nodded. The wind, ', suffix: ' then rain.' }, 3],
    [{ quote: 'He nodded.', prefix: 'The rain, and then fog. ', suffix: ' The wind, and' }, 2],
    [{ quote: 'He nodded.\n\nThe rain', prefix: '', suffix: ', and then rain.' }, 0],
    [{ quote: 'and', prefix: 'Nobody knew ', suffix: ' all of it.' }, 1],
  ];
  for (const [passage, expected] of cases) {
    const blocks = attachNotes(mdToBlocks(chapter), [{ ...comment(''), ...passage }]);
    assert.equal(
      blocks.findIndex(({ notes }) => notes),
      expected,
      JSON.stringify(passage),
    );
  }
});

test('a comment fits in one line', () => {
  assert.equal(noteLine(comment('The\nstorm', 'Check  the dates')), 'on “The storm”: Check the dates');
  assert.equal(noteLine(comment('x'.repeat(61), 'Cut')), `on “${'x'.repeat(58)}…”: Cut`);
  assert.equal(noteLine(comment(' ', 'Alone')), 'Alone');
});
