import type { Font } from 'fontkit';
import { currentFont, letterSpacing } from '../faces.ts';
import { drawsFraction, holdsFraction, textWithFractions } from '../fractions.ts';
import { GlyphWriter } from '../glyphWriter.ts';
import type { FontKey, TextOp } from '../pages.ts';

export type SetText = Pick<TextOp, 'font' | 'size' | 'text' | 'cs'>;

/** Draws the texts of a book. Whoever draws anything else on the page calls `end` first. */
export class TextPainter {
  /** The characters that their faces lack, in the order in which they were met. */
  readonly missing = new Set<string>();
  readonly #doc: PDFKit.PDFDocument;
  readonly #glyphs: GlyphWriter;
  readonly #examined = new Map<FontKey, { font: Font | undefined; texts: Set<string> }>();

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
    this.#glyphs = new GlyphWriter(doc);
  }

  /** Draws a text with its baseline at `y` from the page's top. */
  draw(text: SetText, x: number, y: number): void {
    if (!holdsFraction(text.text) || !this.#drawWithFractions(text, x, y)) this.#glyphs.write(text, x, y);
  }

  /** Puts what was drawn onto the page. */
  end(): void {
    this.#glyphs.end();
  }

  /** Notes what the face lacks of a text; each distinct text is looked through once. */
  examine({ font: key, text }: Pick<TextOp, 'font' | 'text'>): void {
    let face = this.#examined.get(key);
    if (!face) {
      face = { font: currentFont(this.#doc.font(key)).font, texts: new Set() };
      this.#examined.set(key, face);
    }
    const { font, texts } = face;
    if (!font || texts.has(text)) return;
    texts.add(text);
    for (const character of text) {
      const cp = character.codePointAt(0)!;
      const isSpace = cp <= 0x20 || cp === 0xa0;
      if (!isSpace && !font.hasGlyphForCodePoint(cp) && !drawsFraction(font, cp)) this.missing.add(character);
    }
  }

  #drawWithFractions({ font, size, text, cs }: SetText, x: number, y: number): boolean {
    this.end();
    this.#doc.font(font).fontSize(size);
    return textWithFractions(this.#doc, text, x, y, {
      lineBreak: false,
      baseline: 'alphabetic',
      ...letterSpacing(cs),
    });
  }
}
