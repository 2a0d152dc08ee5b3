/** What an AI gives back for a cast: read into files, tidied, and joined to the entries that the writer has. */
export { bundleText, isUnfinished, looksLikeBundle, parseBundle, type ReplyFile, sortFiles } from './bundle.ts';
export { joinEntry } from './join.ts';
export { newNotes } from './notes.ts';
export { type TidiedEntry, tidyEntry } from './tidy.ts';
