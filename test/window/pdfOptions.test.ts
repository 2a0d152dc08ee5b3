import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mergePdfOptions } from '../../src/shared/book/pdfOptions/index.ts';
import { adjustPicture } from '../../src/window/pdf/pictures/bookPictures.ts';
import { sayOfAll, sayOfOne } from '../../src/window/pdf/pictures/resolutionTexts.ts';
import { marginFacts } from '../../src/window/pdf/previews/margins.ts';
import { describeMock, type Highlight, type MockKind, mockFurniture } from '../../src/window/pdf/previews/mockPage.ts';

const options = (saved: object) => mergePdfOptions(saved);

test('a small page says what its margins hold', () => {
  const book = { title: 'Tide', authorLine: 'Edda Farrow' };
  const cases: [object, MockKind, Highlight, string][] = [
    [{}, 'verso', 'folio', '“2” · bottom center'],
    [{ folio: { bodyStartAt: 5 } }, 'recto', 'folio', '“6” · bottom center'],
    [{ folio: { frontStyle: 'Roman' } }, 'front', 'folio', '“II” · bottom center'],
    [{ folio: { frontStyle: 'none' } }, 'front', 'folio', 'No number'],
    [{}, 'opener', 'folio', 'No number — hidden on chapter openings'],
    [
      { folio: { position: 'top-center', onOpeners: 'show' } },
      'opener',
      'folio',
      '“2” · bottom center (moved down on openings)',
    ],
    [{ folio: { position: 'none' } }, 'title', 'folio', 'No page numbers'],
    [{}, 'title', 'folio', 'Never numbered'],
    [{}, 'verso', 'running', '“EDDA FARROW”'],
    [{ folio: { position: 'top-center' } }, 'recto', 'running', '“TIDE” · beside the page number'],
    [{ running: { recto: 'part', style: 'regular' } }, 'recto', 'running', '“Part One”'],
    [{ running: { position: 'none' } }, 'recto', 'running', 'No running head'],
    [{ draft: { mode: 'top', marks: true } }, 'title', 'draft', '“DRAFT” in the top margin + DRAFT and date'],
  ];
  for (const [saved, kind, highlight, said] of cases) {
    const o = options(saved);
    const furniture = mockFurniture(o, book, { kind, n: 2 });
    assert.equal(describeMock(o, { kind }, furniture, highlight), said, JSON.stringify(saved));
  }
});

test('what the margins leave for the text', () => {
  const letter = { trim: '8.5x11', binding: 'ring' };
  const summary = (saved: object, pages?: number) =>
    marginFacts(options(saved), 60_000, 20, pages ? { pages, gutter: 0 } : null).summary;
  assert.match(summary(letter), /, automatic for 3-ring binding\)$/);
  assert.match(summary({}), /, automatic for ≈\d+ pages\)$/);
  assert.match(summary({}, 312), /inside total 0.875″ \(inside 0.5″ \+ gutter 0.375″, automatic for 312 pages\)$/);
  assert.equal(
    summary({ trim: '5x8', marginInside: 3, marginOutside: 3 }),
    'The margins leave no room for text — reduce them.',
  );
  const own = { gutterMode: 'manual', marginInside: 0.7, gutter: 0.1 };
  for (const [saved, pages, end] of [
    [{ ...letter, ...own }, 90, /\) · a 3-ring binding needs 1″$/],
    [{ ...letter, ...own, binding: 'spiral' }, 90, /gutter 0\.1″\)$/],
    [{ ...own, gutter: 0 }, 620, /\) · a binding of 620 pages needs 0\.75″$/],
    [own, 700, /gutter 0\.1″\)$/],
  ] as const)
    assert.match(summary(saved, pages), end);
  assert.deepEqual(marginFacts(options(letter), 0, 1).holes, [1.25, 5.5, 9.75]);
});

test('how sharp pictures print', () => {
  const picture = (ppi: number, minPpi = ppi) => ({ src: 'images/a.png', width: 100, height: 100, ppi, minPpi });
  const asked = { reduce: true, upscale: false };
  assert.deepEqual(
    sayOfAll([picture(612), picture(300)], asked).map(({ text }) => text),
    [
      '1 picture prints sharper than 300 ppi (up to 612 ppi). The PDF has it at 300 ppi, which is what print services ask for.',
    ],
  );
  assert.deepEqual(sayOfAll([], asked), []);
  assert.equal(sayOfAll([picture(150), picture(180)], asked).filter(({ isWarning }) => isWarning).length, 2);
  assert.equal(sayOfOne(picture(280, 140), asked).text, 'Prints at 140 to 280 ppi, below 300 ppi.');
});

test('a picture that is set as the book is has no settings of its own', () => {
  const src = 'images/a.png';
  const lighter = adjustPicture(options({}), src, { brightness: 8, auto: false });
  assert.deepEqual(lighter.pictures.each, { [src]: { brightness: 8, auto: false } });
  const half = adjustPicture(lighter, src, { auto: true });
  assert.deepEqual(half.pictures.each, { [src]: { brightness: 8 } });
  assert.deepEqual(adjustPicture(half, src, { brightness: 0 }).pictures.each, {});
});
