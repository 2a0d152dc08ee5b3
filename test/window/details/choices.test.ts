import assert from 'node:assert/strict';
import { test } from 'node:test';
import { REFERENCES_DEFAULT } from '../../../src/shared/book/references/index.ts';
import type { ReferenceSettings } from '../../../src/shared/book/types.ts';
import type { SeriesInfo } from '../../../src/shared/characters/answers.ts';
import { placePatch, referenceChoices } from '../../../src/window/details/referenceChoices.ts';
import { seriesPlace } from '../../../src/window/details/seriesPlace.ts';

const BACK = [
  { id: 'thanks', title: 'Thanks' },
  { id: 'author', title: 'About the author' },
];

test('how citations are numbered depends on the format and on where notes go', () => {
  const cases: [settings: Partial<ReferenceSettings>, numbering: object | undefined, grouped?: string][] = [
    [{ format: 'mla' }, undefined],
    [{ format: 'ieee', citationNumbering: 'part' }, { value: 'part' }, 'part'],
    [{ format: 'ieee', citationNumbering: 'page' }, { value: 'chapter' }, 'chapter'],
    [{ format: 'ama', citationNumbering: 'book' }, { value: 'book' }],
    [{ citationNumbering: 'page' }, { value: 'page', allowPage: true }],
    [
      { citationNumbering: 'page', citationPlacement: 'back' },
      { value: 'chapter', allowPage: false },
    ],
    [{ notes: true }, undefined], // one series with the notes
    [
      { notes: true, notePlacement: 'back' },
      { value: 'chapter', allowPage: true },
    ],
  ];
  for (const [settings, numbering, grouped] of cases) {
    const choices = referenceChoices({ ...REFERENCES_DEFAULT, citations: true, ...settings }, []);
    assert.deepEqual(
      [choices.citationNumbering, choices.sourcesGroupedBy],
      [numbering, grouped],
      JSON.stringify(settings),
    );
  }
});

test('the back matter has a place only for what will stand in it', () => {
  const uses = (settings: Partial<ReferenceSettings>) => {
    const { hasNotesSection, usesBackMatter } = referenceChoices({ ...REFERENCES_DEFAULT, ...settings }, BACK);
    return [hasNotesSection, usesBackMatter];
  };
  assert.deepEqual(uses({ notes: true }), [false, false]);
  assert.deepEqual(uses({ notes: true, notePlacement: 'back' }), [true, true]);
  assert.deepEqual(uses({ citations: true }), [false, true]);
  assert.deepEqual(uses({ citations: true, citationList: false }), [false, false]);

  const after = { ...REFERENCES_DEFAULT, place: 'after', after: 'gone' } as const;
  assert.equal(referenceChoices(after, []).place, 'start');
  assert.equal(referenceChoices(after, BACK).after, 'thanks');
  assert.deepEqual(placePatch('after', '', BACK), { place: 'after', after: 'thanks' });
  assert.deepEqual(placePatch('end', 'thanks', BACK), { place: 'end', after: '' });
});

test('a book’s series is the one that lists it', () => {
  const numbering = { word: 'Book', numerals: 'words', order: 'nameFirst' };
  const all = [
    { folder: 'x', broken: 'no' },
    { name: 'Tides', numbering, books: [{ id: 'b1' }] },
  ] as SeriesInfo[];
  const cases: [id: string, series: string, seriesNumber: string, line: string, remark: string][] = [
    ['b1', 'Old name', '2', 'Tides, Book Two', ''],
    ['b1', '', '', 'Tides', '(unnumbered)'],
    ['b2', 'Salt', '2', 'Salt', '(not set up as a series yet)'],
    ['b2', 'tides', '2', 'tides', '(not among its books yet)'],
    ['b2', '', '', '', 'Not in a series'],
  ];
  for (const [id, series, seriesNumber, line, remark] of cases)
    assert.deepEqual(seriesPlace(id, { series, seriesNumber }, all), { line, remark });
});
