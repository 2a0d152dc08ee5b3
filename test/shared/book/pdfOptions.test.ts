import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  autoGutter,
  bindingFor,
  borderInk,
  copyrightFontId,
  copyrightSize,
  DEFAULT_PDF,
  estimatePages,
  gutterFor,
  mergePdfOptions,
  partChapterRunning,
  partRunning,
  pictureBorder,
  pictureSettings,
  resolutionSummary,
  toRoman,
  trimInches,
} from '../../../src/shared/book/pdfOptions/index.ts';

test('stored options of any shape merge into complete ones', () => {
  for (const saved of [undefined, null, [], 'text', {}]) assert.deepEqual(mergePdfOptions(saved), DEFAULT_PDF);
  const merged = mergePdfOptions({
    fontSize: '12',
    running: { position: 'none', unknown: 1 },
    folio: 'none',
    unknown: true,
    index: { categories: { places: false, spells: true } },
    pictures: { border: { on: true }, each: { 'images/a.png': { brightness: 5 } } },
  });
  assert.deepEqual(merged, {
    ...DEFAULT_PDF,
    fontSize: '12',
    running: { ...DEFAULT_PDF.running, position: 'none' },
    index: { ...DEFAULT_PDF.index, categories: { ...DEFAULT_PDF.index.categories, places: false, spells: true } },
    pictures: {
      ...DEFAULT_PDF.pictures,
      border: { on: true, width: 1, color: '#000000' },
      each: { 'images/a.png': { brightness: 5 } },
    },
  });
});

test('keys named after what every object inherits reach nothing', () => {
  const hostile =
    '{"__proto__":{"a":1},"constructor":{"a":1},"pictures":{"__proto__":{"a":1},"each":{"__proto__":{"a":1}}}}';
  const merged = mergePdfOptions(JSON.parse(hostile));
  assert.deepEqual(merged, DEFAULT_PDF);
  assert.equal(Object.getPrototypeOf(merged.pictures.each), Object.prototype);
  assert.equal(({} as { a?: number }).a, undefined);
  assert.deepEqual(pictureSettings(merged, 'constructor'), { auto: true, brightness: 0, contrast: 0 });
});

test('the gutter follows page count, margin and binding', () => {
  const cases: [Parameters<typeof autoGutter>, number][] = [
    [[200, 0.5], 0.25],
    [[600, 0.3], 0.5],
    [[800, 0.1], 0.775],
    [[100, 0.2], 0.175],
    [[150], 0.125],
    [[151], 0.25],
    [[9, 0.3, 'spiral'], 0.45],
    [[9, 0.25, 'ring'], 0.75],
    [[9, 1.2, 'ring'], 0.5],
  ];
  for (const [args, gutter] of cases) assert.equal(autoGutter(...args), gutter, String(args));

  const options = (saved: object) => mergePdfOptions(saved);
  assert.equal(bindingFor(options({ trim: '8.5x11', binding: 'ring' })), 'ring');
  assert.equal(bindingFor(options({ trim: '6x9', binding: 'spiral' })), 'perfect');
  assert.equal(bindingFor(options({ trim: 'custom', customW: 8.5, customH: 11, binding: 'ring' })), 'perfect');
  assert.equal(gutterFor(options({ gutterMode: 'manual', gutter: -1 }), 900), 0);
  assert.equal(gutterFor(options({ marginInside: 'wide' }), 100), 0.375);
});

test('page size and page count', () => {
  assert.deepEqual(trimInches(mergePdfOptions({ trim: 'custom', customW: 0, customH: '9' })), { w: 5.5, h: 9 });
  assert.deepEqual(trimInches(mergePdfOptions({ trim: 'napkin' })), { w: 5.5, h: 8.5 });
  assert.deepEqual(trimInches(mergePdfOptions({ trim: 'a5' })), { w: 5.827, h: 8.268 });
  assert.equal(estimatePages(mergePdfOptions({}), 80_000, 20), 312);
  assert.equal(estimatePages(mergePdfOptions({}), 0), 7);
});

