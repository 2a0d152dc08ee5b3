import { textWidth } from '../faces.ts';
import { widthWithFractions } from '../fractions.ts';
import type { FontKey } from '../pages.ts';

/**
 * The one measurer of a layout run, over a document of the PDF writer that has no pages: what it gives is what the
 * writer prints. A text is measured once for each face, whatever sizes it is set in.
 */
export class Measurer {
  readonly #doc: PDFKit.PDFDocument;
  readonly #ems = new Map<FontKey, Map<string, number>>();
  readonly #spaced = new Map<string, number>();

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
  }

  /** The width of a text in a face at a size, with letter spacing `cs` between its characters. */
  width(font: FontKey, size: number, text: string, cs = 0): number {
    if (cs) return this.#spacedWidth(font, size, text, cs);
    let ems = this.#ems.get(font);
    if (!ems) {
      ems = new Map();
      this.#ems.set(font, ems);
    }
    let em = ems.get(text);
    if (em === undefined) {
      em = this.#measure(font, 1, text, 0);
      ems.set(text, em);
    }
    return em * size;
  }

  #spacedWidth(font: FontKey, size: number, text: string, cs: number): number {
    const key = `${font} ${size} ${cs} ${text}`;
    let width = this.#spaced.get(key);
    if (width === undefined) {
      width = this.#measure(font, size, text, cs);
      this.#spaced.set(key, width);
    }
    return width;
  }

  #measure(font: FontKey, size: number, text: string, cs: number): number {
    this.#doc.font(font).fontSize(size);
    return widthWithFractions(this.#doc, text, cs) ?? textWidth(this.#doc, text, cs);
  }
}
