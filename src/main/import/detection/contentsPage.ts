import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import { findBoundaries } from './boundaries.ts';
import { isTitleLike } from './headings.ts';
import { classified } from './manuscript.ts';

/** Dots or a tab, and a page number at the end. */
const TOC_LINE_RE = /(?:(?:\.\s?){3,}|…\s?|\t\s*)(?:\d{1,4}|[ivxlc]{1,7})\s*$/i;
const PAGE_NUMBER = /(?<![\s.…])[\s.…]+(?:\d{1,4}|[ivxlc]{1,7})$/i;
const CHAPTER_NUMBER = /^(?:(?:chapter|part|appendix)\s+)?(?:\d{1,3}|[ivxlc]{1,7})(?:\.\d{1,3}){0,5}[.:]?\s+/i;
/** An entry can go over several lines, of which the last one has the number. */
const LINES_BETWEEN = 3;

/** Whether a line can be an entry of a contents page: "The Sea ..... 12". */
export const endsInPageNumber = (line: string): boolean =>
  !line.includes('\n') && line.trim().length <= 160 && TOC_LINE_RE.test(line.trimEnd());

const isLeaderLine = ({ figure, text }: ImportParagraph): boolean => !figure && endsInPageNumber(text);

export interface PartedText {
  text: readonly ImportParagraph[];
  /** The lines of the document's own contents pages. */
  contents: readonly ImportParagraph[];
}

/**
 * Parts the document's own contents page from the text. It stands before the first chapter, or lists the titles of the
 * book. Other lines that end in numbers are a list or a table of the writer's.
 */
export function partContents(paragraphs: readonly ImportParagraph[]): PartedText {
  const leaders = paragraphs.map(isLeaderLine);
  const isEntry = ({ tocEntry }: ImportParagraph, at: number) =>
    tocEntry === true || (leaders[at]! && (leaders[at - 1] === true || leaders[at + 1] === true));
  const text = paragraphs.filter((para, at) => !isEntry(para, at));
  if (!text.length || text.length === paragraphs.length) return { text: paragraphs, contents: [] };

  const chapter = text[findBoundaries(classified(text)).chapters.first];
  const chapterAt = chapter ? paragraphs.indexOf(chapter) : 0;
  const titles = titlesIn(text);
  const isListed = (at: number) =>
    titleKeys(paragraphs[at]!.text.trim().replace(PAGE_NUMBER, '')).some((key) => titles.has(key));

  const lists: number[][] = [];
  for (const [at, para] of paragraphs.entries()) {
    if (!isEntry(para, at)) continue;
    const last = lists.at(-1)?.at(-1);
    const goesOn = last !== undefined && at - last <= LINES_BETWEEN && last < chapterAt === at < chapterAt;
    if (goesOn) lists.at(-1)!.push(at);
    else lists.push([at]);
  }
  const contents = new Set(
    lists
      .filter((list) => list[0]! < chapterAt || list.filter(isListed).length >= list.length / 2)
      .flatMap((list) => list.map((at) => paragraphs[at]!)),
  );
  return { text: paragraphs.filter((para) => !contents.has(para)), contents: [...contents] };
}

const keyOf = (title: string): string => title.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '');

/** A title as it is compared, with its number and without. */
const titleKeys = (title: string): string[] =>
  [keyOf(title), keyOf(title.replace(CHAPTER_NUMBER, ''))].filter((key) => key);

/** The lines that can be titles. One can go on in the next line: "Chapter 3", and below it "The Storm". */
function titlesIn(text: readonly ImportParagraph[]): ReadonlySet<string> {
  const isTitle = (para: ImportParagraph | undefined) => para !== undefined && isTitleLike(para.text);
  return new Set(
    text.flatMap((para, at) => {
      if (!isTitle(para)) return [];
      const next = text[at + 1];
      return [...titleKeys(para.text.trim()), ...(next && isTitle(next) ? [keyOf(para.text + next.text)] : [])];
    }),
  );
}
