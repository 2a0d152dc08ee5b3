import { mergeIds } from '../merge/threeWay.ts';
import type { IgnoredPlace, SpellingData } from '../types.ts';
import { listOf, recordOf, textOf } from '../values.ts';
import { cleanPlaces, placeKey } from './places.ts';
import { plainWord, storedWord } from './words.ts';

const collator = new Intl.Collator('en', { sensitivity: 'base' });
const alphabetically = (a: string, b: string): number => collator.compare(a, b) || (a < b ? -1 : 1);

function cleanWords(value: unknown): string[] {
  const words = listOf(value)
    .filter((word) => typeof word === 'string')
    .map((word) => storedWord(word.trim()))
    .filter((word) => word && !/\s/.test(word));
  return [...new Set(words)].sort(alphabetically);
}

/** Spelling choices in their stored shape, from any value. */
export function cleanSpelling(value: unknown): SpellingData {
  const stored = recordOf(value);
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

/** Two computers' choices joined, in stored shape: what either added stays, what either removed goes. */
export function mergeSpelling(base: unknown, local: unknown, remote: unknown): SpellingData {
  const [was, here, there] = [cleanSpelling(base), cleanSpelling(local), cleanSpelling(remote)];
  const places = new Map([...here.ignored, ...there.ignored].map((place) => [placeKey(place), place]));
  const keysOf = ({ ignored }: SpellingData): string[] => ignored.map(placeKey);
  return cleanSpelling({
    dictionary: mergeIds(was.dictionary, here.dictionary, there.dictionary),
    ignoredWords: mergeIds(was.ignoredWords, here.ignoredWords, there.ignoredWords),
    ignored: mergeIds(keysOf(was), keysOf(here), keysOf(there)).map((key) => places.get(key)),
  });
}
