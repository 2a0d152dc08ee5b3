import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Node as PmNode } from '@tiptap/pm/model';
import { EditorState } from '@tiptap/pm/state';
import { anchorOf, findAnchors, type SoughtPassage } from '../../../src/window/editor/marks/anchors.ts';
import { findPassages } from '../../../src/window/editor/marks/changedPassages.ts';
import {
  changeLayer,
  decorationLayerPlugin,
  highlightsAfter,
} from '../../../src/window/editor/marks/decorationLayer.ts';
import {
  checkDecorations,
  detectionDecoration,
  detectionPassages,
  detectionRanges,
  pangramHighlights,
} from '../../../src/window/editor/marks/detections.ts';
import { editorNotes, findingDecoration, liveFindingIds } from '../../../src/window/editor/marks/findings.ts';
import { doc, note, p, schema } from './nodes.ts';

const lineBreak = schema.node('hardBreak');
const picture = schema.node('figure', { src: 'images/a.png' });

/** Where a word stands, counted from the nth time it does. */
function rangeOf(node: PmNode, words: string, nth = 0) {
  const places: number[] = [];
  node.descendants((child, pos) => {
    for (let at = child.text?.indexOf(words) ?? -1; at >= 0; at = child.text!.indexOf(words, at + 1))
      places.push(pos + at);
  });
  const from = places[nth]!;
  return { from, to: from + words.length };
}

const findAnchor = (node: PmNode, anchor: SoughtPassage) => findAnchors(node, [anchor])[0];

test('a passage is found again by what stands around it, whatever lies in it', () => {
  const harbour = doc(p('To the harbour.'), p('By the harbour she waited.'), p('The harbour was dark.'));
  const second = rangeOf(harbour, 'harbour', 1);
  const anchor = anchorOf(harbour, second.from, second.to);
  const later = doc(p('New line about the harbour.'), ...harbour.content.content);
  assert.deepEqual(findAnchor(later, anchor), rangeOf(later, 'harbour', 2));
  assert.equal(findAnchor(doc(p('Gone.')), anchor), null);

  const mixed = doc(p('One', note, ' two', lineBreak, 'three.'), picture, p('Four (*).'), p('End.'));
  const whole = { from: 1, to: mixed.content.size - 1 - p('End.').nodeSize };
  assert.deepEqual(findAnchor(mixed, anchorOf(mixed, whole.from, whole.to)), whole);
});

test('words that stand everywhere are a passage only where enough of its surroundings stands, too', () => {
  const [before, behind] = ['The pilot went down to the boat at dawn ', ' nobody else was there to see him leave.'];
  const anchor = { quote: 'and', prefix: before, suffix: behind };
  const rain = p('It rained and blew.');
  const cases: [text: string, isFound: boolean, isFoundTakenOut: boolean][] = [
    [`${before}and${behind}`, true, true],
    [`${before}and so did they.`, true, false],
    ['He sat and waited.', false, false],
  ];
  for (const [text, isFound, isFoundTakenOut] of cases) {
    const among = doc(rain, p(text));
    const place = rangeOf(among, 'and', 1);
    assert.deepEqual(findAnchor(among, anchor), isFound ? place : null, text);
    assert.deepEqual(findAnchor(among, { ...anchor, isTakenOut: true }), isFoundTakenOut ? place : null, text);
  }
  assert.deepEqual(findAnchor(doc(rain), anchor), rangeOf(doc(rain), 'and'), 'words found once, in a text from disk');
  assert.equal(findAnchor(doc(rain), { ...anchor, isTakenOut: true }), null);
});

test('a passage that Enter has parted is found in the stored chapter, which has no blanks at the ends of paragraphs', () => {
  const parted = doc(p('By the old '), p(' harbour she '), p('waited. '));
  const stored = doc(p('By the old'), p('harbour she'), p('waited.'));
  for (const [first, last] of [
    ['old ', 'harbour'],
    ['the old ', 'wait'],
    ['she ', 'waited. '],
    ['waited. ', 'waited. '],
  ] as const) {
    const range = { from: rangeOf(parted, first).from, to: rangeOf(parted, last).to };
    const expected = { from: rangeOf(stored, first.trim()).from, to: rangeOf(stored, last.trim()).to };
    assert.deepEqual(findAnchor(stored, anchorOf(parted, range.from, range.to)), expected);
    assert.deepEqual(findAnchor(parted, anchorOf(parted, range.from, range.to)), range);
  }
});

