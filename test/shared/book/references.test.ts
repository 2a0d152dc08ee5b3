import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  CSL_TYPES,
  chaptersAround,
  chaptersBefore,
  cleanReferences,
  cleanSource,
  cleanSources,
  cslLocale,
  formatSummary,
  makeSourceKey,
  noteMarker,
  notesBefore,
  REFERENCES_DEFAULT,
  referencePlan,
  referenceWarnings,
} from '../../../src/shared/book/references/index.ts';
import type { Source } from '../../../src/shared/book/types.ts';
import { tree } from './trees.ts';

test('reference settings are complete and valid whatever is stored', () => {
  for (const stored of [
    undefined,
    [],
    'x',
    { format: 'own', citations: 1, citationList: null, place: 5, after: 'x' },
  ]) {
    assert.deepEqual(cleanReferences(stored), REFERENCES_DEFAULT);
  }
  const settings = cleanReferences({ place: 'after', after: 'x', notesTitle: ` A\n ${'b'.repeat(130)}`, notes: true });
  assert.deepEqual(settings, {
    ...REFERENCES_DEFAULT,
    place: 'after',
    after: 'x',
    notes: true,
    notesTitle: `A ${'b'.repeat(118)}`,
  });
  assert.deepEqual(Object.keys(settings), Object.keys(REFERENCES_DEFAULT));
});

test('the plan takes the format into account', () => {
  const plan = referencePlan(undefined);
  assert.deepEqual(
    [plan.citations.on, plan.notes.on, plan.format.id, plan.notes.numbering, plan.citations.listTitle, plan.notesTitle],
    [false, false, 'chicago-notes', 'chapter', 'Bibliography', 'Notes'],
  );
  const numbering = (format: string, citationPlacement = 'bottom') =>
    referencePlan({ format, citationPlacement, citationNumbering: 'page' }).citations.numbering;
  assert.deepEqual(
    [numbering('apa'), numbering('ieee'), numbering('mhra'), numbering('mhra', 'back')],
    ['', 'chapter', 'page', 'chapter'],
  );
});

test('notes and citation notes in one place are one series; others that look alike get a warning', () => {
  const both = { citations: true, notes: true, noteNumbering: 'book', noteMarkers: 'roman' };
  const { shared, citations } = referencePlan(both);
  assert.deepEqual([shared, citations.numbering, citations.markers], [true, 'book', 'roman']);
  const cases: [settings: object, warning: RegExp | null][] = [
    [both, null],
    [{ ...both, noteMarkers: 'numbers' }, null],
    [{ ...both, noteMarkers: 'numbers', citationPlacement: 'back' }, /are in different places/],
    [{ ...both, noteMarkers: 'symbols', citationPlacement: 'back' }, null],
    [{ ...both, noteMarkers: 'numbers', format: 'ama' }, /^AMA/],
    [{ ...both, noteMarkers: 'numbers', format: 'ieee' }, null],
    [{ notes: true, format: 'ama' }, null],
  ];
  for (const [settings, warning] of cases) {
    const warnings = referenceWarnings(settings);
    assert.equal(warnings.length, warning ? 1 : 0);
    if (warning) assert.match(warnings[0] ?? '', warning);
  }
});

test('each format says what it does', () => {
  const summaries = {
    mhra: 'MHRA puts a superscript number in the text, like this¹, and the citation in a note. A Bibliography at the end is optional.',
    ama: 'AMA puts a superscript number in the text, like this³, and numbers the works in References at the end.',
    ieee: 'IEEE puts a number in the text, like [3], and numbers the works in References at the end.',
    mla: 'MLA puts the citation in the text, like (Varnock 42), and lists the works in Works Cited at the end.',
  };
  for (const [format, summary] of Object.entries(summaries)) assert.equal(formatSummary(format), summary);
  assert.deepEqual(['en-nz', 'en-CA', 'de', undefined].map(cslLocale), ['en-GB', 'en-US', 'en-US', 'en-US']);
});

