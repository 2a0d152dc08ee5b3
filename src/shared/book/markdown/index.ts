/**
 * Chapter text: CommonMark with strikethrough, plus pictures, page breaks, blank lines, scene breaks, notes for the
 * reader and citations. Read with `mdToBlocks` and `mdToHtml`, written with `chapterToMd`; what is written reads back.
 */
export { mdToBlocks } from './blocks.ts';
export { BLANK_LINE_MD, PAGE_BREAK_MD } from './bookBlocks.ts';
export { type ChapterNode, chapterToMd, type ListNode, nodesToMd } from './chapter.ts';
export { countWords } from './countWords.ts';
export { escapeLineStart, escapeMdText } from './escape.ts';
export { hasFrontMatter } from './frontMatter.ts';
export type { NoteDefinition, NoteTable } from './noteDefinition.ts';
export { md, mdToHtml, type ParseEnv } from './parser.ts';
export { countChars, mdToPlainText, mdWordCount, runsText } from './plainText.ts';
export {
  type ChapterRef,
  chapterRefs,
  countRefs,
  type NoteCollector,
  noteCitations,
  noteCollector,
  notePlainText,
  notesToMd,
  type RefCounts,
} from './readerNotes.ts';
export type { ReadOptions } from './runs.ts';
export {
  convertSceneBreaks,
  countSceneBreaks,
  ESCAPED_SCENE_BREAK,
  type SceneBreakCount,
  STANDARD_SCENE_BREAK,
} from './sceneBreaks.ts';
export { normalizeMd, stripBom } from './stored.ts';
export {
  describeUnkept,
  dropsUnkept,
  UNKEPT_LABELS,
  type UnkeptFormat,
  type UnkeptKind,
  unkeptMarkdown,
} from './unkept.ts';
export { runsToMd } from './write.ts';
