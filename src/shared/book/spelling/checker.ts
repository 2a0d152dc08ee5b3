import type { IgnoredPlace, SpellingData } from '../types.ts';
import { cleanSpelling } from './choices.ts';
import { isIgnoredPlace } from './places.ts';
import { checkable, everyWord, plainWord, spanOf, type WordSpan } from './words.ts';

/** The least number of letters to insert, delete, replace or swap with a neighbour, whatever their case. */
export function editDistance(a: string, b: string): number {
  const [from, to] = [a.toLowerCase(), b.toLowerCase()];
  // Two rows back, one row back and the current one of the usual table; `row[j]` is the distance to `to.slice(0, j)`.
  let older: number[] = [];
  let old: number[] = [];
  let row = Array.from({ length: to.length + 1 }, (_, j) => j);
  for (let i = 1; i <= from.length; i++) {
    [older, old, row] = [old, row, [i]];
    for (let j = 1; j <= to.length; j++) {
      const replaced = (old[j - 1] ?? 0) + (from[i - 1] === to[j - 1] ? 0 : 1);
      const swapped =
        i > 1 && j > 1 && from[i - 1] === to[j - 2] && from[i - 2] === to[j - 1]
          ? (older[j - 2] ?? 0) + 1
          : Number.POSITIVE_INFINITY;
      row[j] = Math.min(replaced, swapped, (old[j] ?? 0) + 1, (row[j - 1] ?? 0) + 1);
    }
  }
  return row[to.length] ?? 0;
}

/** A dictionary, as a Hunspell-compatible library offers it. */
export interface SpellEngine {
  correct(word: string): boolean;
  /** Replacements, best first. */
  suggest(word: string): string[];
}

export interface SpellChecker {
  correct(word: string): boolean;
  suggest(word: string, max?: number): string[];
  /** The ignored places of one chapter. */
  places(chapterId: string): readonly IgnoredPlace[];
  data: SpellingData;
}

const MAX_EDITS = 2;

/** The checker of one book. It remembers its answers, so a change of the choices takes a new one. */
export function makeChecker(engine: SpellEngine, choices: unknown): SpellChecker {
  const data = cleanSpelling(choices);
  const dictionary = new Set(data.dictionary);
  const own = new Set([...data.dictionary, ...data.ignoredWords]);
  const places = Map.groupBy(data.ignored, ({ chapterId }) => chapterId);
  const answers = new Map<string, boolean>();

  const isCapitalized = (word: string): boolean => word.charAt(0) === word.charAt(0).toUpperCase();
  const known = (word: string): boolean =>
    own.has(word) || (isCapitalized(word) && own.has(word.toLowerCase())) || engine.correct(word);

  function* candidates(word: string): Generator<string> {
    for (let i = 1; i < word.length; i++) {
      const pair = word.charAt(i) + word.charAt(i - 1);
      // A capital stays in front: "Hte" is "The".
      const cased = i === 1 && isCapitalized(word) ? pair.charAt(0).toUpperCase() + pair.slice(1).toLowerCase() : pair;
      const swapped = word.slice(0, i - 1) + cased + word.slice(i + 1);
      if (engine.correct(swapped) || dictionary.has(swapped)) yield swapped;
    }
    for (const entry of data.dictionary) {
      if (Math.abs(entry.length - word.length) <= MAX_EDITS && editDistance(entry, word) <= MAX_EDITS) yield entry;
    }
    yield* engine.suggest(word);
  }

  return {
    data,
    places: (chapterId) => places.get(chapterId) ?? [],
    correct(word) {
      let answer = answers.get(word);
      if (answer === undefined) {
        const plain = plainWord(word);
        answer = known(plain) || (/'s$/i.test(plain) && known(plain.slice(0, -2)));
        answers.set(word, answer);
      }
      return answer;
    },
    suggest(word, max = 7) {
      const plain = plainWord(word);
      const found = new Set<string>();
      for (const candidate of candidates(plain)) {
        if (candidate !== plain) found.add(candidate);
        if (found.size >= max) break;
      }
      return [...found].slice(0, max);
    },
  };
}

/** The misspelled words of a paragraph, in text order. */
export function misspelledIn(checker: SpellChecker, text: string, chapterId: string): WordSpan[] {
  const places = checker.places(chapterId);
  const found: WordSpan[] = [];
  for (const match of everyWord(text)) {
    // Nearly every word is correct, and the checker remembers that: nothing else is asked of those.
    if (checker.correct(match[0]) || !checkable(match[0])) continue;
    const span = spanOf(match);
    if (!isIgnoredPlace(places, text, span.from, span.to)) found.push(span);
  }
  return found;
}
