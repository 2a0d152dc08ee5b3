import { readFileSync } from 'node:fs';
import { create, type Font, type GlyphRun } from 'fontkit';
import PDFDocument from 'pdfkit';
import { internals } from '../conformance.ts';
import { wordsAcross } from '../direction.ts';
import type { FontKey } from '../pages.ts';
import { assistant } from '../threads/assistant.ts';
import { CUSTOM_FONT_ID, completeFamily, type FontFace, type FontFamily, resolveFontFamily } from './fonts.ts';
import { advanceAt, glyphsOf, joinTexts, type ShapedText, unpackWords } from './shapedText.ts';
import { type Features, shaperOf } from './shaper.ts';

/**
 * A font as the PDF writer takes it, whose text HarfBuzz shapes. Each distinct text is shaped once, for all who measure
 * or draw it.
 */
export interface Face extends Font {
  /** The font units in an em: the font's own `unitsPerEm` looks them up each time. */
  em: number;
  shape(text: string, features?: Features): ShapedText;
  /** Takes a text as it was shaped elsewhere. */
  learn(text: string, shaped: ShapedText): void;
}

const opened = new Map<string, WeakRef<Face>>();

/** The languages with letters of their own shape: in Turkish, an i after an f must keep its dot. */
const WITH_OWN_LETTERS = new Set(['ca', 'nl', 'ro', 'tr']);

/**
 * The face of a font file for texts in a language; inside a collection, the one with that PostScript name. A face still
 * in use is handed out again, so that the printed document draws the very glyphs that the layout measured.
 */
export const openFace = (file: string, language = '', postscript?: string): Face => {
  const letters = WITH_OWN_LETTERS.has(language) ? language : '';
  const key = [letters, postscript, file].join('\n');
  const known = opened.get(key)?.deref();
  if (known) return known;
  const face = faceOf(readFileSync(file), letters, postscript);
  opened.set(key, new WeakRef(face));
  return face;
};

/** A text shorter than this is laid out before a thread has shaped its first words. */
const WORTH_HELP = 100_000;
const helped = new WeakSet<Face>();

/**
 * Has the words of a book shaped in another thread, while its chapters are read. A face needs it once: it remembers the
 * words, and books have most of them in common.
 */
export function shapeAhead({ src, family: postscript }: FontFace, language: string, texts: readonly string[]): void {
  const face = openFace(src, language, postscript);
  const length = texts.reduce((sum, text) => sum + text.length, 0);
  // The thread reads files with a single font, and knows no language.
  if (postscript || WITH_OWN_LETTERS.has(language) || length < WORTH_HELP || helped.has(face)) return;
  helped.add(face);
  assistant().shape(src, texts, (words) => unpackWords(words, face.learn));
}

/** Makes a face known to a document under a font key. */
export const registerFace = (doc: PDFKit.PDFDocument, key: FontKey, face: Face): void => {
  doc.registerFont(key, face as never);
};

/** Makes the four faces of a family known to a document, under a prefix and the key of each face. */
export const registerFamily = (doc: PDFKit.PDFDocument, family: FontFamily, prefix = '', language = ''): void => {
  for (const [key, { src, family: postscript }] of Object.entries(family)) {
    registerFace(doc, prefix + key, openFace(src, language, postscript));
  }
};

const SAMPLE = 'AaBb fi fl “Quote” — 123';

/** Whether the PDF writer can embed a face: some files open as fonts, and fail once their letters are needed. */
export function canEmbed(file: string, postscript?: string): boolean {
  try {
    const doc = new PDFDocument({ font: '' });
    const face = openFace(file, '', postscript);
    registerFace(doc, 'R', face);
    doc.font('R').text(SAMPLE, 10, 10).end();
    return codePoints(SAMPLE).some((character) => face.hasGlyphForCodePoint(character));
  } catch {
    return false;
  }
}

/** The files of a font that the PDF writer can embed; none when it cannot be used here. */
export function embeddableFamily(id: string): FontFamily | undefined {
  const family = resolveFontFamily(id);
  // Only fonts that were added to the bookshelf can be anything.
  if (!family || !CUSTOM_FONT_ID.test(id)) return family;
  const faces = Object.entries(family).filter(([, { src, family: postscript }]) => canEmbed(src, postscript));
  return completeFamily(Object.fromEntries(faces));
}

/** Hebrew, Arabic, Hindi, Thai and others, whose letters take the order and the forms of their script. */
const HAS_SHAPED_SCRIPT =
  /[\u0590-\u109f\u1780-\u18af\u200f\ua840-\uabff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{11fff}\u{1e800}-\u{1efff}]/u;

