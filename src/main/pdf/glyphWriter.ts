import { codePoints, currentFont, type Face, isFace, SPACED } from './faces.ts';
import type { FontKey, TextOp } from './pages.ts';
import { advanceAt, glyphAt } from './shapedText.ts';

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
  /** Texts as they are shown, with and without letter spacing; null for one that cannot be. */
  readonly plain: Map<string, ShownText | null>;
  readonly spaced: Map<string, ShownText | null>;
  readonly space: ShownText | null;
}

interface EmbeddedGlyph {
  /** Its number in the embedded font, as two bytes of a PDF string. */
  readonly code: string;
  /** Its own advance, in font units. */
  readonly advance: number;
  /** The characters that are copied and read aloud for it, wherever it stands. */
  readonly reading: string;
}

interface ShownText {
  /** Glyph codes and kerning, for the operator that shows text. */
  readonly codes: string;
  /** In ems. */
  readonly width: number;
  readonly glyphs: number;
  /** Good for one type size only, since some glyphs stand above or below the line. */
  readonly isSized: boolean;
}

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

/** The glyph that a font shows for a character it lacks. */
export const MISSING = 0;

const ON_THE_PEN = [0, 0] as const;

const END_LINE = '] TJ\n';

const round = (value: number): number => Math.round(value * 1e4) / 1e4;

/**
 * Draws texts in a document of the PDF writer, much faster than the writer's own `text`: each distinct text is turned
 * into glyph codes once, and the words of a line go into one operator, with real spaces between them.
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
    const { font, size, text, cs = 0 } = op;
    const embedded = this.#font(font);
    const shown = embedded && shownText(embedded, text, size, cs !== 0);
    if (!shown) return false;
    const pen = this.#pen;
    if (pen && pen.font === font && pen.size === size && pen.cs === cs && pen.y === y && x > pen.end - OVERLAP) {
      this.#moveTo(x, pen, embedded.space);
    } else {
      this.#startLine(embedded.embedded, op, x, y);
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

  #startLine(embedded: EmbeddedFont, op: Pick<TextOp, 'font' | 'size' | 'cs'>, x: number, y: number): void {
    const { font, size, cs = 0 } = op;
    const before = this.#pen;
    if (before) this.#content.push(END_LINE);
    if (before?.font !== font || before.size !== size) {
      const { fonts } = this.#doc.page as unknown as { fonts: Record<string, unknown> };
      fonts[embedded.id] ??= embedded.ref();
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
      const { _font: embedded } = this.#doc as unknown as { _font: EmbeddedFont };
      this.#fonts.set(key, face && isFace(face) ? documentFont(face, embedded) : undefined);
    }
    return this.#fonts.get(key);
  }
}

const documentFont = (face: Face, embedded: EmbeddedFont): DocumentFont => {
  const font = { face, embedded, glyphs: [], plain: new Map(), spaced: new Map(), space: null };
  return face.hasGlyphForCodePoint(0x20) ? { ...font, space: encode(font, ' ', 1, false) } : font;
};

function shownText(font: DocumentFont, text: string, size: number, apart: boolean): ShownText | null {
  const known = apart ? font.spaced : font.plain;
  let shown = known.get(text);
  if (shown === undefined) {
    shown = encode(font, text, size, apart);
    if (!shown?.isSized) known.set(text, shown);
  }
  return shown;
}

/** A text as codes of the embedded font; null when it has characters that the font lacks. */
function encode(font: DocumentFont, text: string, size: number, apart: boolean): ShownText | null {
  const { face, embedded, glyphs: known } = font;
  const shaped = face.shape(text, apart ? SPACED : undefined);
  const { width, count, offsets, characters = text } = shaped;
  const codes = ['('];
  let isRead = true;
  let raised = 0;
  for (let at = 0; at < count; at++) {
    const id = glyphAt(shaped, at);
    if (id === MISSING) return null;
    known[id] ??= embedGlyph(font, id, characters[at]!);
    const { code, advance, reading } = known[id];
    if (reading !== characters[at]) isRead = false;
    const [right, up] = offsets?.[at] ?? ON_THE_PEN;
    if (up !== raised) codes.push(`)] TJ ${round((up / face.em) * size)} Ts [(`);
    raised = up;
    if (right !== 0) codes.push(`)${round(-right * embedded.scale)}(`);
    codes.push(code);
    const kerning = advance + right - advanceAt(shaped, at);
    if (kerning !== 0) codes.push(`)${round(kerning * embedded.scale)}(`);
  }
  codes.push(raised === 0 ? ')' : ')] TJ 0 Ts [');
  const shown = codes.join('');
  const isSized = offsets?.some(([, up]) => up !== 0) ?? false;
  return {
    codes: isRead && !isSized ? shown : readAs(text, shown),
    width: width / face.em,
    glyphs: count,
    isSized,
  };
}

/** Takes a glyph into the embedded font, with the characters that it stands for. */
function embedGlyph({ face, embedded }: DocumentFont, id: number, characters: string): EmbeddedGlyph {
  const number = embedded.subset.includeGlyph(id);
  const advance = face.getGlyph(id).advanceWidth;
  const reading = readingOf(face, id, characters);
  embedded.widths[number] ??= advance * embedded.scale;
  embedded.unicode[number] ??= codePoints(reading);
  return { code: byteCode(number >> 8) + byteCode(number & 0xff), advance, reading };
}

/** A letter is drawn for its accent as well when no glyph has both, but reads as itself in every other word. */
const readingOf = (face: Face, id: number, characters: string): string => {
  if (characters.length === 1) return characters;
  const own = face.stringsForGlyph(id);
  const composed = characters.normalize();
  return own.find((character) => composed.includes(character)) ?? (characters || own[0] || '');
};

/** Codes whose glyphs read otherwise one by one, with the text that they are read and copied as. */
const readAs = (text: string, codes: string): string => {
  const characters = Buffer.from(`\ufeff${text}`, 'utf16le').swap16().toString('hex');
  return `] TJ /Span <</ActualText <${characters}>>> BDC [${codes}] TJ EMC [`;
};

/** A byte as it stands in a PDF string: half as long as in hexadecimal. */
const byteCode = (byte: number): string => {
  const character = String.fromCharCode(byte);
  if (character === '\r') return String.raw`\r`;
  return /[()\\]/.test(character) ? `\\${character}` : character;
};
