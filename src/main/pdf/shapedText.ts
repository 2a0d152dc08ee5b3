/**
 * A text as a face prints it, in font units. A novel has 30,000 different ones, so the glyphs of many of them share an
 * array.
 */
export interface ShapedText {
  readonly width: number;
  /** The number of its glyphs. */
  readonly count: number;
  /** The id and the advance of each glyph in drawing order, from `start` on. */
  readonly glyphs: Int32Array;
  readonly start: number;
  /** How far off the pen each glyph is drawn, to the right and up; absent where all stand on it. */
  readonly offsets: readonly (readonly [number, number])[] | undefined;
  /** The characters that each glyph stands for; the characters one by one when absent. */
  readonly characters: readonly string[] | undefined;
}

export const glyphAt = ({ glyphs, start }: ShapedText, at: number): number => glyphs[start + 2 * at]!;
export const advanceAt = ({ glyphs, start }: ShapedText, at: number): number => glyphs[start + 2 * at + 1]!;

/** The ids of all its glyphs. */
export const glyphsOf = (text: ShapedText): number[] =>
  Array.from({ length: text.count }, (_, at) => glyphAt(text, at));

/** Shaped words as another thread is given them. */
export interface ShapedWords {
  /** A word on each line. */
  readonly words: string;
  /** For each word the number of its glyphs and its width, and then its glyphs. */
  readonly glyphs: Int32Array<ArrayBuffer>;
}

/** Texts that are more than a glyph for each character are left out: they are few. */
export function packWords(shaped: ReadonlyMap<string, ShapedText>): ShapedWords {
  const plain = [...shaped].filter(([, { offsets, characters }]) => !offsets && !characters);
  const glyphs = new Int32Array(plain.reduce((size, [, { count }]) => size + 2 + 2 * count, 0));
  let next = 0;
  for (const [, text] of plain) {
    glyphs[next++] = text.count;
    glyphs[next++] = text.width;
    glyphs.set(text.glyphs.subarray(text.start, text.start + 2 * text.count), next);
    next += 2 * text.count;
  }
  return { words: plain.map(([word]) => word).join('\n'), glyphs };
}

export function unpackWords({ words, glyphs }: ShapedWords, take: (word: string, text: ShapedText) => void): void {
  let next = 0;
  for (const word of words ? words.split('\n') : []) {
    const count = glyphs[next]!;
    const start = next + 2;
    take(word, { width: glyphs[next + 1]!, count, glyphs, start, offsets: undefined, characters: undefined });
    next = start + 2 * count;
  }
}