/** How the PDF writer measures and draws text with letter spacing `cs`: letters that stand apart join in no ligature. */
export const letterSpacing = (cs = 0): PDFKit.Mixins.TextOptions =>
  cs ? { characterSpacing: cs, features: SPACED as never } : {};

/** The features of letter-spaced text. */
export const SPACED: Features = { liga: false, clig: false };

/** The font object and the size that a document would set text in now; a standard font without a file has none. */
export const currentFont = (doc: PDFKit.PDFDocument): { font: Font | undefined; size: number } => {
  const { _font, _fontSize } = internals(doc);
  const font = (_font as { font?: Font } | null)?.font;
  return { font: typeof font?.layout === 'function' ? font : undefined, size: _fontSize };
};

/** The letter spacing `cs` where a text can have one: not where letters join or carry points. */
export const spacingOf = (text: string, cs = 0): number => (cs !== 0 && HAS_SHAPED_SCRIPT.test(text) ? 0 : cs);

/** The width of a text at a document's font and size as `GlyphWriter` prints it, with letter spacing. */
export const textWidth = (doc: PDFKit.PDFDocument, text: string, letterSpace = 0): number => {
  const { font, size } = currentFont(doc);
  const cs = spacingOf(text, letterSpace);
  if (!font || !isFace(font)) return doc.widthOfString(text, letterSpacing(cs));
  const { width, count } = font.shape(text, cs ? SPACED : undefined);
  return (width / font.em) * size + cs * (count - 1);
};

export const isFace = (font: Font): font is Face => 'shape' in font;

/** The face in a font file's bytes. */
const faceOf = (bytes: Uint8Array, language: string, postscript?: string): Face => {
  const found = create(bytes as Buffer, postscript) as Font | FontCollection | null;
  if (!found) throw new Error('The font file has no such face.');
  const face = ('fonts' in found ? found.fonts[0]! : found) as Face;
  face.em = face.unitsPerEm;
  Object.defineProperty(face, 'postscriptName', { value: nameInPdf(face.postscriptName) });
  // Made with the first text: most books have no bold italics.
  let shape: ReturnType<typeof shaperOf> | undefined;
  const known = new Map<string, ShapedText>();
  face.shape = (text, features) => {
    const key = features ? `${JSON.stringify(features)}${text}` : text;
    let shaped = known.get(key);
    if (!shaped) {
      shape ??= shaperOf(bytes, postscript ? collectionIndex(bytes, postscript) : 0, language);
      shaped = HAS_SHAPED_SCRIPT.test(text) ? shapedWords(text, features, shape) : shape(text, features);
      known.set(key, shaped);
    }
    return shaped;
  };
  face.learn = (text, shaped) => known.set(text, shaped);
  face.layout = ((text: string, features?: Features) => glyphRun(face, text, face.shape(text, features))) as never;
  return face;
};

/** A font's name without what ends a name in a PDF: the writer puts it there as it is. */
const nameInPdf = (name: string | null): string => (name || 'Unnamed').replaceAll(/[^!-~]|[()<>[\]{}/%#]/g, '_');

/** A text with such words, each shaped on its own: HarfBuzz takes a text for one script in one direction. */
const shapedWords = (text: string, features: Features | undefined, shape: ReturnType<typeof shaperOf>): ShapedText =>
  joinTexts(
    wordsAcross(text).map(({ text: word, level }) => ({ text: word, shaped: shape(word, features, level % 2 === 1) })),
  );

interface FontCollection {
  readonly fonts: readonly Font[];
}

const collectionIndex = (bytes: Uint8Array, postscript: string): number => {
  const file = create(bytes as Buffer) as Font | FontCollection;
  return 'fonts' in file ? file.fonts.findIndex((font) => font.postscriptName === postscript) : 0;
};

/** A shaped text in the form in which the PDF writer takes it; the writer scales the positions in place. */
const glyphRun = (face: Face, text: string, shaped: ShapedText): GlyphRun => {
  const { offsets, characters = text, width } = shaped;
  return {
    glyphs: glyphsOf(shaped).map((id, at) => face.getGlyph(id, codePoints(characters[at]!))),
    positions: Array.from({ length: shaped.count }, (_, at) => {
      const [xOffset, yOffset] = offsets?.[at] ?? [0, 0];
      return { xAdvance: advanceAt(shaped, at), yAdvance: 0, xOffset, yOffset };
    }),
    advanceWidth: width,
  } as GlyphRun;
};

/** The code points of a text. */
export const codePoints = (text: string): number[] => Array.from(text, (character) => character.codePointAt(0)!);
