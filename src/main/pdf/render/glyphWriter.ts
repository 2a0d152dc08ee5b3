import { internals } from '../conformance.ts';
import { currentFont, isFace, spacingOf } from '../fonts/faces.ts';
import type { FontKey, TextOp } from '../pages.ts';
import { DocumentFont, type EmbeddedFont, round, type ShownText } from './documentFont.ts';

/** The font, size, letter spacing and baseline of a line of text, and where its last glyph ends. */
interface Pen {
  readonly font: FontKey;
  readonly size: number;
  readonly cs: number;
  readonly y: number;
  end: number;
}

/** Moves along a line go in thousandths of the type size: a word is true to less than a hundredth of a point. */
const STEPS = 1e3;
/** How far a text may begin before the end of the one before it and still belong to its line, in points. */
const OVERLAP = 0.01;

const END_LINE = '] TJ\n';

/**
 * Draws texts in a document of the PDF writer, much faster than the writer's own `text`: the words of a line go into one
 * operator, with real spaces between them.
 */
export class GlyphWriter {
  readonly #doc: PDFKit.PDFDocument;
  readonly #fonts = new Map<FontKey, DocumentFont | undefined>();
  /** The glyphs and moves of the page, to be joined at its end. */
  #content: (string | number)[] = [];
  #pen: Pen | undefined;

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
  }

  /**
   * Draws a text with its baseline at `y` from the page's top; `end` must follow before anything else is drawn. False,
   * with nothing drawn, for a text with characters that the face lacks.
   */
  write(op: Pick<TextOp, 'font' | 'size' | 'text' | 'cs'>, x: number, y: number): boolean {
    const { font, size, text } = op;
    const cs = spacingOf(text, op.cs);
    const known = this.#font(font);
    const shown = known?.show(text, size, cs !== 0);
    if (!known || !shown) return false;
    const pen = this.#pen;
    if (pen && pen.font === font && pen.size === size && pen.cs === cs && pen.y === y && x > pen.end - OVERLAP) {
      this.#moveTo(x, pen, known.space);
    } else {
      this.#startLine(known.embedded, { font, size, cs }, x, y);
    }
    this.#content.push(shown.codes);
    this.#pen!.end += shown.width * size + shown.glyphs * cs;
    return true;
  }

  /** Puts what was written onto the page. */
  end(): void {
    if (!this.#pen) return;
    const content = `q 1 0 0 -1 0 ${round(this.#doc.page.height)} cm BT\n${this.#content.join('')}${END_LINE}ET Q\n`;
    this.#doc.addContent(Buffer.from(content, 'latin1'));
    this.#content = [];
    this.#pen = undefined;
  }

  #startLine(embedded: EmbeddedFont, text: Pick<Pen, 'font' | 'size' | 'cs'>, x: number, y: number): void {
    const { font, size, cs } = text;
    const before = this.#pen;
    if (before) this.#content.push(END_LINE);
    if (before?.font !== font || before.size !== size) {
      internals(this.#doc).page.fonts[embedded.id] ??= embedded.ref();
      this.#content.push(`/${embedded.id} ${round(size)} Tf\n`);
    }
    if ((before?.cs ?? 0) !== cs) this.#content.push(`${round(cs)} Tc\n`);
    this.#content.push(`1 0 0 1 ${round(x)} ${round(this.#doc.page.height - y)} Tm\n[`);
    this.#pen = { font, size, cs, y, end: x };
  }

  /** Moves on along the line, over a space where the way is as wide as one. */
  #moveTo(x: number, pen: Pen, space: ShownText | null): void {
    const spaceWidth = space ? space.width * pen.size + pen.cs : 0;
    if (space && x - pen.end > spaceWidth / 2) {
      this.#content.push(space.codes);
      pen.end += spaceWidth;
    }
    const steps = Math.round(((pen.end - x) * STEPS) / pen.size);
    if (steps === 0) return;
    this.#content.push(steps);
    // What rounding left over is made good by the next move.
    pen.end -= (steps * pen.size) / STEPS;
  }

  /** The document's font under a key; none when it was not opened as a `Face`. */
  #font(key: FontKey): DocumentFont | undefined {
    if (!this.#fonts.has(key)) {
      const { font: face } = currentFont(this.#doc.font(key));
      const embedded = internals(this.#doc)._font as EmbeddedFont;
      this.#fonts.set(key, face && isFace(face) ? new DocumentFont(face, embedded) : undefined);
    }
    return this.#fonts.get(key);
  }
}
