import assert from 'node:assert/strict';
import { test } from 'node:test';
import { figureTitle, parseFigureTitle } from '../../../src/shared/book/images/figure.ts';
import {
  captionTurn,
  effectiveDpi,
  figureBox,
  figureDefaults,
  figureToMd,
  imageSize,
  jpegOrientation,
  normalizeFigure,
  pictureTitle,
  ppiNote,
  rotationBeforeFlip,
} from '../../../src/shared/book/images/index.ts';
import { mdToBlocks } from '../../../src/shared/book/markdown/index.ts';

test("a picture's options are read from its title and written back", () => {
  const cases: [title: string, written: string][] = [
    ['My photo', 'wrap=none width=60'],
    ['wrap=left width=40 rotate=90 flip=vh turncaption=page', 'wrap=left width=40 rotate=90 flip=hv turncaption=page'],
    ['rotate=270', 'wrap=none width=60 rotate=-90'],
    ['rotate=-180', 'wrap=none width=60 rotate=180'],
    ['rotate=45.5', 'wrap=none width=60 rotate=46'],
    ['rotate=-45.5', 'wrap=none width=60 rotate=-45'],
    ['rotate=-360', 'wrap=none width=60'],
    ['width=5', 'wrap=none width=10'],
    ['width=250', 'wrap=none width=100'],
    ['width=33.5px', 'wrap=none width=34'],
    ['width=40 width=abc', 'wrap=none width=60'],
    ['flip=HV Wrap=left wrap=top', 'wrap=none width=60'],
  ];
  for (const [title, written] of cases)
    assert.equal(figureTitle(normalizeFigure(parseFigureTitle(title))), written, title);
  assert.deepEqual(parseFigureTitle(undefined), {});
});

test("a picture's line reads back as the same picture", () => {
  assert.equal(
    figureToMd({
      src: 'images/old map.png',
      caption: ' The\n[old] map',
      wrap: 'left',
      width: 40,
      rotate: 90,
      flipH: true,
    }),
    '![The \\[old\\] map](images/old%20map.png "wrap=left width=40 rotate=90 flip=h")',
  );
  const captions = ['*not* _so_ ~~x~~', '&amp; R&D', '<b> `a` \\', '[^1] [@key] ![x](y)', '', '“Ünal” 海'];
  const sources = [
    'images/map (1).png',
    'a%20b.png',
    'a%2Fb.png',
    '100%.png',
    'a\\b.png',
    '<a>.png',
    'a&amp;b.png',
    'é 海.png',
    'a#b?c',
  ];
  for (const caption of captions)
    for (const src of sources) {
      const figure = { ...figureDefaults(), src, caption, width: 33 };
      const [block] = mdToBlocks(figureToMd(figure));
      assert.deepEqual(block, { type: 'figure', quote: false, runs: [], figure }, figureToMd(figure));
    }
});

test('a turned picture keeps to the width of its box', () => {
  const round = (box: object) => Object.values(box).map((value) => Math.round(value * 100) / 100);
  assert.deepEqual(round(figureBox(100, 400, 300)), [100, 75, 100, 75]);
  assert.deepEqual(round(figureBox(100, 400, 300, 90)), [133.33, 100, 100, 133.33]);
  assert.deepEqual(round(figureBox(100, 0, 0, -180)), [100, 75, 100, 75]);
  assert.equal(effectiveDpi(1200, 900, 90, 4), 225);
  assert.equal(effectiveDpi(1200, 900, 0, 0), 0);
  assert.equal(rotationBeforeFlip({ rotate: 30, flipH: true }), -30);
  assert.equal(rotationBeforeFlip({ rotate: 30, flipH: true, flipV: true }), 30);
});

test('a caption turns with a quarter-turned picture', () => {
  const turned = { caption: 'Map', turnCaption: 'flow', rotate: 90 } as const;
  assert.equal(captionTurn(turned), 1);
  assert.equal(captionTurn({ ...turned, flipH: true }), -1);
  assert.equal(captionTurn({ ...turned, rotate: -90 }), -1);
  assert.equal(captionTurn({ ...turned, rotate: 80 }), 0);
  assert.equal(captionTurn({ ...turned, caption: ' ' }), 0);
  assert.equal(captionTurn({ ...turned, turnCaption: 'none' }), 0);
});

