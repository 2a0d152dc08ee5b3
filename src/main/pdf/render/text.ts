import { currentFont, isFace, letterSpacing } from '../fonts/faces.ts';
import { drawsFraction, textWithFractions } from '../fonts/fractions.ts';
import { glyphsOf } from '../fonts/shapedText.ts';
import type { TextOp } from '../pages.ts';
import { MISSING } from './documentFont.ts';
import { GlyphWriter } from './glyphWriter.ts';

export type SetText = Pick<TextOp, 'font' | 'size' | 'text' | 'cs'>;

/** Draws the texts of a book. Whoever draws anything else on the page calls `end` first. */
export class TextPainter {
  /** The characters of the book's own words that their faces lack, in the order in which they were met. */
  readonly missing = new Set<string>();
  readonly #doc: PDFKit.PDFDocument;
  readonly #glyphs: GlyphWriter;

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
    this.#glyphs = new GlyphWriter(doc);
  }

  /** Draws words of the book with their baseline at `y` from the page's top. */
  drawWords(words: SetText, x: number, y: number): void {
    if (this.#glyphs.write(words, x, y)) return;
    this.#drawSlowly(words, x, y);
    this.#noteMissing(words.text);
  }

  /** Draws a text that the program adds, such as a page number. */
  draw(text: SetText, x: number, y: number): void {
    if (!this.#glyphs.write(text, x, y)) this.#drawSlowly(text, x, y);
  }

  /** Puts what was drawn onto the page. */
  end(): void {
    this.#glyphs.end();
  }

  /** Draws a text with fractions to build or characters that the face lacks. */
  #drawSlowly({ font, size, text, cs }: SetText, x: number, y: number): void {
    this.end();
    this.#doc.font(font).fontSize(size);
    const options = { lineBreak: false, baseline: 'alphabetic' as const, ...letterSpacing(cs) };
    if (!textWithFractions(this.#doc, text, x, y, options)) this.#doc.text(text, x, y, options);
  }

  #noteMissing(text: string): void {
    const { font } = currentFont(this.#doc);
    // A letter and its accent may print as one that the face has, and some characters print nothing.
    if (!font || (isFace(font) && !glyphsOf(font.shape(text)).includes(MISSING))) return;
    for (const character of text) {
      const cp = character.codePointAt(0)!;
      const isBlank = cp <= 0x20 || cp === 0xa0 || /\p{Default_Ignorable_Code_Point}/u.test(character);
      if (!isBlank && !font.hasGlyphForCodePoint(cp) && !drawsFraction(font, cp)) this.missing.add(character);
    }
  }
}
