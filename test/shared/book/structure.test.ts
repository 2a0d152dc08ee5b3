import assert from 'node:assert/strict';
import { test } from 'node:test';
import { numberToWords, romanToNumber, wordsToNumber } from '../../../src/shared/book/numerals.ts';
import {
  allChapters,
  computeLabels,
  findItem,
  insertItem,
  moveItem,
  moveToContainer,
  removeItem,
  runningSample,
  updateItem,
} from '../../../src/shared/book/structure/index.ts';
import type { BodyEntry, Section, Structure } from '../../../src/shared/book/types.ts';
import { chapter, drawn, tree } from './trees.ts';

const EMPTY: Structure = { front: [], body: [], back: [] };

test('labels count chapters through the book, and on their own in independent parts', () => {
  const m = tree('preface | -prologue a P(b c) Q!(-d e) f | thanks');
  const labels = [...computeLabels(m)].map(([id, { label, partId }]) => [id, label, partId].filter(Boolean).join('/'));
  assert.deepEqual(labels, [
    'preface/Front matter',
    'prologue',
    'a/Chapter 1',
    'P/Part One',
    'b/Chapter 2/P',
    'c/Chapter 3/P',
    'Q/Part Two',
    'd/Q',
    'e/Chapter 1/Q',
    'f/Chapter 4',
    'thanks/Back matter',
  ]);
  const inWords = computeLabels(m, { chapterNumberStyle: 'words', partNumberStyle: 'digits' });
  assert.equal(inWords.get('f')?.heading, 'Chapter Four: f');
  assert.equal(inWords.get('P')?.heading, 'Part 1: P');
  assert.deepEqual(computeLabels({ front: [{ ...chapter('x'), title: '' }] }).get('x'), {
    kind: 'front',
    label: 'Front matter',
    heading: 'Untitled',
  });
  assert.equal(computeLabels({ body: [{ ...chapter('x'), title: 1984 }] }).get('x')?.heading, 'Chapter 1: 1984');
});

test('a chapter moves one step at a time across every border, a part past whole entries', () => {
  const before = 'i | a P(b c) d Q() R(e) | z';
  const cases: [id: string, direction: 'up' | 'down', after: string | null][] = [
    ['i', 'up', null],
    ['i', 'down', '| i a P(b c) d Q() R(e) | z'],
    ['a', 'up', 'i a | P(b c) d Q() R(e) | z'],
    ['a', 'down', 'i | P(a b c) d Q() R(e) | z'],
    ['b', 'up', 'i | a b P(c) d Q() R(e) | z'],
    ['b', 'down', 'i | a P(c b) d Q() R(e) | z'],
    ['c', 'down', 'i | a P(b) c d Q() R(e) | z'],
    ['d', 'up', 'i | a P(b c d) Q() R(e) | z'],
    ['d', 'down', 'i | a P(b c) Q(d) R(e) | z'],
    ['e', 'down', 'i | a P(b c) d Q() R() e | z'],
    ['z', 'up', 'i | a P(b c) d Q() R(e) z |'],
    ['z', 'down', null],
    ['P', 'up', 'i | P(b c) a d Q() R(e) | z'],
    ['P', 'down', 'i | a d P(b c) Q() R(e) | z'],
    ['Q', 'down', 'i | a P(b c) d R(e) Q() | z'],
    ['R', 'up', 'i | a P(b c) d R(e) Q() | z'],
    ['R', 'down', null],
    ['nobody', 'up', null],
  ];
  for (const [id, direction, after] of cases) {
    const m = tree(before);
    const moved = moveItem(m, id, direction);
    assert.equal(drawn(moved), after ?? before, `${id} ${direction}`);
    assert.equal(
      moved === m,
      after === null,
      `${id} ${direction}: the given record comes back only when nothing moved`,
    );
    assert.deepEqual(m, tree(before));
  }
  const first = tree('| P(a) b |');
  assert.equal(moveItem(first, 'P', 'up'), first);
});

test('chapters move to sections and parts, and nothing else does', () => {
  const m = tree('i | a P(b) | z');
  const cases: [id: string, section: Section, partId: string | undefined, after: string | null][] = [
    ['a', 'body', 'P', 'i | P(b a) | z'],
    ['b', 'body', undefined, 'i | a P() b | z'],
    ['b', 'back', 'P', 'i | a P() | z b'],
    ['a', 'body', 'gone', null],
    ['P', 'back', undefined, null],
    ['a', 'isbns' as Section, undefined, null],
  ];
  for (const [id, section, partId, after] of cases) {
    const moved = moveToContainer(m, id, section, partId);
    if (after === null) assert.equal(moved, m);
    else assert.equal(drawn(moved), after);
  }
});

