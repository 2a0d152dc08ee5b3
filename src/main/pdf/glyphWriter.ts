import { codePoints, currentFont, type Face, isFace, letterSpacing, SPACED } from './faces.ts';
import type { FontKey, TextOp } from './pages.ts';

/** What the PDF writer keeps of a font that a document embeds. */
interface EmbeddedFont {
  readonly id: string;
  /** Thousandths of an em in a font unit. */
  readonly scale: number;
  readonly subset: { includeGlyph(glyph: number): number };
  readonly widths: number[];
  readonly unicode: number[][];
  ref(): unknown;
}

interface DocumentFont {
  readonly face: Face;
  readonly embedded: EmbeddedFont;
  /** Texts as they are shown, with and without letter spacing. */
  readonly plain: Map<string, ShownText | undefined>;
  readonly spaced: Map<string, ShownText | undefined>;
  readonly space: ShownText | undefined;
}

interface ShownText {
  /** Glyph codes and kerning, for the operator that shows text. */
  readonly codes: string;
  /** In ems. */
  readonly width: number;
  readonly glyphs: number;
}

/** The font, size, letter spacing and baseline of a line of text, and where its last glyph ends. */
interface Pen {
  readonly font: FontKey;
  readonly size: number;
  readonly cs: number;
  readonly y: number;
  readonly end: number;
}

const round = (value: number): number => Math.round(value * 1e4) / 1e4;

/**
 * Draws texts in a document of the PDF writer, much faster than the writer's own `text`: each distinct text is turned
 * into glyph codes once, and the words of a line go into one operator, with real spaces between them.
 */
export class GlyphWriter {
  readonly #doc: PDFKit.PDFDocument;
  readonly #fonts = new Map<FontKey, DocumentFont | undefined>();
  #content: string[] = [];
  #line: string[] = [];
  #pen: Pen | undefined;

  constructor(doc: PDFKit.PDFDocument) {
    this.#doc = doc;
  }

  /** Draws a text with its baseline at `y` from the page's top. `end` must follow before anything else is drawn. */
  write(op: Pick<TextOp, 'font' | 'size' | 'text' | 'cs'>, x: number, y: number): void {
    const { font, size, text, cs = 0 } = op;
    const embedded = this.#font(font);
    const shown = embedded && shownText(embedded, text, cs !== 0);
    if (!shown) {
      this.end();
      this.#doc.font(font).fontSize(size);
      this.#doc.text(text, x, y, { lineBreak: false, baseline: 'alphabetic', ...letterSpacing(cs) });
      return;
    }
    const pen = this.#pen;
    const gap = pen ? x - pen.end : 0;
    if (pen && pen.font === font && pen.size === size && pen.cs === cs && pen.y === y && gap > -1e-4) {
      this.#bridge(gap, embedded, size, cs);
    } else {
      this.#startLine(embedded.embedded, op, x, y);
    }
    this.#line.push(shown.codes);
    this.#pen = { font, size, cs, y, end: x + shown.width * size + shown.glyphs * cs };
  }

  /** Puts what was written onto the page. */
  end(): void {
    if (!this.#pen) return;
    this.#endLine();
    this.#doc.addContent(`q 1 0 0 -1 0 ${round(this.#doc.page.height)} cm BT\n${this.#content.join('\n')}\nET Q`);
    this.#content = [];
    this.#pen = undefined;
  }

  #startLine(font: EmbeddedFont, op: Pick<TextOp, 'font' | 'size' | 'cs'>, x: number, y: number): void {
    this.#endLine();
    const { size, cs = 0 } = op;
    const pen = this.#pen;
    if (pen?.font !== op.font || pen.size !== size) {
      const { fonts } = this.#doc.page as unknown as { fonts: Record<string, unknown> };
      fonts[font.id] ??= font.ref();
      this.#content.push(`/${font.id} ${round(size)} Tf`);
    }
    if ((pen?.cs ?? 0) !== cs) this.#content.push(`${round(cs)} Tc`);
    this.#content.push(`1 0 0 1 ${round(x)} ${round(this.#doc.page.height - y)} Tm`);
  }

  #endLine(): void {
    if (this.#line.length > 0) this.#content.push(`[${this.#line.join('')}] TJ`);
    this.#line = [];
  }

  /** Moves on along the line, over a space where the gap is one. */
  #bridge(gap: number, { space }: DocumentFont, size: number, cs: number): void {
    const spaceWidth = (space?.width ?? 0) * size + cs;
    if (space && gap > spaceWidth / 2) this.#line.push(space.codes, String(round(((spaceWidth - gap) * 1000) / size)));
    else if (gap > 1e-4) this.#line.push(String(round((-gap * 1000) / size)));
  }

  /** The document's font under a key; none when it was not opened as a `Face`. */
  #font(key: FontKey): DocumentFont | undefined {
    if (!this.#fonts.has(key)) {
      const { font: face } = currentFont(this.#doc.font(key));
      const { _font: embedded } = this.#doc as unknown as { _font: EmbeddedFont };
      this.#fonts.set(key, face && isFace(face) ? documentFont(face, embedded) : undefined);
    }
    return this.#fonts.get(key);
  }
}

const documentFont = (face: Face, embedded: EmbeddedFont): DocumentFont => ({
  face,
  embedded,
  plain: new Map(),
  spaced: new Map(),
  space: face.hasGlyphForCodePoint(0x20) ? encode(face, embedded, ' ', false) : undefined,
});

const shownText = ({ face, embedded, plain, spaced }: DocumentFont, text: string, apart: boolean) => {
  const known = apart ? spaced : plain;
  if (!known.has(text)) known.set(text, encode(face, embedded, text, apart));
  return known.get(text);
};

/** A text's glyphs as codes of the embedded font; none when some stand off the line, as accents of their own do. */
function encode(face: Face, embedded: EmbeddedFont, text: string, apart: boolean): ShownText | undefined {
  const { glyphs, advances, offsets, characters = text, width } = face.shape(text, apart ? SPACED : undefined);
  if (offsets) return undefined;
  let codes = '<';
  for (const [at, id] of glyphs.entries()) {
    const code = embedded.subset.includeGlyph(id);
    const own = face.getGlyph(id).advanceWidth;
    embedded.widths[code] ??= own * embedded.scale;
    embedded.unicode[code] ??= codePoints(characters[at]!);
    codes += code.toString(16).padStart(4, '0');
    const kerning = round((own - advances[at]!) * embedded.scale);
    if (kerning !== 0) codes += `>${kerning}<`;
  }
  return { codes: `${codes}>`, width: width / face.unitsPerEm, glyphs: glyphs.length };
}
