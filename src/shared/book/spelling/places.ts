import type { IgnoredPlace } from '../types.ts';
import { isRecord, listOf, setText, textOf } from '../values.ts';
import { storedWord } from './words.ts';

/** How much text on each side tells an ignored place from others of the same word. */
const SPELL_CONTEXT = 24;

const cleanPlace = ({ chapterId, word, before, after }: Record<string, unknown>): IgnoredPlace => ({
  chapterId: textOf(chapterId),
  word: storedWord(setText(word)),
  before: textOf(before).slice(-SPELL_CONTEXT),
  after: textOf(after).slice(0, SPELL_CONTEXT),
});

/** Tells ignored places apart. */
export const placeKey = ({ chapterId, word, before, after }: IgnoredPlace): string =>
  [chapterId, word, before, after].join('\u0001');

/** Ignored places in their stored shape, each once. */
export function cleanPlaces(value: unknown): IgnoredPlace[] {
  const places = new Map<string, IgnoredPlace>();
  for (const place of listOf(value).filter(isRecord).map(cleanPlace)) {
    const key = placeKey(place);
    if (place.word && !places.has(key)) places.set(key, place);
  }
  return [...places.values()];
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
