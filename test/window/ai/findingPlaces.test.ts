import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Finding } from '../../../src/window/ai/review/editorRuns.ts';
import { findingPlaces, withBeside } from '../../../src/window/ai/review/findingPlaces.ts';
import { doc, p } from '../editor/nodes.ts';

const finding = (quote: string, suggestion: string, state: Partial<Finding> = {}): Finding => ({
  id: '',
  category: 'spelling',
  problem: '',
  severity: 'low',
  quote,
  suggestion,
  ...state,
});

/** The words before each finding that has a place, with "?" where it may not be the one that is meant. */
function placed(text: string, findings: Finding[], reviewed: { from: number; to?: number } = { from: 0 }) {
  const chapter = doc(p(text));
  const places = findingPlaces(chapter, findings, reviewed, () => null);
  return findings.map((one) => {
    const place = places.get(one);
    return place && chapter.textBetween(0, place.from) + (place.ambiguous ? '?' : '');
  });
}

test('a finding is underlined where its words stand as words, and is doubtful where more of them do', () => {
  const its = finding('its', "it's");
  const cases: [text: string, findings: Finding[], places: (string | undefined)[]][] = [
    ['A vacant lot. I cant see.', [finding('cant', "can't")], ['A vacant lot. I ']],
    ['A vacant lot.', [finding('cant', "can't")], [undefined]],
    ['Room 12, room 1.', [finding('room 1', 'room 2')], ['Room 12, ']],
    ['我不知到他门在那里。', [finding('他门', '他们')], ['我不知到']],
    ['ฉันไปโรงเรียนแล้ว', [finding('โรงเรียน', 'บ้าน')], ['ฉันไป']],
    ['It has its name; its late.', [its], ['It has ?']],
    ['So its late, its dark.', [its, { ...its }], ['So ', 'So its late, ']],
    ['So its late, its dark.', [{ ...its, dismissed: true }, its], [undefined, 'So its late, ']],
    ["So it's late, its dark.", [{ ...its, applied: true }, its], [undefined, "So it's late, "]],
    [
      'the sea, sea',
      [finding('sea', 'the sea', { applied: true }), finding('sea', 'the sea')],
      [undefined, 'the sea, '],
    ],
    ['So its late.', [its, { ...its }], ['So ', 'So ']], // said twice
    ['It has its name.', [{ ...its, ambiguous: true }], ['It has ?']], // the writer has put the other one right
  ];
  for (const [text, findings, places] of cases) assert.deepEqual(placed(text, findings), places, text);
});

test('a finding that has its place keeps it when the same words are written elsewhere', () => {
  const cant = finding('cant', "can't", { at: 13 });
  assert.deepEqual(placed('You cant. I cant.', [cant]), ['You cant. I ']);
});

test('a slip that the writer has put right is not looked for among the same words elsewhere', () => {
  const cases: [reviewed: string, now: string, places: (string | undefined)[]][] = [
    ['So its late, we saw.', "So it's late, we saw. It has its name.", [undefined]],
    ['So its late, we saw.', 'It has its name. And so its late, we saw.', ['It has its name. And so ']],
    ['So its late, its a pity.', "So it's late, its a pity. In its way.", [undefined, "So it's late, "]],
    ['So its late.', 'So its late.', ['So ']], // undone
    ['In its way, its late.', 'In its way.', ['In ?']],
  ];
  for (const [reviewed, now, places] of cases) {
    const count = places.length;
    const findings = Array.from({ length: count }, () => finding('its', "it's"));
    assert.deepEqual(placed(now, withBeside(doc(p(reviewed)), findings, { from: 0 })), places, now);
  }
});

test('of a selection that was reviewed, the same words elsewhere do not count', () => {
  const its = finding('its', "it's");
  assert.deepEqual(placed('In its way, its late, its dark.', [its], { from: 10, to: 21 }), ['In its way, ']);
  assert.deepEqual(placed('In its way, so late.', [its], { from: 10, to: 21 }), ['In ']); // moved there since
});
