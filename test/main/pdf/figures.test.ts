import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import sharp from 'sharp';
import type { ImageOp } from '../../../src/main/pdf/pages.ts';
import { normalizeFigure } from '../../../src/shared/book/images/index.ts';
import type { Block, Figure, StickyNote } from '../../../src/shared/book/types.ts';
import { heading, layout, linesOf, paragraph, references, slotsOf } from './proof.ts';

const imageDir = mkdtempSync(join(tmpdir(), 'figures-'));
after(() => rmSync(imageDir, { recursive: true }));

before(async () => {
  mkdirSync(join(imageDir, 'images'));
  const picture = (width: number, height: number) =>
    sharp({ create: { width, height, channels: 3, background: '#888' } });
  await picture(400, 200).png().toFile(join(imageDir, 'images/wide.png'));
  await picture(200, 2000).png().toFile(join(imageDir, 'images/tall.png'));
  await picture(400, 200).withMetadata({ orientation: 6 }).jpeg().toFile(join(imageDir, 'images/phone.jpg'));
  await picture(40, 20).gif().toFile(join(imageDir, 'images/moving.gif'));
  writeFileSync(join(imageDir, 'images/broken.png'), 'no picture');
});

const figure = (more: Partial<Figure> = {}): Figure => normalizeFigure({ src: 'images/wide.png', width: 50, ...more });
const start = (lines: number, options = {}) => {
  const L = layout({ imageDir, ...options });
  L.newPage('text');
  if (lines) L.paragraph(linesOf(lines));
  return L;
};
const images = (L: ReturnType<typeof layout>) =>
  L.pages.flatMap(({ ops }, page) =>
    ops.filter((op): op is ImageOp => op.t === 'image').map((op) => ({ page, ...op })),
  );

test('a centred picture takes whole slots, with a blank line on both sides', () => {
  const L = start(3);
  L.figure(figure({ caption: 'A whale' }));
  const [image] = images(L);
  assert.deepEqual(
    [image?.x, image?.w, image?.h].map((n) => Math.round(n!)),
    [75, 149, 75],
  );
  L.paragraph(linesOf(1, 'below'));
  assert.deepEqual(slotsOf(L, 0, 'below'), [3 + 1 + 6 + 1]);

  const next = start(26);
  next.figure(figure());
  assert.deepEqual([images(next)[0]?.page, next.line], [1, 6], 'it goes to the next page without space above');
});

test('text runs beside a picture, and goes on below it', () => {
  const L = start(0);
  L.figure(figure({ wrap: 'left', width: 40 }));
  L.paragraph([{ text: 'word '.repeat(200) }], { first: true });
  const starts = L.page.ops.filter((op) => op.t === 'text' && op.text === 'word').map((op) => op.t === 'text' && op.x);
  const beside = 0.4 * L.bw + 1.1 * L.size;
  assert.ok(Math.abs(Number(starts[0]) - beside) < 0.01);
  assert.ok(starts.includes(0), 'lines below the picture begin at the margin');
  assert.equal(L.page.floor, 4);

  const two = start(0);
  for (const wrap of ['left', 'right'] as const) two.figure(figure({ wrap }));
  for (const text of ['first', 'second']) two.paragraph(linesOf(6, text));
  assert.deepEqual([slotsOf(two, 0, 'first')[0], slotsOf(two, 0, 'second')[0]], [0, 6], 'both have text beside them');
  assert.ok(images(two)[1]!.y > two.baseline(5));

  const wide = start(0);
  wide.figure(figure({ wrap: 'left', width: 80 }));
  assert.equal(wide.float, undefined, 'no text beside a picture of four fifths');

  const narrow = start(0);
  narrow.figure(figure({ wrap: 'right', width: 75 }));
  narrow.paragraph(linesOf(1), { width: 200, xOffset: 40 });
  assert.deepEqual(
    slotsOf(narrow, 0, 'line'),
    [narrow.page.floor],
    'text without room beside a picture begins below it',
  );
});

test('text beside a slender picture leaves room for its caption, too', () => {
  for (const wrap of ['left', 'right'] as const) {
    const L = start(0);
    L.figure(figure({ src: 'images/tall.png', wrap, caption: 'A caption much wider than the picture' }));
    L.paragraph([{ text: 'word '.repeat(400) }], { first: true });
    const boxes = L.pages[0]!.ops.flatMap((op) => {
      if (op.t !== 'text') return [];
      const { font, size, text, x, y } = op;
      return [
        { isCaption: text !== 'word', left: x, right: x + L.M.width(font, size, text), top: y - size / 2, bottom: y },
      ];
    });
    const captions = boxes.filter(({ isCaption }) => isCaption);
    assert.equal(captions.length, 7);
    for (const a of captions) {
      for (const b of boxes.filter(({ isCaption }) => !isCaption)) {
        assert.ok(a.right < b.left || b.right < a.left || a.bottom < b.top || b.bottom < a.top);
      }
    }
  }
});

