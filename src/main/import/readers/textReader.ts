import { withLineFeeds } from '../../../shared/book/values.ts';
import { type ImportParagraph, paragraphOf } from '../../../shared/import/paragraphs.ts';
import { isSentence } from '../detection/classify.ts';
import { endsInPageNumber } from '../detection/contentsPage.ts';
import { CHAPTER_RE, isTitleLike, keyMatch, matchNumbered, PART_RE } from '../detection/headings.ts';

/** From this share of empty lines on, they part the paragraphs, however their lines were broken. */
const BLANK_LINE_FORM = 0.25;
/** No lines are broken at such a width, and no poem has so long ones: each is a paragraph. */
const LONG_LINE = 150;

const BETWEEN_BLOCKS = /(\n(?:[ \t]*\n)+)/;
const BETWEEN_PARAGRAPHS = new RegExp(`${BETWEEN_BLOCKS.source}|\\n(?<=[^\\n]{${LONG_LINE}}\\n)`);

/** The paragraphs of a plain text: its blocks, whose lines may have been broken at a fixed width, or else its lines. */
export function textToParas(text: string): ImportParagraph[] {
  const source = withLineFeeds(text);
  const lines = source.split('\n');
  const empty = lines.filter((line) => !line.trim()).length;
  const { isWrapped, ends } = lineBreaks(lines);
  const isInBlocks =
    (empty >= BLANK_LINE_FORM * (lines.length - empty) && (isWrapped || !areParagraphs(lines))) ||
    (isWrapped && empty > ends);
  const paras: ImportParagraph[] = [];
  let opensPage = false;
  let emptyBefore = 0;
  const add = (piece: string) => {
    const isPageEnd = piece.includes('\f');
    opensPage ||= isPageEnd;
    const plain = piece.replaceAll('\f', ' ').trim();
    if (!plain) {
      if (!isPageEnd) emptyBefore++;
      return;
    }
    const runs = plain.split('\n').flatMap((line, at) => [...(at ? [{ br: true } as const] : []), { text: line }]);
    paras.push(paragraphOf(runs, { pageBreakBefore: opensPage, emptyBefore }));
    opensPage = false;
    emptyBefore = 0;
  };
  if (!isInBlocks) {
    lines.forEach(add);
    return paras;
  }
  for (const [at, block = ''] of source.split(isWrapped ? BETWEEN_BLOCKS : BETWEEN_PARAGRAPHS).entries()) {
    if (at % 2) {
      emptyBefore += Math.max(0, block.split('\n').length - 3); // one empty line only parts the two
      continue;
    }
    const pieces = block
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean);
    // A page that begins inside a paragraph does not divide it.
    const core = block.trim();
    const start = block.indexOf(core);
    opensPage ||= block.slice(0, start).includes('\f');
    const isList = pieces.filter(endsInPageNumber).length > 1;
    for (const lines of isWrapped || isList ? [pieces] : atChapters(pieces)) {
      const textAt = lines.findIndex((line, at) => at === lines.length - 1 || !(isList || isHeadingLine(line)));
      lines.slice(0, textAt).forEach(add);
      const rest = lines.slice(textAt);
      // The lines of a poem begin as the writer wants them to, most often with a capital.
      const isVerse = !isWrapped && rest.slice(1).every((line) => !/^\p{Ll}/u.test(line));
      add(rest.join(isVerse ? '\n' : ' ') || block);
    }
    opensPage ||= block.slice(start + core.length).includes('\f');
  }
  return paras;
}

/** Whether more long lines have text right below them than an empty line. */
function areParagraphs(lines: readonly string[]): boolean {
  const below = lines.flatMap((line, at) => (line.length > LONG_LINE ? [lines[at + 1]?.trim()] : []));
  return below.filter(Boolean).length > below.length / 2;
}

/**
 * Whether most lines end inside a sentence where the next word had no room, and how many end a sentence early, as
 * paragraphs do. Lines above empty ones don't count.
 */
function lineBreaks(lines: readonly string[]): { isWrapped: boolean; ends: number } {
  const texts = lines.map((line) => line.trim());
  const lengths = texts.flatMap(({ length }) => length || []).sort((a, b) => a - b);
  // A few lines can be longer than the others.
  const width = lengths[Math.ceil(lengths.length * 0.98) - 1] ?? 0;
  const breaks = texts.flatMap((line, at) => {
    const [word] = texts[at + 1]?.split(/\s/, 1) ?? [];
    return line && word ? [{ isEnd: isSentence(line), isFull: `${line} ${word}`.length >= width * 0.95 }] : [];
  });
  return {
    isWrapped: breaks.filter(({ isEnd, isFull }) => isFull && !isEnd).length > breaks.length / 2,
    ends: breaks.filter(({ isEnd, isFull }) => isEnd && !isFull).length,
  };
}

/** The lines of a block, parted before each chapter's heading: it can stand right below a short line of the text above. */
function atChapters(lines: readonly string[]): (readonly string[])[] {
  const isChapter = (line: string) => isTitleLike(line) && matchNumbered(CHAPTER_RE, line) !== null;
  const starts = lines.flatMap((line, at) => (at > 0 && isChapter(line) ? [at] : []));
  return [0, ...starts].map((start, i) => lines.slice(start, starts[i]));
}

/** Headings may be typed right above their text, or below one another as contents. */
const isHeadingLine = (line: string): boolean =>
  isTitleLike(line) && (CHAPTER_RE.test(line) || PART_RE.test(line) || keyMatch(line) !== null);
