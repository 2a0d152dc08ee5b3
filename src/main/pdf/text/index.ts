/** The text engine: runs become measured words, and words become lines. It draws nothing. */
export { HYPHEN_MODULE, type Hyphenate, hyphenatorFor, hyphenSplit, SOFT } from './hyphens.ts';
export { type Align, type BreakOptions, breakLines } from './lines.ts';
export { Measurer } from './measurer.ts';
export {
  familyOf,
  inFace,
  NOTE_SIZE,
  noteLabel,
  PT,
  SMALL_CAPS,
  SUB_DROP,
  SUP_RISE,
  SUP_SIZE,
  styleOf,
  type TokenizeOptions,
  tokenize,
} from './words.ts';
