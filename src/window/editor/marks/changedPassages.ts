import type { Node as PmNode } from '@tiptap/pm/model';
import { withPlainQuotes } from '../../../shared/book/values.ts';
import { docTextMap } from '../text/textMap.ts';
import { findAnchors, type Range, type SoughtPassage } from './anchors.ts';

/** Of a passage with the words around it, so much may have changed. */
const MOST_CHANGED = 1 / 3;
/** In words and signs. To compare longer ones would hold the page up. */
const LONGEST = 1000;

/**
 * Where passages stand, also those that another program has changed, or did not quote to the letter: a name is corrected
 * in the whole book, a sentence is put better, a quote has straight quotation marks. Null for what is gone.
 */
export function findPassages(doc: PmNode, anchors: readonly SoughtPassage[]): (Range | null)[] {
  const found = findAnchors(doc, anchors);
  if (!found.includes(null)) return found;
  const { text, toPos } = docTextMap(doc);
  const places = [...withPlainQuotes(text).matchAll(WORDS)];
  const numberOf = numbering();
  const words = places.map(([word]) => numberOf(word));
  const pairs = Map.groupBy(words.keys(), (at) => pairAt(words, at));
  return found.map((range, index) => {
    if (range) return range;
    const { quote = '', prefix = '', suffix = '', isTakenOut } = anchors[index]!;
    if (isTakenOut) return null;
    const [before, passage, after] = [prefix, quote, suffix].map((part) =>
      Array.from(withPlainQuotes(part).matchAll(WORDS), ([word]) => numberOf(word)),
    ) as [number[], number[], number[]];
    const sought = [...before, ...passage, ...after];
    if (!passage.length || sought.length > LONGEST) return null;
    const near = likeliestPlace(pairs, sought);
    const stretch = near !== undefined && standsFor(words.slice(near, near + 3 * sought.length), sought);
    if (!stretch) return null;
    const [start, end] = [stretch(before.length).first, stretch(before.length + passage.length).last];
    if (end <= start) return null;
    const last = places[near + end - 1]!;
    return { from: toPos(places[near + start]!.index), to: toPos(last.index + last[0].length, -1) };
  });
}

/** Words, and signs by themselves: a full stop after a name is none of its letters. Those of Markdown do not count. */
const WORDS = /[\p{L}\p{N}\p{M}]+|[^\s\p{L}\p{N}\p{M}\uFFFC*_~\\]/gu;

/** Gives each word a number: many of them are compared with each other. */
function numbering(): (word: string) => number {
  const numbers = new Map<string, number>();
  return (word) => {
    const number = numbers.get(word) ?? numbers.size;
    numbers.set(word, number);
    return number;
  };
}

const pairAt = (words: readonly number[], at: number): string => `${words[at]} ${words[at + 1]}`;

/** Where a text three times as long as the words begins that has most pairs of them in their places. */
function likeliestPlace(pairs: ReadonlyMap<string, number[]>, words: readonly number[]): number | undefined {
  const { length } = words;
  const votes = new Map<number, number>();
  let [best, most] = [0, 0];
  for (const at of words.keys())
    for (const place of pairs.get(pairAt(words, at)) ?? []) {
      const part = Math.floor((place - at) / length);
      for (const start of [part - 1, part]) {
        const count = (votes.get(start) ?? 0) + 1;
        votes.set(start, count);
        if (count > most) [best, most] = [start, count];
      }
    }
  return most ? Math.max(0, best * length) : undefined;
}

/**
 * Lays words over a text with the fewest changes. Answers where in the text a place between two of them is: at one place,
 * or before and behind what was added there. Undefined when too much has changed.
 */
function standsFor(
  text: readonly number[],
  words: readonly number[],
): ((place: number) => { first: number; last: number }) | undefined {
  // A row for each word: the fewest changes that bring all up to it to an end at each place of the text.
  const width = text.length + 1;
  const changes = new Uint16Array((words.length + 1) * width);
  const exchanged = (row: number, at: number) =>
    changes[(row - 1) * width + at - 1]! + (text[at - 1] === words[row - 1] ? 0 : 1);
  for (let row = 1; row <= words.length; row++) {
    changes[row * width] = row;
    for (let at = 1; at < width; at++) {
      const here = row * width + at;
      changes[here] = Math.min(exchanged(row, at), changes[here - width]! + 1, changes[here - 1]! + 1);
    }
  }
  const ends = changes.subarray(words.length * width);
  const fewest = Math.min(...ends);
  if (fewest > words.length * MOST_CHANGED) return undefined;

  const places: { first: number; last: number }[] = [];
  for (let [row, at] = [words.length, ends.indexOf(fewest)]; row >= 0; ) {
    places[row] = { first: at, last: places[row]?.last ?? at };
    const count = changes[row * width + at]!;
    if (row && at && count === exchanged(row, at)) [row, at] = [row - 1, at - 1];
    else if (!row || count === changes[(row - 1) * width + at]! + 1) row--;
    else at--;
  }
  return (place) => places[place]!;
}
