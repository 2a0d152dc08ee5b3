import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Run } from '../../../src/shared/book/types.ts';
import { layout, linesOf, type NoteInput, references } from './proof.ts';

/** A line of text with the markers of notes. */
const marked = (...ids: string[]): Run[] => [{ text: 'line' }, ...ids.map((id) => ({ text: '1', sup: true, ref: id }))];

/** Lays out `before` lines of text and a line that carries the notes. */
const withNotes = (before: number, notes: Record<string, NoteInput>, after = 0) => {
  const L = layout({ refs: references(notes) });
  L.newPage('text');
  if (before) L.paragraph(linesOf(before));
  L.paragraph(marked(...Object.keys(notes)));
  if (after) L.paragraph(linesOf(after, 'after'));
  L.flushNotes();
  L.dropEmptyPage();
  L.finishFootnotes();
  return L;
};
const noteLines = (L: ReturnType<typeof layout>) => L.pages.map(({ footLines = 0 }) => footLines);
const markedPage = (L: ReturnType<typeof layout>) => L.pages.findIndex((page) => page.markers);

test('notes take whole slots of the grid from the text', () => {
  const L = layout();
  L.newPage('text');
  assert.deepEqual(
    [0, 1, 2, 3, 4, 5, 6, 7].map((n) => L.footSlots(n)),
    [0, 2, 2, 3, 4, 5, 5, 6],
  );
  assert.deepEqual([L.footRoom(0), L.footRoom(0, 23), L.footRoom(30)], [41, 30, 0]);
});

test('a note stands on the page of its marker, or the line goes on with it', () => {
  assert.deepEqual([markedPage(withNotes(28, { n1: 1 })), markedPage(withNotes(29, { n1: 1 }))], [0, 1]);
  const moved = withNotes(28, { n1: 3 });
  assert.deepEqual([markedPage(moved), ...noteLines(moved)], [1, 0, 3], 'three lines are never split');
  const split = withNotes(28, { n1: 4 });
  assert.deepEqual([markedPage(split), ...noteLines(split)], [0, 2, 2]);
  const rules = split.pages.map(({ ops }) => ops.find((op) => op.t === 'rule'));
  assert.deepEqual(
    rules.map((rule) => rule?.t === 'rule' && Math.round(rule.x2 * 10) / 10),
    [99.6, 298.8],
  );
  const last = split.pages[0]!.ops.at(-1);
  assert.ok(last?.t === 'text' && last.y === split.baseline(30), 'the last note line stands on the last baseline');
});

test('notes keep their order, leave room for text, and end before the next chapter', () => {
  const ordered = withNotes(20, { n1: 30, n2: 1 });
  assert.deepEqual(
    ordered.pages[1]!.foot?.map(({ id, first, cont }) => [id, first ?? false, cont ?? false]),
    [
      ['n1', false, true],
      ['n2', true, false],
    ],
  );
  const long = withNotes(0, { n1: 100 }, 40);
  assert.deepEqual(noteLines(long), [39, 30, 30, 1]);
  assert.ok(long.pages[1]!.text.startsWith('after'));

  const atEnd = withNotes(0, { n1: 120 });
  assert.deepEqual(noteLines(atEnd), [39, 41, 40], 'pages of notes alone');
  atEnd.opener({ title: 'Next' });
  assert.equal(atEnd.pages.at(-1)?.foot, undefined);
});

test('notes of the back matter stay off the foot of the page, and symbols stand without a full stop', () => {
  const L = withNotes(3, { n1: { lines: 1, placement: 'back' }, n2: { lines: 0, markers: 'symbols', marker: '†' } });
  const labels = L.pages[0]!.ops.flatMap((op) => (op.t === 'text' && op.label ? [op.text] : []));
  assert.deepEqual([...noteLines(L), ...labels], [1, '†']);
});

test('the Notes section keeps short notes whole and headings with their notes', () => {
  const notes = Object.fromEntries(
    Array.from({ length: 40 }, (_, at) => [`n${at}`, { lines: 3, placement: 'back' as const }]),
  );
  const L = layout({ refs: references(notes) });
  const groups = [{ heading: 'Chapter 1', notes: Object.keys(notes) }];
  L.notesSection({ title: 'Notes', data: { title: 'Notes', groups } });
  assert.equal(L.flowOpener, L.pages[0]);
  for (const { ops } of L.pages) {
    const starts = ops.filter((op) => op.t === 'text' && op.label).length;
    const lines = ops.filter((op) => op.t === 'text' && op.text === 'note').length;
    assert.equal(lines, starts * 3);
  }
  const split = layout({ refs: references({ n1: { lines: 5, placement: 'back' } }) });
  split.flowStart('Notes');
  split.flowY = split.baseline(30) - 3 * split.flh;
  split.flowBlock(split.noteLines('n1'));
  const count = (page: number) => split.pages[page]!.ops.filter((op) => op.t === 'text' && op.text === 'note').length;
  assert.deepEqual([count(0), count(1)], [3, 2]);
});