test('new entries find their place beside or inside an anchor', () => {
  const added = { N: tree('| N() |').body[0] as BodyEntry, n: chapter('n') };
  const cases: [entry: 'N' | 'n', options: Parameters<typeof insertItem>[2], after: string][] = [
    ['n', undefined, 'i | a P(b c) n | z'],
    ['n', { section: 'front' }, 'i n | a P(b c) | z'],
    ['n', { anchorId: 'P', where: 'into' }, 'i | a P(b c n) | z'],
    ['n', { anchorId: 'b', where: 'into' }, 'i | a P(b n c) | z'],
    ['n', { anchorId: 'b', where: 'before' }, 'i | a P(n b c) | z'],
    ['n', { anchorId: 'P' }, 'i | a P(b c) n | z'],
    ['n', { anchorId: 'gone', section: 'back' }, 'i | a P(b c) | z n'],
    ['N', { section: 'back' }, 'i | a P(b c) N() | z'],
    ['N', { anchorId: 'i' }, 'i | N() a P(b c) | z'],
    ['N', { anchorId: 'z', where: 'before' }, 'i | a P(b c) N() | z'],
    ['N', { anchorId: 'b', where: 'before' }, 'i | a N() P(b c) | z'],
    ['N', { anchorId: 'P', where: 'into' }, 'i | a P(b c) N() | z'],
  ];
  for (const [entry, options, after] of cases) {
    assert.equal(drawn(insertItem(tree('i | a P(b c) | z'), added[entry], options)), after);
  }
});

test('a removed part leaves its chapters unless they go along; fields of other programs stay', () => {
  const m = tree('| a P(b c) d |');
  assert.deepEqual(
    [removeItem(m, 'P'), removeItem(m, 'P', false), removeItem(m, 'b')].map(({ manifest, removed }) => [
      drawn(manifest),
      removed.map(({ id }) => id).join(' '),
    ]),
    [
      ['| a b c d |', ''],
      ['| a d |', 'b c'],
      ['| a P(c) d |', 'b'],
    ],
  );
  assert.equal(removeItem(m, 'gone').manifest, m);

  const foreign = { front: [], body: [{ ...chapter('-x'), mood: 'dark' }], back: [] };
  const changed = updateItem(foreign, 'x', { title: 'New', unnumbered: undefined });
  assert.deepEqual(changed.body, [{ ...chapter('x'), title: 'New', mood: 'dark' }]);
  assert.ok(!Object.hasOwn(changed.body[0] ?? {}, 'unnumbered'));
});

test('entries are found with the list that holds them', () => {
  const m = tree('| a P(b c) |');
  const found = findItem(m, 'c');
  assert.equal(found?.part, m.body[1]);
  assert.equal(found?.container[found.index], found?.item);
  assert.equal(findItem(m, 'P')?.part, null);
  assert.equal(findItem(m, 'x'), null);
  assert.deepEqual(allChapters(EMPTY), []);
});

test('running heads get an example with a title', () => {
  const m = tree('| -a P() Q(b c) |');
  const [a, , q] = m.body;
  if (a) a.title = ' ';
  if (q?.type === 'part' && q.chapters[0]) q.chapters[0].title = '';
  const styles = { chapterNumberStyle: 'digits', partNumberStyle: 'words' };
  assert.deepEqual(runningSample({ ...m, ...styles }), {
    part: { label: 'Part Two', title: 'Q' },
    partChapter: 'c',
    chapter: 'c',
  });
  assert.deepEqual(runningSample({ ...EMPTY, ...styles }), { part: null, partChapter: '', chapter: '' });
});

test('numbers are written in words and read from words and roman numerals', () => {
  assert.deepEqual([0, 21, 40, 105, 342, 1000].map(numberToWords), [
    'Zero',
    'Twenty-One',
    'Forty',
    'One Hundred Five',
    'Three Hundred Forty-Two',
    '1000',
  ]);
  const words: [string, number | null][] = [
    ['Twenty One', 21],
    [' one-hundred five ', 105],
    ['tenth', 10],
    ['two hundred', null],
    ['zero', null],
    ['', null],
  ];
  for (const [text, number] of words) assert.equal(wordsToNumber(text), number, text);
  const roman: [string, number | null][] = [
    ['XIV', 14],
    ['cccxcix', 399],
    ['iiii', 4],
    ['vx', 5],
    ['cd', null],
    ['xiv3', null],
    ['', null],
  ];
  for (const [text, number] of roman) assert.equal(romanToNumber(text), number, text);
});
