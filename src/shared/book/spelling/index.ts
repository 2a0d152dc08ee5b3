/** A book's own spelling choices, and the checker that joins them with a dictionary. Positions are UTF-16 units. */
export * from './checker.ts';
export {
  applySpellingChange,
  cleanSpelling,
  mergeSpelling,
  type SpellingChange,
  spellingIsEmpty,
} from './choices.ts';
export { isIgnoredPlace, placeOf, SPELL_CONTEXT } from './places.ts';
export * from './variants.ts';
export { checkable, plainWord, type WordSpan, wordsIn } from './words.ts';