test('a passage whose own words another program changed is where they stand now, and nowhere once they are gone', () => {
  const around = (text: string) => doc(p('The pilot came at dawn.'), p(text), p('At night the lamp went out.'));
  const steps = 'They walked up the headland, and Orla counted the steps. Nobody spoke.';
  const before = around(steps);
  const cases: [quote: string, now: string, expected?: string][] = [
    ['Orla counted the steps', steps.replace('Orla', 'Una'), 'Una counted the steps'],
    ['Orla', steps.replace('Orla', 'Una Brand'), 'Una Brand'],
    ['Nobody spoke.', steps.replace('Nobody spoke', 'No one said a word'), 'No one said a word.'],
    ['and Orla counted the steps', 'They walked up the headland. Nobody spoke.'],
    ['Orla counted the steps', 'It rained for a week, and the boats stayed in.'],
  ];
  for (const [quote, text, expected] of cases) {
    const [range, pilot] = [rangeOf(before, quote), rangeOf(before, 'pilot')];
    const now = around(text);
    const anchors = [range, pilot].map(({ from, to }) => anchorOf(before, from, to));
    assert.deepEqual(findPassages(now, anchors), [expected ? rangeOf(now, expected) : null, pilot], quote);
  }

  const said = doc(p('“Is that Orla’s?” he ', schema.text('did', [schema.mark('italic')]), ' ask.'));
  for (const quote of ['"Is that Orla\'s?" he', 'he *did*\nask']) assert.ok(findPassages(said, [{ quote }])[0], quote);
});

const stateOf = (node: PmNode) =>
  EditorState.create({
    doc: node,
    plugins: [decorationLayerPlugin(pangramHighlights, true), decorationLayerPlugin(editorNotes)],
  });

test('an edit takes its words out of a judged passage, and a finding away', () => {
  const sea = doc(p('The long grey sea lay still.'));
  const all = { from: 1, to: sea.content.size - 1 };
  const finding = findingDecoration(all.from, all.to, { id: 'f1', category: 'general', problem: 'Flat.' });
  const judged = detectionDecoration(all.from, all.to, { label: 'AI', score: 0 });
  let state = stateOf(sea);
  state = state.apply(changeLayer(state.tr, pangramHighlights, { type: 'set', decorations: [judged] }));
  state = state.apply(changeLayer(state.tr, editorNotes, { type: 'set', decorations: [finding] }));

  state = state.apply(state.tr.insertText('So: ', 1)); // at its edge
  assert.deepEqual([...liveFindingIds(state)], ['f1']);
  state = state.apply(state.tr.insertText('e', rangeOf(state.doc, 'grey').from + 2));
  assert.deepEqual([...liveFindingIds(state)], []);
  const texts = detectionRanges(state).map(({ from, to }) => state.doc.textBetween(from, to));
  assert.deepEqual(texts, ['The long ', ' sea lay still.']);
});

test('highlights found late are what the edits since then would have left of them', () => {
  const sea = doc(p('The long grey sea lay still.'), p('No wind.'));
  const found = () => [
    detectionDecoration(rangeOf(sea, 'long').from, rangeOf(sea, 'still').to, { label: 'AI' }),
    detectionDecoration(rangeOf(sea, 'No').from, rangeOf(sea, 'wind').to, { label: 'AI' }),
  ];
  let state = stateOf(sea);
  const first = state.tr.insertText('Oh. ', 1);
  state = state.apply(first);
  const second = state.tr.insertText('e', rangeOf(state.doc, 'grey').from + 2);
  state = state.apply(second);
  const left = highlightsAfter(sea, found(), [first, second]);
  const texts = left.map(({ from, to }) => state.doc.textBetween(from, to));
  assert.deepEqual(texts.sort(), [' sea lay still', 'No wind', 'long ']);
});

test('judged passages come back as they were stored', () => {
  const storm = doc(p('It rained', note, ' all night.'), p('Then it stopped.'));
  const state = stateOf(storm);
  const judged = { label: 'Human-written', confidence: 'Moderate', detector: 'Pangram' };
  const { to } = rangeOf(storm, 'stopped');
  const set = state.apply(
    changeLayer(state.tr, pangramHighlights, { type: 'set', decorations: [detectionDecoration(1, to, judged)] }),
  );
  const passages = detectionPassages(set);
  assert.equal(passages[0]?.quote, 'It rained\uFFFC all night.\n\nThen it stopped');
  const [again] = checkDecorations(storm, { passages });
  assert.deepEqual(
    [again!.from, again!.to, again!.spec.attributes],
    [
      1,
      to,
      {
        class: 'pg-hl pg-human pg-medium',
        title: 'Pangram: Human-written · Moderate confidence',
      },
    ],
  );
  assert.deepEqual(checkDecorations(doc(p('Other words.')), { passages }), []);
});
