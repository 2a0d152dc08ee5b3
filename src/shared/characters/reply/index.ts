/** What an AI gives back for a cast: read into files, tidied, and joined to the entries that the writer has. */
export {
  BUNDLE_END,
  BUNDLE_MORE,
  bundleMark,
  bundleText,
  looksLikeBundle,
  type NotesPage,
  parseBundle,
  type ReplyFile,
  sortFiles,
} from './bundle.ts';
export { type JoinOptions, joinEntry } from './join.ts';
export { newNotes } from './notes.ts';
export { type TidiedEntry, type TidyOptions, tidyEntry } from './tidy.ts';
