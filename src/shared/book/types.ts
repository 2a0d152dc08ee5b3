/**
 * The records of a book, as every part of the program passes them around. They are plain data: what reads a file
 * cleans it first (`normalizeManifest`, `cleanSources`, `cleanSpelling` …), so a field that is typed here is there.
 *
 * "None" is `null` where a record always has the field, and an absent field where the type marks it with `?`.
 */
export * from './types/manifest.ts';
export type * from './types/options.ts';
export type * from './types/references.ts';
export type * from './types/sideFiles.ts';
export type * from './types/text.ts';
export type * from './types/tree.ts';
