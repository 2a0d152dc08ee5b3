import assert from 'node:assert/strict';
import { test } from 'node:test';
import { takeLines } from '../../../src/main/pdf/layout/lines.ts';

import type { Block } from '../../../src/shared/book/types.ts';
import { breakBlock, heading, layout, linesByPage, linesOf, paragraph, slotsOf } from './proof.ts';

/** Lays a chapter's blocks out from a page's top. */
const body = (blocks: Block[], pdf = {}) => {
  const L = layout({ pdf: { leadIn: 'none', ...pdf } });
  L.newPage('text');
  L.chapterBody(blocks);
  L.dropEmptyPage();
  return L;
};

test('the baseline grid', () => {
  const L = layout();
  assert.equal(L.lpp, 31);
  assert.equal(Math.round((L.baseline(30) - L.g.top) * 100) / 100, 493.35);
  assert.equal(layout({ geom: { ...L.g, H: 160 } }).lpp, 4, 'a tiny page still takes four lines');
});

test('no first or last line of a paragraph stands alone', () => {
  const cases: [n: number, room: number, start: boolean, taken: number][] = [
    [2, 1, true, 0],
    [3, 2, true, 0],
    [5, 4, true, 3],
    [4, 3, true, 2],
    [9, 4, true, 4],
    [5, 5, true, 5],
    [3, 2, false, 1],
    [2, 1, false, 1],
  ];
  for (const [n, room, start, taken] of cases) assert.equal(takeLines(n, room, start, 31), taken, `${n} in ${room}`);

  assert.deepEqual(linesByPage(body([paragraph(linesOf(29)), paragraph(linesOf(3))])), [29, 3]);
  assert.deepEqual(linesByPage(body([paragraph(linesOf(27)), paragraph(linesOf(5))])), [30, 2]);
  assert.deepEqual(linesByPage(body([paragraph(linesOf(30)), paragraph(linesOf(40))])), [30, 31, 9]);
  assert.deepEqual(linesByPage(body([paragraph(linesOf(62))])), [31, 31], 'full pages leave no empty one behind');
});

test('stanzas that an empty line parts are kept as paragraphs are', () => {
  const poem = Array.from({ length: 8 }, (_, at) => [
    ...(at ? [{ br: true } as const, { br: true } as const] : []),
    ...linesOf(4),
  ]);
  const L = body([paragraph(linesOf(3)), paragraph(poem.flat())]);
  // Before the sixth stanza, 28 of 31 lines are taken.
  assert.deepEqual(slotsOf(L, 0).slice(-2), [28, 29]);
  assert.deepEqual(slotsOf(L, 1).slice(0, 4), [0, 1, 3, 4]);
});

test('a long text that has two line breaks between its paragraphs is laid out to its end', () => {
  const text = Array.from({ length: 10_000 }, () => [...linesOf(1), { br: true } as const, { br: true } as const]);
  const lines = linesByPage(body([paragraph(text.flat())]));
  assert.equal(
    lines.reduce((sum, count) => sum + count, 0),
    10_000,
  );
});

test('a page keeps its text for the index, words whole and markers left out', () => {
  const L = layout({ hyphenator: (word, hyphen) => word.replace('callme', `callme${hyphen}`) });
  L.newPage('text');
  L.paragraph([{ text: 'callmeishmael' }, { text: '1', sup: true }, { text: ' yes' }], { width: 70 });
  L.paragraph([{ text: 'callmeishmael yes, mid—ship 東京' }], { width: 50, first: true });
  assert.equal(L.page.text, 'callmeishmael yes\ncallmeishmael\nyes, mid—ship 東京\n');
});

test('headings and single italic lines stay with the text that they introduce', () => {
  const verse = paragraph([{ text: 'a line of verse', i: true }]);
  const filled = (n: number, ...rest: Block[]) => linesByPage(body([paragraph(linesOf(n)), ...rest]));
  assert.deepEqual(filled(25, heading('Sub'), paragraph(linesOf(5))), [29, 2]);
  assert.deepEqual(filled(27, heading('Sub'), paragraph(linesOf(5))), [30, 3], 'two lines fit under it');
  assert.deepEqual(filled(28, heading('Sub'), paragraph(linesOf(5))), [28, 6]);
  assert.deepEqual(filled(27, heading('Sub'), heading('Subsub'), paragraph(linesOf(5))), [27, 7]);
  assert.deepEqual(filled(30, verse, paragraph(linesOf(5))), [30, 6]);
  assert.deepEqual(
    filled(29, verse, heading('Sub'), paragraph(linesOf(5))),
    [30, 6],
    'before a heading it may end a page',
  );
});

test('scene breaks, blank lines and page breaks keep to the grid', () => {
  const stars = '*   *   *';
  const at = (n: number, pdf = {}) => {
    const L = body([paragraph(linesOf(n)), breakBlock('hr'), paragraph(linesOf(2))], pdf);
    const page = L.pages.length - 1;
    return [page, ...slotsOf(L, page, stars), ...slotsOf(L, page, 'line').slice(page === 0 ? n : 0)];
  };
  assert.deepEqual(at(20), [0, 21, 23, 24]);
  assert.deepEqual(at(28), [1, 0, 2, 3], 'it starts the next page without space above');
  assert.deepEqual(at(20, { sceneBreakSpace: false }), [0, 20, 21, 22]);
  assert.deepEqual(at(20, { sceneBreak: 'blank' }), [0, 23, 24]);

  const broken = body([
    breakBlock('blank'),
    paragraph('a'),
    breakBlock('blank'),
    paragraph('b'),
    breakBlock('pagebreak'),
  ]);
  assert.deepEqual([broken.pages.length, ...slotsOf(broken, 0)], [1, 0, 2]);
});

test('list items and quotations are set in from the margin, an item’s first words with its marker', () => {
  const list = { ordered: true, index: 3, depth: 2 };
  const L = body([
    paragraph('item', { list }),
    paragraph('more', { list: { ...list, continued: true } }),
    paragraph('quoted', { quote: true }),
    paragraph('plain'),
    paragraph('next'),
  ]);
  const texts = L.pages[0]!.ops.filter((op) => op.t === 'text' && op.text !== 'item');
  const found = texts.map((op) => op.t === 'text' && [op.text, Number(op.x.toFixed(2))]);
  assert.deepEqual(found, [
    ['3.\u00a0', 32.2],
    ['more', 53.8],
    ['quoted', 20.7],
    ['plain', 21.6],
    ['next', 21.6],
  ]);
});

test('an opener leaves its heading on the grid, and a recto gets a blank page before it', () => {
  const L = layout();
  L.newPage('text');
  L.paragraph(linesOf(31));
  L.continuePage();
  L.opener({ label: 'Chapter 1', title: 'Loomings' });
  assert.deepEqual([L.pages.length, L.line, ...slotsOf(L, 1)], [2, 15, 9, 12], 'the empty page before it is gone');
  L.ctx = { section: 'body', chapter: 'Two', part: '' };
  L._push('text');
  L.paragraph([{ text: 'text' }]);
  L.opener({ recto: true });
  assert.deepEqual(
    L.pages.slice(2).map(({ role, section }) => [role, section]),
    [
      ['text', 'body'],
      ['blank', 'body'],
      ['opener', 'body'],
    ],
  );
  assert.equal(L.line, 0);
});
