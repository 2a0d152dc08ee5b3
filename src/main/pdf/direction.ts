import { createRequire } from 'node:module';
import type createBidi from 'bidi-js';

/**
 * The order in which words of Hebrew, Arabic and their like are read, by the Unicode bidirectional algorithm (UAX #9).
 * Each character of a text has a level: odd where it is read from right to left.
 */

/** The scripts that are read from right to left, and the mark that makes the punctuation beside it one of them. */
const RIGHT_TO_LEFT = '\\u0590-\\u08ff\\u200f\\ufb1d-\\ufdff\\ufe70-\\ufefc\\u{10800}-\\u{10fff}\\u{1e800}-\\u{1efff}';
const ANY_RIGHT_TO_LEFT = new RegExp(`[${RIGHT_TO_LEFT}]`, 'u');
/** The mark of a list or the number of a note, for which `directedRuns` has stand-ins. It stays on the left. */
const LABEL = /^(?:\ufffc+ |(?:•|\d+\.)\u00a0)/;
/** What ends a paragraph for the algorithm, but not in a book. */
const LINE_ENDS = /[\n\r\u2028\u2029]/g;
/** The algorithm is given others of their kind for these, since the package takes each half of them for a letter. */
const PAIRS = /[\u{10000}-\u{10ffff}]/gu;
const standIn = (character: string): string =>
  isRightToLeft(character) ? '\u05d0\u05d0' : /\p{L}/u.test(character) ? 'aa' : '\ufffc\ufffc';

/** Prints nothing; what follows is read from left to right. */
export const LEFT_TO_RIGHT_MARK = '\u200e';
const RIGHT_TO_LEFT_MARK = '\u200f';
/** Characters that only say how others are ordered. */
const MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

type Bidi = ReturnType<typeof createBidi.default>;
let bidi: Bidi | undefined;
/** Loaded when a text needs it: few books do, and it takes as long as several pages. */
const loadBidi = (): Bidi => createRequire(import.meta.url)('bidi-js')();

/** Whether a text holds anything that is read from right to left: a quick test, which most texts fail. */
export const isRightToLeft = (text: string): boolean => ANY_RIGHT_TO_LEFT.test(text);

const LETTER = /\p{L}/gu;
const LETTER_FROM_RIGHT = new RegExp(`(?=\\p{L})[${RIGHT_TO_LEFT}]`, 'gu');

/** Whether a paragraph is read from right to left as a whole, as most of its letters are. */
export function isReadFromRight(paragraph: string): boolean {
  if (!isRightToLeft(paragraph)) return false;
  const [all = [], fromRight = []] = [LETTER, LETTER_FROM_RIGHT].map((letter) => paragraph.match(letter) ?? []);
  return fromRight.length * 2 > all.length || all.length === 0;
}

/** The level of each character (UTF-16 unit) of a paragraph in a book that is read from left to right. */
export function levelsOf(paragraph: string): Uint8Array {
  bidi ??= loadBidi();
  const text = paragraph.replace(LINE_ENDS, ' ').replace(PAIRS, standIn);
  if (paragraph.includes(LEFT_TO_RIGHT_MARK) || !isReadFromRight(paragraph))
    return bidi.getEmbeddingLevels(text, 'ltr').levels;
  const start = LABEL.exec(text)?.[0].length ?? 0;
  const levels = new Uint8Array(text.length);
  levels.set(bidi.getEmbeddingLevels(text.slice(start), 'rtl').levels, start);
  return levels;
}

/** A stretch of text of one level. */
export interface Stretch {
  readonly text: string;
  readonly level: number;
}

/** A text cut where the level changes. */
export function cutByLevel(text: string, levels: Uint8Array): Stretch[] {
  const stretches: Stretch[] = [];
  let start = 0;
  for (let at = 1; at <= text.length; at++) {
    if (at < text.length && levels[at] === levels[start]) continue;
    stretches.push({ text: text.slice(start, at), level: levels[start]! });
    start = at;
  }
  return stretches;
}

/** A text of one level, with what it needs to be read the same way when it stands alone. */
export const standingAlone = (text: string, level: number): string =>
  level % 2 === 1 && !isRightToLeft(text) ? RIGHT_TO_LEFT_MARK + text : text;

/** The words and the spaces of a text, from left to right. */
export const wordsAcross = (text: string): Stretch[] => {
  const levels = isRightToLeft(text) ? levelsOf(text) : new Uint8Array(text.length);
  const words = cutByLevel(text, levels).flatMap(({ text: stretch, level }) =>
    (stretch.match(/ +|[^ ]+/g) ?? []).map((word) => ({ text: withoutMarks(word), level })),
  );
  return fromLeftToRight(words);
};

export const withoutMarks = (text: string): string => text.replace(MARKS, '');

/** Things in their reading order, put in the order in which they stand from left to right. */
export function fromLeftToRight<T extends { readonly level: number }>(things: readonly T[]): T[] {
  const order = [...things];
  for (let level = Math.max(0, ...things.map((thing) => thing.level)); level > 0; level--) {
    for (let from = 0; from < order.length; from++) {
      let to = from;
      while (to < order.length && order[to]!.level >= level) to++;
      order.splice(from, to - from, ...order.slice(from, to).reverse());
      from = to;
    }
  }
  return order;
}
