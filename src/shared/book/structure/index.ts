/** The chapter tree of a book: reading it, labelling it, changing it. */
export * from './edits.ts';
export * from './labels.ts';
export { allChapters, allParts, findItem } from './tree.ts';
