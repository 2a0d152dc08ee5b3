/** The chapter tree of a book: reading it, labelling it, changing it. */
export { numberToWords, ONES, romanToNumber, TENS, WORD_VALUES, wordsToNumber } from '../numerals.ts';
export * from './edits.ts';
export * from './labels.ts';
export { allChapters, allParts, emptyStructure, findItem } from './tree.ts';
