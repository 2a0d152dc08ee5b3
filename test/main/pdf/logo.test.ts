import assert from 'node:assert/strict';
import { text } from 'node:stream/consumers';
import { test } from 'node:test';
import PDFDocument from 'pdfkit';
import sharp from 'sharp';
import { loadBanner } from '../../../src/main/export/banner.ts';
import { drawLogo } from '../../../src/main/pdf/render/logo.ts';
import { printed } from './printed.ts';

test('the mark stays in its square and prints in five shades of black', async () => {
  const doc = new PDFDocument({ size: [100, 100], margin: 0, compress: false });
  const shades = new Set<number>();
  drawLogo(doc, 20, 30, 64, (k) => {
    shades.add(k);
    return [0, 0, 0, k];
  });
  doc.end();
  const file = await printed(Buffer.from(await text(doc as never), 'latin1'));
  assert.deepEqual(
    [...shades].sort((a, b) => a - b),
    [0, 18, 30, 55, 82],
  );
  assert.doesNotMatch(file.content(0), /\b[mlch]\n\S+ (?:w|cs)\n/i, 'strict printers take nothing amid a shape');
  const colourAt = await file.pixels(0);
  const isPaper = (x: number, y: number) => colourAt(x, y).every((channel) => channel === 255);
  for (const [x, y] of [
    [19, 60],
    [85, 60],
    [50, 29],
    [50, 95],
  ] as const)
    assert.ok(isPaper(x, y));
  assert.ok(!isPaper(20 + 4, 30 + 32) && !isPaper(20 + 60, 30 + 32));
});

test('the banner brings the mark as pictures of two sizes', async () => {
  const { png, small, ...words } = await loadBanner();
  assert.equal(words.text, 'Built with Marrowleaf');
  for (const [file, size] of [
    [png, 128],
    [small, 48],
  ] as const) {
    const { width, height, format } = await sharp(file).metadata();
    assert.deepEqual({ width, height, format }, { width: size, height: size, format: 'png' });
  }
});
