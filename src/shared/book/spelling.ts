import type { IgnoredPlace, SpellingData } from './types.ts';
import { isRecord, setText, textOf } from './values.ts';

/** A book's own spelling choices, and the checker that joins them with a dictionary. Positions are UTF-16 units. */

export type SpellVariant = 'en-US' | 'en-GB' | 'en-AU' | 'en-CA';

/** The dictionaries by variant of English. */
export const SPELL_VARIANTS: Readonly<Record<SpellVariant, string>> = {
  'en-US': 'US English',
  'en-GB': 'British English',
  'en-AU': 'Australian English',
  'en-CA': 'Canadian English',
};

const VARIANT_OF: ReadonlyMap<string, SpellVariant> = new Map([
  ['', 'en-US'],
  ['en-US', 'en-US'],
  ['en-AU', 'en-AU'],
  ['en-CA', 'en-CA'],
  ...['en-GB', 'en-NZ', 'en-IE', 'en-IN', 'en-ZA'].map((language) => [language, 'en-GB'] as const),
]);

/** The dictionary that fits a book's language; null for a book that is not checked. */
export const spellVariant = (language?: string | null): SpellVariant | null => VARIANT_OF.get(language ?? '') ?? null;

/** A word and its place in a text, `to` exclusive. */
export interface WordSpan {
  word: string;
  from: number;
  to: number;
}