test('a dedication has its pictures, with the words above and below them, and the comments of a draft', () => {
  const L = layout({ imageDir });
  const picture: Block = { type: 'figure', quote: false, runs: [], figure: figure({ wrap: 'left' }) };
  const note = { id: 'n', text: 'Ask her' } as StickyNote;
  L.dedication({ blocks: [paragraph('above', { notes: [note] }), picture, paragraph('below')] });
  const [image] = images(L);
  assert.ok(image);
  const [above, below] = ['above', 'below'].map((text) => L.baseline(slotsOf(L, image.page, text)[0]!));
  assert.ok(above! < image.y && image.y + image.h < below!);
  assert.ok(L.page.ops.some((op) => op.t === 'note' && op.note === note));

  const large = layout({ imageDir });
  large.dedication({ blocks: [{ ...picture, figure: figure({ src: 'images/tall.png', width: 100 }) }] });
  assert.equal(images(large)[0]?.page, 0, 'no empty page stands before a large one');
});

test('a subheading goes on to the next page with the picture or the note that it introduces', () => {
  const pictured = (lines: number, more: Partial<Figure>) => {
    const L = start(lines);
    L.chapterBody([heading('Sub'), { ...paragraph(''), type: 'figure', figure: figure(more) }, paragraph('after')]);
    return [images(L)[0]?.page, slotsOf(L, 1, 'Sub')];
  };
  assert.deepEqual(pictured(20, { width: 100 }), [1, [0]]);
  assert.deepEqual(pictured(8, { src: 'images/phone.jpg', width: 60 }), [1, [0]], 'from the upper half of a page, too');

  const noted = start(26, { refs: references({ n1: 3 }) });
  noted.chapterBody([heading('Sub'), paragraph([{ text: 'x' }, { text: '1', sup: true, ref: 'n1' }])]);
  assert.deepEqual(slotsOf(noted, 1, 'Sub'), [0]);
});

test('pictures that wait are placed one below the other, never over one another', () => {
  const L = start(29);
  for (let count = 0; count < 3; count++) L.figure(figure({ wrap: 'right' }));
  L.paragraph(linesOf(3));
  L.figure(figure({ wrap: 'left' }));
  L.figure(figure());
  L.finishFigures();
  const placed = images(L).map(({ page, y, h }) => ({ from: page * 1000 + y, to: page * 1000 + y + h }));
  assert.equal(placed.length, 5);
  const inOrder = placed.toSorted((a, b) => a.from - b.from);
  for (const [at, { to }] of inOrder.slice(0, -1).entries()) assert.ok(to <= inOrder[at + 1]!.from);
});

test('a picture as tall as the page is placed, whatever waits', () => {
  const L = start(5, { refs: references({ n1: 60 }) });
  L.paragraph([{ text: 'x' }, { text: '1', sup: true, ref: 'n1' }]);
  L.figure(figure({ src: 'images/tall.png', width: 75, wrap: 'left', caption: 'long '.repeat(30) }));
  L.finishFigures();
  const [image] = images(L);
  assert.ok(image && image.y >= L.g.top && image.y + image.h <= L.g.top + L.bh);
  assert.equal(L.pages[image.page]?.footLines, undefined);
});

test('a picture leaves room on its page for a long caption', () => {
  const L = start(0);
  L.figure(figure({ src: 'images/phone.jpg', width: 100, caption: 'A caption of many words. '.repeat(16) }));
  const last = L.pages[0]!.ops.at(-1)!;
  assert.ok(last.t === 'text' && last.y <= L.g.top + L.bh, `down to ${last.t === 'text' && last.y}`);
});

test('a phone’s picture has the proportions it is seen with', () => {
  const L = start(0);
  L.figure(figure({ src: 'images/phone.jpg' }));
  const [image] = images(L);
  assert.equal(image!.h / image!.w, 2);
});

test('a turned picture takes its caption along, in the text or on a page of its own', () => {
  const turned = figure({ rotate: 90, caption: 'Along the side', turnCaption: 'page' });
  const L = start(3);
  L.figure(turned);
  L.paragraph(linesOf(1, 'after'));
  assert.deepEqual([images(L)[0]?.page, slotsOf(L, 2, 'after')], [1, [0]]);
  const caption = L.pages[1]!.ops.filter((op) => op.t === 'text');
  assert.ok(caption.every((op) => op.rot === 90 && op.ox! < images(L)[0]!.x));
  const inText = start(3);
  inText.figure({ ...turned, turnCaption: 'flow' });
  assert.deepEqual([images(inText)[0]?.page, inText.pages.length], [0, 1]);

  const short = start(0);
  short.figure({ ...turned, src: 'images/tall.png', caption: 'A caption too long for so short a side. '.repeat(5) });
  const [image] = images(short);
  assert.ok(image!.x >= 0 && image!.x + image!.boxW <= short.bw, 'it stays on the page');
});

test('a picture that cannot be used is left out and reported once', () => {
  const L = start(0);
  const sources = [
    '../images/wide.png',
    'images/none.png',
    'images/moving.gif',
    'images/broken.png',
    'images/none.png',
  ];
  for (const src of sources) L.chapterBody([{ ...paragraph(''), type: 'figure', figure: figure({ src }) }]);
  assert.deepEqual(L.missingImages, sources.slice(0, 4));
  assert.deepEqual(images(L), []);
});
