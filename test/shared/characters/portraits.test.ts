import assert from 'node:assert/strict';
import { test } from 'node:test';
import { FRAMING, portraitPrompt, styleFor, styleLabel } from '../../../src/shared/characters/portraits.ts';

test('a person’s own style comes before the set’s', () => {
  const header = (style: string) => new Map([['portrait-style', style]]);
  const set = { preset: 'custom', custom: ' Ink. ' };
  assert.deepEqual(styleFor(set, header('comic')), { preset: 'comic', custom: '', own: true });
  assert.deepEqual(styleFor(set, header('In chalk')), { preset: 'custom', custom: 'In chalk', own: true });
  assert.deepEqual(styleFor(set, header(' ')), { preset: 'custom', custom: 'Ink.', own: false });
  assert.equal(styleFor({ preset: 'custom', custom: '' }).preset, 'painting');
  assert.equal(styleLabel(styleFor({ preset: 'comic' })), 'Comic book');
});

test('an artist is told the looks, and of a book only its own section', () => {
  const style = styleFor({ preset: 'custom', custom: 'Ink.' });
  const sections = [
    { heading: 'Portrait likeness', body: 'Not established' },
    { heading: 'Physical description', body: 'tall '.repeat(400) },
    { heading: 'In *One*', body: 'A scar.' },
    { heading: 'Secrets', body: 'A spy.' },
  ];
  const { prompt, source } = portraitPrompt({ style, sections, book: 'one', reference: true });
  const [first, looks, inBook, reference, last] = prompt.split('\n\n');
  assert.deepEqual([first, source, last], ['Ink.', 'physical', FRAMING]);
  assert.ok(looks!.endsWith('tall…') && looks!.length < 1530);
  assert.match(`${inBook} ${reference}`, /A scar\. The attached picture/);
  assert.doesNotMatch(portraitPrompt({ style, sections }).prompt, /scar|attached|spy/);
  assert.deepEqual(portraitPrompt({ style, sections: sections.slice(2) }), { prompt: '', source: '' });
});
