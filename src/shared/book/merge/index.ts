/**
 * Three-way merges of book data that changed in two places since both last agreed. They clean nothing, change none of
 * their arguments, and know no file.
 */
export { same } from '../json.ts';
export { type FilePlan, planFiles } from './files.ts';
export { mergeManifest } from './manifest.ts';
export { mergeSeries } from './series.ts';
export { mergeNotes, mergeSources } from './sideFiles.ts';
export { mergeIds as mergeFontIds } from './threeWay.ts';
export { withChapterOf } from './tree.ts';
