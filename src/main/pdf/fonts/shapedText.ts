/** Glyphs in drawing order, in font units. A novel has 30,000 different words, so those of many share an array. */
export interface Glyphs {
  readonly count: number;
  /** The id and the advance of each, from `start` on. */
  readonly glyphs: Int32Array;
  readonly start: number;
  /** How far off the pen each glyph is drawn, to the right and up; absent where all stand on it. */
  readonly offsets: readonly (readonly [number, number])[] | undefined;
  /** The characters that each glyph stands for; the characters one by one when absent. */
  readonly characters: readonly string[] | undefined;
}

/** A text as a face prints it. */
export interface ShapedText extends Glyphs {
  readonly width: number;
}

export const glyphAt = ({ glyphs, start }: Glyphs, at: number): number => glyphs[start + 2 * at]!;
export const advanceAt = ({ glyphs, start }: Glyphs, at: number): number => glyphs[start + 2 * at + 1]!;

/** The ids of all its glyphs. */
export const glyphsOf = (text: ShapedText): number[] =>
  Array.from({ length: text.count }, (_, at) => glyphAt(text, at));

/** Shaped texts one after another, from left to right. */
export function joinTexts(parts: readonly { readonly text: string; readonly shaped: ShapedText }[]): ShapedText {
  const glyphs = parts.flatMap(({ shaped: { glyphs: all, start, count } }) => [
    ...all.subarray(start, start + 2 * count),
  ]);
  const onThePen = (count: number) => Array.from({ length: count }, () => [0, 0] as const);
  return {
    width: parts.reduce((sum, { shaped }) => sum + shaped.width, 0),
    count: glyphs.length / 2,
    glyphs: Int32Array.from(glyphs),
    start: 0,
    offsets: parts.some(({ shaped }) => shaped.offsets)
      ? parts.flatMap(({ shaped }) => shaped.offsets ?? onThePen(shaped.count))
      : undefined,
    characters: parts.flatMap(({ text, shaped }) => shaped.characters ?? text.split('')),
  };
}

/** The glyphs of a text in groups, each with all the characters that it stands for. */
export function clustersOf(text: string, { glyphs, start, count, offsets, characters = text.split('') }: Glyphs) {
  const starts = characters.flatMap((read, at) => (read || at === 0 ? [at] : []));
  return starts.map((from, at) => {
    const to = starts[at + 1] ?? count;
    const shaped: Glyphs = {
      count: to - from,
      glyphs,
      start: start + 2 * from,
      offsets: offsets?.slice(from, to),
      characters: characters.slice(from, to),
    };
    return { text: characters[from]!, shaped };
  });
}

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
