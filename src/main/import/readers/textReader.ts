import { withLineFeeds } from '../../../shared/book/values.ts';
import { type ImportParagraph, paragraphOf } from '../../../shared/import/paragraphs.ts';
import { isSentence } from '../detection/classify.ts';
import { CHAPTER_RE, isTitleLike, keyMatch, PART_RE } from '../detection/headings.ts';

/** From this share of empty lines on, they part the paragraphs; else every line is a paragraph, unless they were broken. */
const BLANK_LINE_FORM = 0.25;

/** The paragraphs of a plain text, whose lines may have been broken at a fixed width. */
export function textToParas(text: string): ImportParagraph[] {
  const source = withLineFeeds(text);
  const lines = source.split('\n');
  const empty = lines.filter((line) => !line.trim()).length;
  const isInBlocks = empty >= BLANK_LINE_FORM * (lines.length - empty) || (empty > 0 && isHardWrapped(lines));
  const paras: ImportParagraph[] = [];
  let opensPage = false;
  const add = (piece: string) => {
    opensPage ||= piece.includes('\f');
    const plain = piece.replaceAll('\f', ' ').trim();
    if (!plain) return;
    paras.push(paragraphOf([{ text: plain }], { pageBreakBefore: opensPage }));
    opensPage = false;
  };
  if (!isInBlocks) {
    lines.forEach(add);
    return paras;
  }
  for (const block of source.split(/\n(?:[ \t]*\n)+/)) {
    const [first = '', ...rest] = block
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean);
    // A page that begins inside a paragraph does not divide it.
    const core = block.trim();
    const start = block.indexOf(core);
    opensPage ||= block.slice(0, start).includes('\f');
    if (rest.length && isHeadingLine(first)) {
      add(first);
      add(rest.join(' '));
    } else add([first, ...rest].join(' '));
    opensPage ||= block.slice(start + core.length).includes('\f');
  }
  return paras;
}

/** Whether most lines end inside a sentence, where the next word had no room. A few can be longer than the others. */
function isHardWrapped(lines: readonly string[]): boolean {
  const texts = lines.map((line) => line.trim());
  const lengths = texts.flatMap(({ length }) => length || []).sort((a, b) => a - b);
  const width = lengths[Math.ceil(lengths.length * 0.98) - 1] ?? 0;
  const breaks = texts.flatMap((line, at) => {
    const [word] = texts[at + 1]?.split(/\s/, 1) ?? [];
    return line && word ? [!isSentence(line) && `${line} ${word}`.length >= width * 0.95] : [];
  });
  return breaks.filter(Boolean).length > breaks.length / 2;
}

/** A heading may be typed right above its text. */
const isHeadingLine = (line: string): boolean =>
  isTitleLike(line) && (CHAPTER_RE.test(line) || PART_RE.test(line) || keyMatch(line) !== null);
