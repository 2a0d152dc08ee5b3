/** The text engine: runs become measured words, and words become lines. It draws nothing. */
export { type Hyphenate, hyphenatorFor } from './hyphens.ts';
export { type Align, type BreakOptions, breakLines } from './lines.ts';
export { Measurer } from './measurer.ts';
export { familyOf, inFace, NOTE_SIZE, noteLabel, PT, SMALL_CAPS, tokenize } from './words.ts';
