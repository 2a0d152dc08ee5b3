import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fittedFigure, isWrapped } from '../../../src/main/export/figures.ts';
import type { LoadedPicture } from '../../../src/main/export/loadPictures.ts';
import { CAPTION_DEFAULT } from '../../../src/shared/book/captions.ts';
import { DOC_PAGE_SIZES, docTextWidth } from '../../../src/shared/book/docPages.ts';
import { figureBox, normalizeFigure } from '../../../src/shared/book/images/index.ts';

test('a picture is no higher than its page leaves room for, with its caption', () => {
  const tall = { w: 1080, h: 1920 } as LoadedPicture;
  const wide = { w: 1920, h: 1080 } as LoadedPicture;
  const caption = 'The lighthouse at six in the morning, before anybody was awake. '.repeat(4);
  const cases = [
    [tall, { width: 100 }],
    [tall, { width: 100, caption }],
    [tall, { width: 75, wrap: 'left', caption }],
    [tall, { width: 80, wrap: 'left' }],
    [wide, { width: 100, rotate: 90, caption: 'Turned' }],
  ] as const;
  for (const page of DOC_PAGE_SIZES)
    for (const [picture, given] of cases) {
      const figure = normalizeFigure({ src: 'a.jpg', ...given });
      const fitted = fittedFigure(figure, picture, CAPTION_DEFAULT, page);
      const printed = (docTextWidth(page) * fitted.width) / 100;
      const { boxH } = figureBox(printed, picture.w, picture.h, figure.rotate);
      // Letters of Times are half as wide as high.
      const across = isWrapped(figure) ? printed : docTextWidth(page);
      const lines = Math.ceil((figure.caption.length * 0.5 * CAPTION_DEFAULT.size) / 72 / across);
      const room = page.h - 2 * page.margin - (lines * 1.2 * CAPTION_DEFAULT.size) / 72;
      assert.ok(boxH < room - 0.2 && boxH > room * 0.75, `${page.id} ${JSON.stringify(given)} ${boxH} of ${room}`);
      assert.equal(isWrapped(fitted), isWrapped(figure), 'it has text beside it if it had any before');
    }
  const figure = normalizeFigure({ src: 'a.jpg', width: 100, wrap: 'right' });
  assert.equal(fittedFigure(figure, wide, CAPTION_DEFAULT, DOC_PAGE_SIZES[0]!), figure);
});