test('notes count on through a part, or through the chapters outside parts', () => {
  const m = tree('i j | a P(b c) d Q(e) f | y z');
  const cases: [chapter: string, numbering: string, before: string][] = [
    ['c', 'part', 'b'],
    ['f', 'part', 'a d'],
    ['j', 'part', 'i'],
    ['z', 'part', 'y'],
    ['d', 'book', 'i j a b c'],
    ['d', 'chapter', ''],
    ['d', 'page', ''],
    ['gone', 'book', ''],
  ];
  for (const [id, numbering, before] of cases) {
    assert.equal(chaptersBefore(m, id, numbering).join(' '), before, `${id} by ${numbering}`);
  }
  assert.equal(notesBefore(m, 'd', 'book', { i: 2, a: 3, b: -1, c: Number.NaN, d: 50 }), 5);
  assert.deepEqual(chaptersAround(m, 'e'), { before: ['i', 'j', 'a', 'b', 'c', 'd'], after: ['f', 'y', 'z'] });
  assert.deepEqual(chaptersAround(m, 'P'), { before: [], after: [] });
});

test('note markers never run out', () => {
  const cases: [markers: string, numbers: number[], marked: string][] = [
    ['letters', [1, 26, 27, 53], 'a z aa aaa'],
    ['symbols', [1, 4, 5, 8, 9], '* ¶ ** ¶¶ ***'],
    ['roman', [4, 9, 14, 40], 'iv ix xiv xl'],
    ['numbers', [0, -2, 2.7, Number.NaN, 12], '1 1 2 1 12'],
  ];
  for (const [markers, numbers, marked] of cases) {
    assert.equal(numbers.map((n) => noteMarker(n, markers)).join(' '), marked);
  }
});

test('sources are cleaned field by field, and other programs’ fields stay', () => {
  assert.equal(new Set(CSL_TYPES).size, 45);
  const stored = {
    title: ' The Tide ',
    type: 'scroll',
    id: ' ab ',
    note: '',
    volume: 3,
    custom: { a: true },
    flag: true,
    author: [{ family: ' Vane ', given: '', x: 1 }, { suffix: 'Jr' }, 'Vane'],
    editor: 'Vane',
    issued: { 'date-parts': [['2010', ' 5 ', 1.5, 7], 'x', [], [2011], [2012]], circa: '1', season: ' ' },
    accessed: { circa: 0 },
    modified: 'yesterday',
    used: '2026-01-01T00:00:00.000Z',
  };
  assert.deepEqual(cleanSource(stored), {
    id: 'ab',
    type: 'book',
    title: 'The Tide',
    volume: 3,
    custom: { a: true },
    author: [{ family: 'Vane' }],
    issued: { 'date-parts': [[2010, 5]], circa: true },
    used: '2026-01-01T00:00:00.000Z',
  });
  const sources = [{ id: 'ab', title: 'first' }, { id: 'Ab' }, { id: 'ab' }, { id: 'a b' }, { title: 'x' }, null];
  for (const value of [sources, { sources, version: 7 }]) {
    assert.deepEqual(cleanSources(value), {
      version: 1,
      sources: [
        { id: 'ab', type: 'book', title: 'first' },
        { id: 'Ab', type: 'book' },
      ],
    });
  }
  assert.deepEqual(cleanSources({ sources: 'x' }), { version: 1, sources: [] });
});

test('new sources get readable keys', () => {
  const cases: [source: Partial<Source>, taken: string[], key: string][] = [
    [{ author: [{ family: 'Müller' }], issued: { 'date-parts': [[2010, 5]] } }, [], 'muller2010'],
    [
      { author: [{ family: 'Müller' }], issued: { 'date-parts': [[2010]] } },
      ['MULLER2010', 'muller2010b'],
      'muller2010c',
    ],
    [{ author: [{ family: 'O’Hara', literal: 'x' }] }, [], 'ohara'],
    [{ editor: [{ literal: 'Low Press' }] }, [], 'lowpress'],
    [{ title: 'The Art of War', issued: { 'date-parts': [[-50]] } }, [], 'art-50'],
    [{ title: '海 — the' }, [], 'source'],
    [{ author: [{ given: 'x'.repeat(30) }] }, [], 'x'.repeat(24)],
  ];
  for (const [source, taken, key] of cases) assert.equal(makeSourceKey(source, taken), key);
  const taken = ['source', ...'bcdefghijklmnopqrstuvwxyz'].map((letter, i) => (i ? `source${letter}` : letter));
  assert.equal(makeSourceKey({}, taken), 'sourceaa');
  assert.equal(makeSourceKey({}, [...taken, 'sourceaa']), 'sourceab');
});