test('running heads name part and chapter', () => {
  const part = { label: 'Part One', title: ' The Crossing ' };
  assert.deepEqual(
    ['heading', 'title', 'number', 'other'].map((form) => partRunning(part, form)),
    ['Part One: The Crossing', 'The Crossing', 'Part One', 'Part One: The Crossing'],
  );
  assert.equal(partRunning({ label: 'Part One', title: '' }), 'Part One');
  assert.equal(partChapterRunning(part, 'Fog', { partJoin: 'dash', partForm: 'title' }), 'The Crossing — Fog');
  assert.equal(partChapterRunning(null, 'Fog'), 'Fog');
});

test('pictures get their own adjustments, borders that print, and one verdict on their sharpness', () => {
  const { pictures } = mergePdfOptions({
    pictures: { brightness: 30, each: { a: { brightness: 80, auto: false }, b: { contrast: 'x' } } },
  });
  assert.deepEqual(pictureSettings({ pictures }, 'a'), { auto: false, brightness: 100, contrast: 0 });
  assert.deepEqual(pictureSettings({ pictures }, 'b'), { auto: true, brightness: 30, contrast: 0 });

  const border = (saved: object) => pictureBorder(mergePdfOptions({ pictures: { border: { on: true, ...saved } } }));
  assert.deepEqual(border({ width: 0, color: 'red' }), { px: 1, width: 0.75, color: '#000000' });
  assert.deepEqual(border({ width: 20, color: '#ABCDEF' }), { px: 12, width: 9, color: '#abcdef' });
  assert.equal(border({ width: 0.2 })?.px, 0.5);
  assert.equal(border({ on: 1 }), null);

  assert.deepEqual(borderInk('#ff0000', 'x1a', 'black'), [0, 0, 0, 79]);
  assert.deepEqual(borderInk('#ff0000', 'x3', 'black'), [0, 100, 100, 0]);
  assert.deepEqual(borderInk('#204060', 'x3', 'black'), [67, 33, 0, 62]);
  assert.deepEqual(borderInk('#ff0000', 'pdfa', 'black'), [255, 0, 0]);
  assert.equal(borderInk('#000000', 'x3', 'black'), 'black');

  const entry = (ppi: number, minPpi: number) => ({ src: '', width: 1, height: 1, ppi, minPpi });
  const list = [entry(300.4, 299.6), entry(720.6, 250), entry(199.9, 150.2), entry(0, 0)];
  assert.deepEqual(resolutionSummary(list), { count: 4, over: 1, maxPpi: 721, below: 2, under: 2, minPpi: 0 });
  assert.equal(resolutionSummary(null).count, 0);
});

test('the copyright text has a size and a font of its own', () => {
  const size = (value: unknown) => copyrightSize(mergePdfOptions({ fontSize: 12, copyrightOpts: { size: value } }));
  assert.deepEqual(
    [null, '', 0, 20, 5, '7.5', 'big'].map(size).map((n) => Math.round(n * 10) / 10),
    [9.6, 9.6, 9.6, 16, 6, 7.5, 9.6],
  );
  const font = (saved: object) => copyrightFontId(mergePdfOptions({ font: 'B', ...saved }));
  assert.equal(font({ copyrightOpts: { font: 'display' } }), 'B');
  assert.equal(font({ copyrightOpts: { font: 'display' }, displayFont: 'D' }), 'D');
  assert.equal(font({ copyrightOpts: { font: 'X' } }), 'X');
});

test('roman numerals', () => {
  assert.deepEqual(
    [1994, 0, -3, 4001, Number.POSITIVE_INFINITY].map((n) => toRoman(n)),
    ['mcmxciv', '', '', 'mmmmi', ''],
  );
  assert.equal(toRoman(4, true), 'IV');
});