const WEB_ADDRESS = /\b(?:https?:\/\/|www\.)\S*/gi;
const MAIL_ADDRESS = /(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g;
const WORD = /[\p{L}\p{M}\p{Nd}]+(?:['’][\p{L}\p{M}\p{Nd}]+)*/gu;

/** Whether a word is checked at all: not single letters, words with digits, or words in capitals. */
export const checkable = (word: string): boolean =>
  word.length > 1 && !/\p{Nd}/u.test(word) && (word !== word.toUpperCase() || word === word.toLowerCase());

/** The words of a text that are to be checked; web and mail addresses hold none. */
export function wordsIn(text: string): WordSpan[] {
  const blank = (address: string): string => ' '.repeat(address.length);
  const prose = text.replace(WEB_ADDRESS, blank).replace(MAIL_ADDRESS, blank);
  return Array.from(prose.matchAll(WORD), ({ 0: word, index }) => ({
    word,
    from: index,
    to: index + word.length,
  })).filter(({ word }) => checkable(word));
}

/** A word with straight apostrophes, the form in which words are stored and compared. */
export const plainWord = (word: string): string => word.replaceAll('’', "'");

/** How much text on each side tells an ignored place from others of the same word. */
export const SPELL_CONTEXT = 24;
const WORD_MAX = 80;

const storedWord = (word: string): string => plainWord(word).slice(0, WORD_MAX);

const collator = new Intl.Collator('en', { sensitivity: 'base' });
const alphabetically = (a: string, b: string): number => collator.compare(a, b) || (a < b ? -1 : 1);

function cleanWords(value: unknown): string[] {
  const words = (Array.isArray(value) ? value : [])
    .filter((word) => typeof word === 'string')
    .map((word) => storedWord(word.trim()))
    .filter((word) => word && !/\s/.test(word));
  return [...new Set(words)].sort(alphabetically);
}

const cleanPlace = ({ chapterId, word, before, after }: Record<string, unknown>): IgnoredPlace => ({
  chapterId: textOf(chapterId),
  word: storedWord(setText(word)),
  before: textOf(before).slice(-SPELL_CONTEXT),
  after: textOf(after).slice(0, SPELL_CONTEXT),
});

const placeKey = ({ chapterId, word, before, after }: IgnoredPlace): string =>
  [chapterId, word, before, after].join('\u0001');

function cleanPlaces(value: unknown): IgnoredPlace[] {
  const places = new Map<string, IgnoredPlace>();
  for (const place of (Array.isArray(value) ? value : []).filter(isRecord).map(cleanPlace)) {
    const key = placeKey(place);
    if (place.word && !places.has(key)) places.set(key, place);
  }
  return [...places.values()];
}

/** Spelling choices in their stored shape, from any value. */
export function cleanSpelling(value: unknown): SpellingData {
  const stored: Record<string, unknown> = isRecord(value) ? value : {};
  return {
    v: 1,
    dictionary: cleanWords(stored.dictionary),
    ignoredWords: cleanWords(stored.ignoredWords),
    ignored: cleanPlaces(stored.ignored),
  };
}

export const spellingIsEmpty = ({ dictionary, ignoredWords, ignored }: SpellingData): boolean =>
  !dictionary.length && !ignoredWords.length && !ignored.length;

/** One change of a book's choices. Several kinds in one change apply in the order in which they stand here. */
export interface SpellingChange {
  /** A word for the book's dictionary. */
  add?: string;
  /** A word to ignore in the whole book. */
  ignoreWord?: string;
  /** One occurrence to ignore. */
  ignore?: IgnoredPlace;
  remove?: { list: 'dictionary' | 'ignoredWords'; word: string };
  /** Ignores no single occurrence any more. */
  clearPlaces?: true;
  unignore?: IgnoredPlace;
}

/** The choices, in stored shape, once a change is made. */
export function applySpellingChange(value: unknown, change: SpellingChange = {}): SpellingData {
  const data = cleanSpelling(value);
  const { add, ignoreWord, ignore, remove, clearPlaces, unignore } = change;
  if (add) data.dictionary = cleanWords([...data.dictionary, add]);
  if (ignoreWord) data.ignoredWords = cleanWords([...data.ignoredWords, ignoreWord]);
  if (ignore) data.ignored = cleanPlaces([...data.ignored, ignore]);
  if (remove?.list === 'dictionary' || remove?.list === 'ignoredWords') {
    const removed = plainWord(textOf(remove.word));
    data[remove.list] = data[remove.list].filter((word) => word !== removed);
  }
  if (clearPlaces) data.ignored = [];
  if (unignore) {
    const [removed] = cleanPlaces([unignore]);
    data.ignored = data.ignored.filter((place) => !removed || placeKey(place) !== placeKey(removed));
  }
  return data;
}

/** Joins lists that two computers changed since `base`: what either added stays, what either removed goes. */
function mergeItems<Item>(base: Item[], local: Item[], remote: Item[], keyOf: (item: Item) => string): Item[] {
  const [inBase, here, there] = [base, local, remote].map((items) => new Set(items.map(keyOf))) as [
    Set<string>,
    Set<string>,
    Set<string>,
  ];
  return [...local, ...remote.filter((item) => !here.has(keyOf(item)))].filter((item) => {
    const key = keyOf(item);
    return !inBase.has(key) || (here.has(key) && there.has(key));
  });
}

/** The choices of two computers joined, in stored shape. A missing base counts as empty. */
export function mergeSpelling(base: unknown, local: unknown, remote: unknown): SpellingData {
  const [was, here, there] = [cleanSpelling(base), cleanSpelling(local), cleanSpelling(remote)];
  const itself = (word: string): string => word;
  return cleanSpelling({
    dictionary: mergeItems(was.dictionary, here.dictionary, there.dictionary, itself),
    ignoredWords: mergeItems(was.ignoredWords, here.ignoredWords, there.ignoredWords, itself),
    ignored: mergeItems(was.ignored, here.ignored, there.ignored, placeKey),
  });
}

/** The occurrence of a word in a paragraph, with the text around it. */
export const placeOf = (chapterId: string, text: string, from: number, to: number): IgnoredPlace => ({
  chapterId,
  word: storedWord(text.slice(from, to)),
  before: text.slice(Math.max(0, from - SPELL_CONTEXT), from),
  after: text.slice(to, to + SPELL_CONTEXT),
});

/** Whether an occurrence is one of a chapter's ignored places: the same word with the same text around it. */
export function isIgnoredPlace(places: readonly IgnoredPlace[], text: string, from: number, to: number): boolean {
  if (!places.length) return false;
  const word = storedWord(text.slice(from, to));
  return places.some(
    (place) => place.word === word && text.endsWith(place.before, from) && text.startsWith(place.after, to),
  );
}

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
      const swapped = word.slice(0, i - 1) + word.charAt(i) + word.charAt(i - 1) + word.slice(i + 1);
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
      const plain = plainWord(word);
      let answer = answers.get(plain);
      if (answer === undefined) {
        answer = known(plain) || (/'s$/i.test(plain) && known(plain.slice(0, -2)));
        answers.set(plain, answer);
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
  return wordsIn(text).filter(
    ({ word, from, to }) => !checker.correct(word) && !isIgnoredPlace(places, text, from, to),
  );
}
