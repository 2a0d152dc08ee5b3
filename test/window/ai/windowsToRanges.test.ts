import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { DetectorWindow } from '../../../src/shared/ai/types.ts';
import { windowsToRanges } from '../../../src/window/ai/detection/windowsToRanges.ts';
import { docTextMap } from '../../../src/window/editor/text/textMap.ts';
import { doc, note, p } from '../editor/nodes.ts';

const docOf = (...paragraphs: string[]) => doc(...paragraphs.map((text) => p(text, note, ' End.')));

test('judged passages lie over the same words, also where the writer has gone on since', () => {
  const sent = docOf('It rained. It rained.', 'She slept.', 'Nobody knew.');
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
  assert.deepEqual(lit(docOf('Late. It rained. It rained.', 'New.', 'She slept.', 'Nobody knew.')), both);
  assert.deepEqual(lit(docOf('It rained. It rained.', 'She woke.')), both.slice(0, 1));
});
