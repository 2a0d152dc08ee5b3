import assert from 'node:assert/strict';
import { test } from 'node:test';
import { degrees, PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { type PdfReader, readPdfPages } from '../../../src/window/import/readPdfPages.ts';

// The build for Node; its types are those of the other one.
const pdfjs: PdfReader = await import('pdfjs-dist/legacy/build/pdf.mjs');

test('the words of a PDF come with their places and fonts, but without turned text', async () => {
  const pdf = await PDFDocument.create();
  const font = await pdf.embedFont(StandardFonts.TimesRomanItalic);
  const picture = await pdf.embedPng(
    await sharp({ create: { width: 4, height: 4, channels: 3, background: 'red' } })
      .png()
      .toBuffer(),
  );
  const page = pdf.addPage([300, 400]);
  page.setCropBox(10, 20, 280, 360);
  page.drawText('The Heron', { x: 60, y: 320, size: 12, font });
  page.drawText('DRAFT', { x: 100, y: 100, size: 40, font, rotate: degrees(90) });
  for (const x of [50, 60, 70, 80]) page.drawImage(picture, { x, y: 50, width: 9, height: 9 });
  pdf.addPage();
  const progress: number[][] = [];
  const { pages, fonts } = await readPdfPages(pdfjs, { data: await pdf.save() }, (...at) => progress.push(at));
  const [first, second] = pages;
  assert.deepEqual([first?.w, first?.h, first?.images, second?.items], [280, 360, 4, []]);
  assert.deepEqual(
    first?.items.map(({ s, x, y, h }) => [s, x, y, h]),
    [['The Heron', 50, 300, 12]],
  );
  assert.match(fonts[first!.items[0]!.f]!.name, /Times-Italic/);
  assert.deepEqual(progress, [
    [1, 2],
    [2, 2],
  ]);
  await assert.rejects(readPdfPages(pdfjs, { data: new Uint8Array(9) }));
});
