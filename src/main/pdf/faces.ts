import { readFileSync } from 'node:fs';
import { create, type Font, type GlyphRun } from 'fontkit';
import * as harfbuzz from 'harfbuzzjs';

/** A font as the PDF writer takes it, whose text HarfBuzz shapes: each distinct text once, for all who measure or draw it. */
export type Face = Font;

/** OpenType features: those to turn on, or each with its value. */
type Features = string[] | Record<string, boolean | number>;

/** Letters that stand apart are no ligatures; letter-spaced text is measured and drawn with these. */
export const LETTER_SPACED = { liga: false, clig: false } as const;

const opened = new Map<string, WeakRef<Face>>();

/**
 * The face of a font file; inside a collection, the one with that PostScript name. A face still in use is handed out
 * again, so that the printed document draws the very glyph runs that the layout measured.
 */
export const openFace = (file: string, postscript?: string): Face => {
  const key = `${postscript ?? ''}\n${file}`;
  const known = opened.get(key)?.deref();
  if (known) return known;
  const face = faceOf(readFileSync(file), postscript);
  opened.set(key, new WeakRef(face));
  return face;
};

/** The face in a font file's bytes. */
export const faceOf = (bytes: Uint8Array, postscript?: string): Face => {
  const found = create(bytes as Buffer, postscript) as Font | FontCollection | null;
  if (!found) throw new Error('The font file has no such face.');
  const face = 'fonts' in found ? found.fonts[0]! : found;
  const shape = shaperOf(bytes, collectionIndex(bytes, face.postscriptName ?? ''), face);
  const runs = new Map<string, GlyphRun>();
  face.layout = ((text: string, features?: Features) => {
    const key = features ? `${JSON.stringify(features)}${text}` : text;
    let run = runs.get(key);
    if (!run) {
      run = shape(text, features);
      runs.set(key, run);
    }
    // The PDF writer scales the positions in place.
    return { ...run, positions: run.positions.map((position) => ({ ...position })) };
  }) as Face['layout'];
  return face;
};

interface FontCollection {
  readonly fonts: readonly Font[];
}

const collectionIndex = (bytes: Uint8Array, postscript: string): number => {
  const file = create(bytes as Buffer) as Font | FontCollection;
  return 'fonts' in file ? file.fonts.findIndex((font) => font.postscriptName === postscript) : 0;
};

const shaperOf = (bytes: Uint8Array, index: number, face: Font) => {
  const font = new harfbuzz.Font(new harfbuzz.Face(new harfbuzz.Blob(bytes), index));
  const buffer = new harfbuzz.Buffer();
  return (text: string, features?: Features): GlyphRun => {
    buffer.reset();
    buffer.addText(text);
    buffer.guessSegmentProperties();
    harfbuzz.shape(font, buffer, features && featureList(features));
    const shaped = buffer.getGlyphInfosAndPositions();
    const characters = charactersOf(
      text,
      shaped.map((glyph) => glyph.cluster),
    );
    const positions = shaped.map(({ xAdvance = 0, yAdvance = 0, xOffset = 0, yOffset = 0 }) => ({
      xAdvance,
      yAdvance,
      xOffset,
      yOffset,
    }));
    return {
      glyphs: shaped.map((glyph, at) => face.getGlyph(glyph.codepoint, characters[at])),
      positions,
      advanceWidth: positions.reduce((sum, position) => sum + position.xAdvance, 0),
    } as GlyphRun;
  };
};

const featureList = (features: Features): harfbuzz.Feature[] =>
  Array.isArray(features)
    ? features.map((tag) => new harfbuzz.Feature(tag))
    : Object.entries(features).map(([tag, on]) => new harfbuzz.Feature(tag, Number(on)));

/** The code points that each glyph stands for: those of its cluster, for the cluster's first glyph. */
const charactersOf = (text: string, clusters: readonly number[]): number[][] => {
  const starts = [...new Set(clusters)].sort((a, b) => a - b);
  return clusters.map((start, at) =>
    clusters.indexOf(start) < at
      ? []
      : Array.from(text.slice(start, starts[starts.indexOf(start) + 1]), (character) => character.codePointAt(0)!),
  );
};
