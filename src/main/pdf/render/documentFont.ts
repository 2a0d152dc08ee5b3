import { isRightToLeft } from '../direction.ts';
import { codePoints, type Face, SPACED } from '../fonts/faces.ts';
import { advanceAt, clustersOf, type Glyphs, glyphAt } from '../fonts/shapedText.ts';

/** What the PDF writer keeps of a font that a document embeds. */
export interface EmbeddedFont {
  readonly id: string;
  /** Thousandths of an em in a font unit. */
  readonly scale: number;
  readonly subset: { readonly mapping: Record<number, number>; includeGlyph(glyph: number): number };
  readonly widths: number[];
  readonly unicode: number[][];
  ref(): unknown;
}

interface EmbeddedGlyph {
  /** Its number in the embedded font, as two bytes of a PDF string. */
  readonly code: string;
  /** Its own advance, in font units. */
  readonly advance: number;
  /** The characters that are copied and read aloud for it, wherever it stands. */
  readonly reading: string;
}

export interface ShownText {
  /** Glyph codes and kerning, for the operator that shows text. */
  readonly codes: string;
  /** In ems. */
  readonly width: number;
  readonly glyphs: number;
  /** Good for one type size only, since some glyphs stand above or below the line. */
  readonly isSized: boolean;
}

/** The glyph that a font shows for a character it lacks. */
export const MISSING = 0;

const REPLACEMENT_CHARACTER = 0xfffd;

const ON_THE_PEN = [0, 0] as const;

export const round = (value: number): number => Math.round(value * 1e4) / 1e4;

/** A font that a document embeds, and the texts shown in it: each distinct one is turned into glyph codes once. */
export class DocumentFont {
  readonly embedded: EmbeddedFont;
  readonly space: ShownText | null;
  readonly #face: Face;
  /** By glyph id. */
  readonly #glyphs: EmbeddedGlyph[] = [];
  readonly #plain = new Map<string, ShownText | null>();
  readonly #spaced = new Map<string, ShownText | null>();

  constructor(face: Face, embedded: EmbeddedFont) {
    this.#face = face;
    this.embedded = embedded;
    // The writer takes this one width in font units, by which the boxes would run into the next words.
    embedded.widths[MISSING] = face.getGlyph(MISSING).advanceWidth * embedded.scale;
    copyMissingGlyph(embedded);
    this.space = face.hasGlyphForCodePoint(0x20) ? this.show(' ', 1) : null;
  }

  /** A text at a size, with its letters apart or not; null when it has characters that the font lacks. */
  show(text: string, size: number, isSpaced = false): ShownText | null {
    const known = isSpaced ? this.#spaced : this.#plain;
    let shown = known.get(text);
    if (shown === undefined) {
      shown = this.#encode(text, size, isSpaced);
      if (!shown?.isSized) known.set(text, shown);
    }
    return shown;
  }

  #encode(text: string, size: number, isSpaced: boolean): ShownText | null {
    const shaped = this.#face.shape(text, isSpaced ? SPACED : undefined);
    if (!isRightToLeft(text)) return this.#write(text, shaped, size);
    // Whoever reads Hebrew in a PDF turns around what its glyphs say one by one.
    const parts = clustersOf(text, shaped).map((part) => this.#write(part.text, part.shaped, size));
    if (!parts.every((part) => part !== null)) return null;
    return {
      codes: parts.map(({ codes }) => codes).join(''),
      width: shaped.width / this.#face.em,
      glyphs: shaped.count,
      isSized: parts.some(({ isSized }) => isSized),
    };
  }

  /** Glyphs that are read together; null when one is missing. */
  #write(text: string, shaped: Glyphs, size: number): ShownText | null {
    const { em } = this.#face;
    const { scale } = this.embedded;
    const { count, offsets, characters = text } = shaped;
    const parts = ['('];
    let width = 0;
    let isRead = true;
    let raised = 0;
    for (let at = 0; at < count; at++) {
      const id = glyphAt(shaped, at);
      if (id === MISSING) return null;
      this.#glyphs[id] ??= this.#embed(id, characters[at]!);
      const { code, advance, reading } = this.#glyphs[id];
      if (reading !== characters[at]) isRead = false;
      const [right, up] = offsets?.[at] ?? ON_THE_PEN;
      if (up !== raised) parts.push(`)] TJ ${round((up / em) * size)} Ts [(`);
      raised = up;
      if (right !== 0) parts.push(`)${round(-right * scale)}(`);
      parts.push(code);
      const advanced = advanceAt(shaped, at);
      width += advanced;
      const kerning = advance + right - advanced;
      if (kerning !== 0) parts.push(`)${round(kerning * scale)}(`);
    }
    parts.push(raised === 0 ? ')' : ')] TJ 0 Ts [');
    const codes = parts.join('');
    const isSized = offsets?.some(([, up]) => up !== 0) ?? false;
    return { codes: isRead && !isSized ? codes : readAs(text, codes), width: width / em, glyphs: count, isSized };
  }

  /** Takes a glyph into the embedded font, with the characters that it stands for. */
  #embed(id: number, characters: string): EmbeddedGlyph {
    const { subset, widths, unicode, scale } = this.embedded;
    const number = subset.includeGlyph(id);
    const advance = this.#face.getGlyph(id).advanceWidth;
    widths[number] ??= advance * scale;
    // A heading in the same font may have given it what it reads as already.
    unicode[number] ??= codePoints(readingOf(this.#face, id, characters));
    const reading = String.fromCodePoint(...unicode[number]);
    return { code: byteCode(number >> 8) + byteCode(number & 0xff), advance, reading };
  }
}

/** An archive forbids text in the glyph that stands for missing characters, but not in one that looks the same. */
const copyMissingGlyph = ({ subset, widths, unicode }: EmbeddedFont): void => {
  // Several font keys can share an embedded font.
  if (subset.mapping[MISSING] !== MISSING) return;
  delete subset.mapping[MISSING];
  const copy = subset.includeGlyph(MISSING);
  widths[copy] = widths[MISSING]!;
  unicode[copy] = [REPLACEMENT_CHARACTER];
};

/**
 * A letter is drawn for its accent as well when no glyph has both, but reads as itself in every other word; so does a
 * bracket that is drawn for its other half among words that are read from right to left.
 */
const readingOf = (face: Face, id: number, characters: string): string => {
  const isMirrored = /^\p{Bidi_Mirrored}$/u.test(characters);
  if (characters.length === 1 && !isMirrored) return characters;
  const own = face.stringsForGlyph(id);
  if (isMirrored) return own.includes(characters) ? characters : (own[0] ?? characters);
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
