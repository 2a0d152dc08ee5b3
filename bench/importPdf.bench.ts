import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import { pdfToParas } from '../src/shared/import/pdf/index.ts';
import { type PdfReader, readPdfPages } from '../src/window/import/readPdfPages.ts';
import { novel } from '../test/fixtures/novel.ts';
import { compare } from './compare.ts';

// The least that reading a PDF costs is what its reader takes for the operators and the text of each page.

const pdfjs: PdfReader = await import('pdfjs-dist/legacy/build/pdf.mjs');

const LINE = /.{1,70}(?:\s|$)/g;
const lines = Object.values(novel(0.2).paragraphs)
  .flat()
  .flatMap((paragraph) => paragraph.match(LINE) ?? [])
  .filter((line) => !/[^ -~“”‘’—]/.test(line)); // the standard fonts have no other signs

/** Pages of a novel, each with a line in italics. */
async function book(pages: number): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const [roman, italic] = [StandardFonts.TimesRoman, StandardFonts.TimesRomanItalic];
  const fonts = await Promise.all([roman, italic].map((name) => pdf.embedFont(name)));
  for (let number = 0; number < pages; number++) {
    const page = pdf.addPage([400, 600]);
    for (let at = 0; at < 34; at++)
      page.drawText(lines[(number * 34 + at) % lines.length]!, {
        ...{ x: 40, y: 550 - at * 15, size: 11, font: fonts[at === 20 ? 1 : 0]! },
      });
  }
  return pdf.save();
}

const [short, long] = [await book(50), await book(1000)];
/** The reader takes the bytes that it is given. */
const read = (bytes: Uint8Array) => readPdfPages(pdfjs, { data: bytes.slice() });

await compare('50 pages of a PDF read / their operators and text', {
  ours: () => read(short),
  async bare() {
    const loading = pdfjs.getDocument({ data: short.slice(), verbosity: 0, fontExtraProperties: true });
    const pdf = await loading.promise;
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      await page.getOperatorList();
      await page.getTextContent();
    }
    await loading.destroy();
  },
});
await compare('1,000 pages of a PDF read / 50 of them', { ours: () => read(long), bare: () => read(short), rounds: 5 });
const pages = { few: await read(short), many: await read(long) };
await compare('1,000 pages put together to paragraphs / 50 of them', {
  ours: () => pdfToParas(pages.many),
  bare: () => pdfToParas(pages.few),
  rounds: 5,
});
