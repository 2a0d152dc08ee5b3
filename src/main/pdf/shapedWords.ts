import type { ShapedText } from './shaper.ts';

/** Shaped words as another thread is given them: of thousands of arrays, each would cost more than its word. */
export interface ShapedWords {
  /** A word on each line. */
  readonly words: string;
  /** For each word its number of glyphs, and then the id and the advance of each. */
  readonly glyphs: Int32Array<ArrayBuffer>;
}

/** Whether a text is a plain row of glyphs, one for each character. Others are not worth handing over. */
const isPlain = ({ offsets, characters }: ShapedText): boolean => !offsets && !characters;

export function packWords(shaped: ReadonlyMap<string, ShapedText>): ShapedWords {
  const packed: number[] = [];
  const words: string[] = [];
  for (const [word, text] of shaped) {
    if (!isPlain(text)) continue;
    words.push(word);
    packed.push(text.glyphs.length);
    for (const [at, glyph] of text.glyphs.entries()) packed.push(glyph, text.advances[at]!);
  }
  return { words: words.join('\n'), glyphs: Int32Array.from(packed) };
}

export function unpackWords({ words, glyphs: packed }: ShapedWords, take: (word: string, text: ShapedText) => void) {
  let next = 0;
  for (const word of words ? words.split('\n') : []) {
    const count = packed[next++]!;
    const glyphs = new Array<number>(count);
    const advances = new Array<number>(count);
    let width = 0;
    for (let at = 0; at < count; at++) {
      glyphs[at] = packed[next++]!;
      const advance = packed[next++]!;
      advances[at] = advance;
      width += advance;
    }
    take(word, { glyphs, advances, offsets: undefined, characters: undefined, width });
  }
}
