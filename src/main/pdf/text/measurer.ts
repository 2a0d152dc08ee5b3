import { textWidth } from '../fonts/faces.ts';
import { widthWithFractions } from '../fonts/fractions.ts';
import type { FontKey } from '../pages.ts';

/**
 * The one measurer of a layout run, over a document of the PDF writer that has no pages: what it gives is what the
 * writer prints. The faces remember every text that they have shaped.
 */
export class Measurer {
  /** The book's, by which its words are put into capitals: a Turkish i keeps its dot. */
  readonly language: string;
  readonly #doc: PDFKit.PDFDocument;

  constructor(doc: PDFKit.PDFDocument, language = 'en') {
    this.#doc = doc;
    this.language = language;
  }

  /** The width of a text in a face at a size, with letter spacing `cs` between its characters. */
  width(font: FontKey, size: number, text: string, cs = 0): number {
    this.#doc.font(font).fontSize(size);
    return widthWithFractions(this.#doc, text, cs) ?? textWidth(this.#doc, text, cs);
  }
}
