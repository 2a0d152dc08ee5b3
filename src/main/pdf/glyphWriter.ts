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
  /** By glyph id. */
  readonly glyphs: EmbeddedGlyph[];
  /** Texts as they are shown, with and without letter spacing; null for one that the PDF writer draws. */
  readonly plain: Map<string, ShownText | null>;
  readonly spaced: Map<string, ShownText | null>;
  readonly space: ShownText | null;
}

interface EmbeddedGlyph {
  /** Its number in the embedded font, in hexadecimal. */
  readonly code: string;
  /** Its own advance, in font units. */
  readonly advance: number;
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
    const content = `q 1 0 0 -1 0 ${round(this.#doc.page.height)} cm BT\n${this.#content.join('\n')}\nET Q\n`;
    this.#doc.addContent(Buffer.from(content, 'latin1'));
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

const documentFont = (face: Face, embedded: EmbeddedFont): DocumentFont => {
  const font = { face, embedded, glyphs: [], plain: new Map(), spaced: new Map(), space: null };
  return face.hasGlyphForCodePoint(0x20) ? { ...font, space: encode(font, ' ', false) } : font;
};

function shownText(font: DocumentFont, text: string, apart: boolean): ShownText | null {
  const known = apart ? font.spaced : font.plain;
  let shown = known.get(text);
  if (shown === undefined) {
    shown = encode(font, text, apart);
    known.set(text, shown);
  }
  return shown;
}

/** A text's glyphs as codes of the embedded font; null when some stand off the line, as accents of their own do. */
function encode(font: DocumentFont, text: string, apart: boolean): ShownText | null {
  const { face, embedded, glyphs: known } = font;
  const { glyphs, advances, offsets, characters = text, width } = face.shape(text, apart ? SPACED : undefined);
  if (offsets) return null;
  let codes = '<';
  for (let at = 0; at < glyphs.length; at++) {
    const id = glyphs[at]!;
    known[id] ??= embedGlyph(font, id, characters[at]!);
    const { code, advance } = known[id];
    codes += code;
    if (advance !== advances[at]) codes += `>${round((advance - advances[at]!) * embedded.scale)}<`;
  }
  return { codes: `${codes}>`, width: width / face.unitsPerEm, glyphs: glyphs.length };
}

/** Takes a glyph into the embedded font, with the characters that it stands for. */
function embedGlyph({ face, embedded }: DocumentFont, id: number, characters: string): EmbeddedGlyph {
  const number = embedded.subset.includeGlyph(id);
  const advance = face.getGlyph(id).advanceWidth;
  embedded.widths[number] ??= advance * embedded.scale;
  embedded.unicode[number] ??= codePoints(characters);
  return { code: number.toString(16).padStart(4, '0'), advance };
}