const bytes = (...parts: (string | number[])[]): Uint8Array =>
  Uint8Array.from(
    parts.flatMap((part) => (typeof part === 'string' ? [...part].map((sign) => sign.charCodeAt(0)) : part)),
  );

const START = [0xff, 0xd8];
const APP0 = [0xff, 0xe0, 0, 4, 1, 2];
const exif = (tiff: number[]): number[] => [0xff, 0xe1, 0, tiff.length + 8, ...bytes('Exif'), 0, 0, ...tiff];

test("a picture's pixel size and orientation are read from its bytes", () => {
  const png = [0x89, ...bytes('PNG'), ...Array(12).fill(0), 0, 0, 1, 2, 0, 1, 0, 0];
  const frame = [0xff, 0xc2, 0, 17, 8, 1, 44, 1, 144, 3, 0, 0, 0, 0, 0];
  const gif = [...bytes('GIF89a'), 4, 0, 4, 0, 0x80, 0, 0, ...Array(6).fill(0)];
  const largerFrame = [0x2c, 0x10, 0, 2, 0, 0, 3, 3, 0]; // browsers widen the picture for the first one
  const sizes: [Uint8Array, string, number, number][] = [
    [bytes(png), 'png', 258, 65536],
    [bytes(START, APP0, [0xff, 0xdb, 0, 3, 0], frame), 'jpeg', 400, 300],
    [bytes(START, [0xff, 0xff, 0xff, 0xe0, 0, 4, 1, 2, 0xff, 0x01], frame), 'jpeg', 400, 300],
    [bytes(START, APP0), 'jpeg', 0, 0],
    [bytes('GIF89a', [4, 1, 2, 0]), 'gif', 260, 2],
    [bytes(gif, [0x21, 0xf9, 1, 0, 0], largerFrame), 'gif', 0x310, 5],
    [bytes('GIF'), 'gif', 0, 0],
    [bytes('RIFF....WEBP'), 'unknown', 0, 0],
  ];
  for (const [file, type, width, height] of sizes) assert.deepEqual(imageSize(file), { type, width, height });

  const bigEndian = [
    ...bytes('MM'),
    0,
    42,
    0,
    0,
    0,
    8,
    0,
    2,
    ...Array(12).fill(0),
    1,
    18,
    0,
    3,
    0,
    0,
    0,
    1,
    0,
    6,
    0,
    0,
  ];
  const littleEndian = [...bytes('II'), 42, 0, 8, 0, 0, 0, 1, 0, 18, 1, 3, 0, 1, 0, 0, 0, 8, 0, 0, 0];
  const orientations: [Uint8Array, number][] = [
    [bytes(START, APP0, exif(bigEndian)), 6],
    [bytes(START, exif(littleEndian)), 8],
    [bytes(START, exif(bigEndian).slice(0, 30)), 1],
    [bytes(START, [0xff, 0xda, 0, 2], exif(bigEndian)), 1],
    [bytes(png), 1],
  ];
  for (const [file, orientation] of orientations) assert.equal(jpegOrientation(file), orientation);
});

test('the resolution of a printed picture in words', () => {
  const cases: [ppi: number, minPpi: number | undefined, reduce: boolean, text: string, warn: boolean][] = [
    [300.4, undefined, true, '300 ppi', false],
    [350, 180, true, '180–350 ppi: soft in print', true],
    [240, 199.6, true, '200–240 ppi', false],
    [350, undefined, true, '350 ppi, printed at 300', false],
    [350, undefined, false, '350 ppi: over 300', true],
  ];
  for (const [ppi, minPpi, reduce, text, warn] of cases)
    assert.partialDeepStrictEqual(ppiNote({ ppi, ...(minPpi && { minPpi }) }, reduce), { text, warn });
  assert.equal(ppiNote({ ppi: 0 }, true), undefined);
  assert.equal(pictureTitle({ src: 'images/a.png', caption: ' ', description: '' }), 'a.png');
});
