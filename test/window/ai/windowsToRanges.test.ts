import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { DetectorWindow } from '../../../src/shared/ai/types.ts';
import { windowsToRanges } from '../../../src/window/ai/detection/windowsToRanges.ts';
import { offScreenSchema } from '../../../src/window/editor/text/schema.ts';
import { docTextMap } from '../../../src/window/editor/text/textMap.ts';

const schema = offScreenSchema();
const note = schema.node('noteRef', { text: 'A note.' });
const doc = (...paragraphs: string[]) =>
  schema.node(
    'doc',
    null,
    paragraphs.map((text) => schema.node('paragraph', null, [schema.text(text), note, schema.text(' End.')])),
  );

test('judged passages lie over the same words, also where the writer has gone on since', () => {
  const sent = doc('It rained. It rained.', 'She slept.', 'Nobody knew.');
  const checked = docTextMap(sent, 0, sent.content.size, { markers: false }).text;
  const windowAt = (start: number, words: string, label: string): DetectorWindow => ({
    start,
    end: start + words.length,
    label,
    score: null,
    confidence: '',
  });
  const windows = [
    windowAt(10, ' It rained.', 'AI-Generated'),
    windowAt(checked.indexOf('She'), 'She slept. End.\n\n', 'Human Written'),
    windowAt(checked.indexOf('Nobody'), 'Nobody knew.', 'Mixed'),
  ];
  const lit = (now: typeof sent) =>
    windowsToRanges(windows, docTextMap(now, 0, now.content.size, { markers: false }), {
      checked,
      changed: now !== sent,
      name: 'Pangram',
    }).map(({ from, to, label }) => [now.textBetween(from, to), label]);
  const both = [
    ['It rained.', 'AI-Generated'],
    ['She slept. End.', 'Human Written'],
  ];
  assert.deepEqual(lit(sent), both);
  assert.deepEqual(lit(doc('Late. It rained. It rained.', 'New.', 'She slept.', 'Nobody knew.')), both);
  assert.deepEqual(lit(doc('It rained. It rained.', 'She woke.')), both.slice(0, 1));
});
