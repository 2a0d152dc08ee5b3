/** The options of a book's print PDF, the tables they draw on, and the rules that settings and typesetter share. */
export { toRoman } from '../numerals.ts';
export * from './choices.ts';
export * from './defaults.ts';
export * from './indexCategories.ts';
export * from './page.ts';
export * from './print.ts';
export * from './texts.ts';
