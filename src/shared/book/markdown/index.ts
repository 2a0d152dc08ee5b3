/**
 * Chapter text: CommonMark with strikethrough, plus pictures, page breaks, blank lines, scene breaks, notes for the
 * reader and citations. Read with `mdToBlocks` and `mdToHtml`, written with `chapterToMd`; what is written reads back.
 */
export { mdToBlocks } from './blocks.ts';
export { BLANK_LINE_MD } from './bookBlocks.ts';
export { type ChapterNode, chapterToMd, nodesToMd } from './chapter.ts';
export { countWords } from './countWords.ts';
export { escapeLineStart, escapeMdText } from './escape.ts';
export type { NoteDefinition, NoteTable } from './noteDefinition.ts';
export { mdToHtml } from './parser.ts';
export { countChars, mdToPlainText, mdWordCount, runsText } from './plainText.ts';
export { type ChapterRef, chapterRefs, countRefs, noteCitations, notePlainText, notesToMd } from './readerNotes.ts';
export type { ReadOptions } from './runs.ts';
export { convertSceneBreaks, countSceneBreaks, ESCAPED_SCENE_BREAK, STANDARD_SCENE_BREAK } from './sceneBreaks.ts';
export { normalizeMd } from './stored.ts';
export { describeUnkept, dropsUnkept, type UnkeptFormat, type UnkeptKind, unkeptMarkdown } from './unkept.ts';
export { runsToMd } from './write.ts';
