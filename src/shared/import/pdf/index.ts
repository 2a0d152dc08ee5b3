import { type ImportParagraph, isAll, paragraphOf } from '../paragraphs.ts';
import type { PdfPage, PdfStats, PdfTextPages } from '../types.ts';
import { bodySize, measureBook } from './bookMeasures.ts';
import { withPlainOpenings } from './openings.ts';
import { withoutFurniture } from './pageFurniture.ts';
import { type PdfLine, pageLines } from './pageLines.ts';
import { ParagraphBuilder } from './paragraphBuilder.ts';

/** With fewer characters, a page has no text to speak of. */
const LEAST_TEXT = 20;

/** What a writer has to know of a PDF before it is imported. */
export interface PdfPageCounts {
  pages: number;
  textPages: number;
  /** Pages that are pictures of pages. */
  scannedPages: number;
  /** Pictures on pages with text. */
  images: number;
  imagePages: number;
}

export function pdfStats({ pages }: PdfTextPages): PdfPageCounts {
  const hasText = ({ items }: PdfPage) => items.reduce((sum, { s }) => sum + s.trim().length, 0) >= LEAST_TEXT;
  const withText = pages.filter(hasText);
  return {
    pages: pages.length,
    textPages: withText.length,
    scannedPages: pages.filter((page) => page.images && !hasText(page)).length,
    images: withText.reduce((sum, { images }) => sum + images, 0),
    imagePages: withText.filter(({ images }) => images).length,
  };
}

/** Makes paragraphs of the words on the pages of a PDF, with its headings, scene breaks, italics and bold. */
export function pdfToParas({ pages, fonts }: PdfTextPages): {
  paras: ImportParagraph[];
  stats: PdfStats;
  body: number;
} {
  const printed = pages.map((page) => pageLines(page, fonts));
  const body = bodySize(printed.flat());
  const texts = withoutFurniture(printed, body);
  const builder = new ParagraphBuilder(measureBook(texts, body));
  for (const [at, lines] of texts.entries()) builder.addPage({ at, lines, hasPictures: pages[at]!.images > 0 });
  const paras = withPlainOpenings(builder.end()).map(finished);
  return { paras: paras.filter(({ scene, text }) => scene || text.trim()), stats: statsOf(pages, printed), body };
}

/** The paragraph as its runs are now. */
function finished(para: ImportParagraph): ImportParagraph {
  if (para.scene) return para;
  const { text, allBold } = paragraphOf(para.runs);
  return { ...para, text, allBold, ...(isAll(para.runs, 'i') && { italic: true }) };
}

function statsOf(pages: readonly PdfPage[], printed: readonly (readonly PdfLine[])[]): PdfStats {
  const textPages = printed.filter((lines) => lines.reduce((sum, { text }) => sum + text.length, 0) >= LEAST_TEXT);
  return {
    pages: pages.length,
    textPages: textPages.length,
    emptyPages: pages.length - textPages.length,
    imagePages: pages.filter(({ images }) => images).length,
    images: pages.reduce((sum, { images }) => sum + images, 0),
  };
}
