/** A book's own spelling choices, and the checker that joins them with a dictionary. Positions are UTF-16 units. */
export * from './checker.ts';
export { applySpellingChange, cleanSpelling, mergeSpelling, type SpellingChange, spellingIsEmpty } from './choices.ts';
export { placeOf } from './places.ts';
export * from './variants.ts';
export type { WordSpan } from './words.ts';
