import { countWords } from '../../../shared/book/markdown/index.ts';
import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import { type ChapterStarts, findChapters } from './chapterStarts.ts';
import { isSetApart, type ParagraphClass } from './classify.ts';
import { isTitleLike, namesPeople, numberHeading, SKIP_KEYS } from './headings.ts';
import { holdsWords, type Manuscript, placesOf } from './manuscript.ts';
import { FEW_WORDS, isBelowTitle, isOfRights, isOnTitlePage } from './opening.ts';
import { isCopyrightPage, printedLength } from './ownPages.ts';

/** Where the sections of a manuscript begin. */
export interface Boundaries extends ChapterStarts {
  /** Of the starts, pages before the first chapter that have a title of their own. */
  frontPages: Set<number>;
  /** Headings that are the title of the chapter or part right above. */
  titles: Set<number>;
  /** Headings that name a part without saying so. */
  parts: Set<number>;
  /** Where the first chapter begins that has text, behind all text when there is none, and the last one. */
  chapters: { first: number; last: number };
}

export function findBoundaries(manuscript: Manuscript): Boundaries {
  const found = findChapters(manuscript);
  for (const at of linesOnTitlePage(manuscript, found.starts)) found.starts.delete(at);
  const chapters = chapterSpan(manuscript, found);
  const parts = partHeadings(manuscript, found);
  for (const at of parts) found.starts.add(at);
  for (const at of linesInChapters(manuscript, found.starts, chapters)) found.starts.delete(at);
  const titles = titlesBelow(manuscript, found.starts, parts);
  for (const at of titles) found.starts.delete(at);
  const frontPages = titledFrontPages(manuscript, found.starts);
  return { ...found, starts: new Set([...found.starts, ...frontPages]), frontPages, titles, parts, chapters };
}

/** Headings on the title and copyright page of this program's own exports. In a Markdown file, the book's title is one. */
function linesOnTitlePage({ paras, classes }: Manuscript, starts: ReadonlySet<number>): number[] {
  const places = [...starts].sort((a, b) => a - b);
  const printed = printedLength(paras);
  if (printed) return places.filter((at) => at < printed);
  const isTitle = places[0] === 0 && classes[0]!.type === 'heading';
  return isTitle && isCopyrightPage(paras.slice(0, places[1])) ? [0] : [];
}

function chapterSpan({ paras, classes }: Manuscript, { starts, strategy }: ChapterStarts): Boundaries['chapters'] {
  const isChapter = (at: number) => {
    const { type } = classes[at]!;
    return (
      starts.has(at) && (strategy === 'chapter-headings' ? type === 'chapter' : !['part', 'matter'].includes(type))
    );
  };
  const hasText = (at: number) => holdsWords(paras, at + 1, 40, (_, next) => starts.has(next));
  const first = paras.findIndex((_, at) => isChapter(at) && hasText(at));
  return { first: first < 0 ? paras.length : first, last: paras.findLastIndex((_, at) => isChapter(at)) };
}

/** The page that the program makes itself, such as "contents", which a heading names. */
export const ownPage = (found: ParagraphClass): string | undefined =>
  found.type === 'matter' && SKIP_KEYS.includes(found.key.key) ? found.key.key : undefined;

/** Lines like "Contents" that nothing sets apart from the text of a chapter, and "Notes" above those of a chapter. */
function linesInChapters(
  { paras, classes }: Manuscript,
  starts: ReadonlySet<number>,
  { first, last }: Boundaries['chapters'],
): number[] {
  const spaceAbove = (at: number) => paras[at]?.emptyBefore ?? 0;
  const isOfChapter = (at: number) =>
    /^notes$/i.test(paras[at]!.text.trim()) &&
    /^\[\S{1,5}\] /.test(paras[at + 1]?.text ?? '') &&
    spaceAbove(at) < spaceAbove(last);
  return [...starts].filter((at) => {
    const para = paras[at]!;
    const isPlain = !isSetApart(para) && !para.pageBreakBefore;
    return at > first && isPlain && (ownPage(classes[at]!) || isOfChapter(at));
  });
}

/** More words below a heading are a text of its own, such as a letter between two chapters. */
const MOST_IN_EPIGRAPH = 100;

/**
 * Headings above the level of the chapters that stand over the heading of one, such as "Winter", with an epigraph between
 * them at most. One with an epigraph, the first heading of all, and a line below it that belongs to the title page, are parts
 * only where the book has another such heading.
 */
function partHeadings({ paras, classes }: Manuscript, { starts, level }: ChapterStarts): Set<number> {
  const isHigher = (at: number, than: number) => classes[at]!.type === 'heading' && paras[at]!.level! < than;
  const title = paras.findIndex((para) => para.level !== null);
  const above = new Set<number>();
  const withEpigraph = new Set<number>();
  /** The next heading or section, and the words before it. */
  let next = paras.length;
  let words = 0;
  /** Whether the next section is a chapter. A prologue before one belongs to its part. */
  let isChapterNext = false;
  for (let at = paras.length - 1; at >= 0; at--) {
    const found = classes[at]!;
    const standsOver = words <= MOST_IN_EPIGRAPH && isHigher(at, paras[next]?.level ?? Number.POSITIVE_INFINITY);
    const between = standsOver ? paras.slice(at + 1, next) : [];
    const isTitlePage = at === title && between.length > 0 && between.every(isOnTitlePage);
    if (standsOver && !isTitlePage && ((starts.has(next) && isChapterNext) || above.has(next))) {
      above.add(at);
      if (between.length) withEpigraph.add(at);
    }
    if (paras[at]!.level !== null || starts.has(at)) [next, words] = [at, 0];
    else if (words <= MOST_IN_EPIGRAPH) words += countWords(paras[at]!.text);
    if (!starts.has(at)) isChapterNext &&= !isHigher(at, level);
    else if (found.type === 'matter') isChapterNext &&= found.key.front && !ownPage(found);
    else isChapterNext = found.type === 'chapter' || (found.type === 'heading' && found.level === level);
  }

  const isAlone = (at: number) => ![...above].some((other) => other !== at && paras[other]!.level === paras[at]!.level);
  const isDoubtful = (at: number) =>
    withEpigraph.has(at) || at === title || (at === title + 1 && isBelowTitle(paras[at]!));
  return new Set([...above].filter((at) => !isDoubtful(at) || !isAlone(at)));
}

/**
 * The headings right below a chapter heading that has a number alone: they are its title, whatever their level. Below a
 * part, a heading can as well open a text before the first chapter.
 */
function titlesBelow(
  { paras, classes }: Manuscript,
  starts: ReadonlySet<number>,
  parts: ReadonlySet<number>,
): Set<number> {
  const isTitle = (type: ParagraphClass['type'], at: number): boolean => {
    const above = classes[at - 1];
    if (!above || !starts.has(at - 1) || classes[at]!.type !== type) return false;
    if (numberHeading(paras[at]!.text) !== null) return false;
    if (above.type === 'part')
      return type === 'heading' && !above.rest && (parts.has(at) || classes[at + 1]?.type === 'chapter');
    if (above.type === 'chapter') return !above.rest && !parts.has(at);
    return above.type === 'number' || (above.type === 'heading' && numberHeading(paras[at - 1]!.text) !== null);
  };
  const titles = placesOf(paras, (_, at) => isTitle('heading', at));
  // In a book whose chapters are titled so, "Postscript" is a title like the others.
  return titles.size < 3 ? titles : placesOf(paras, (_, at) => titles.has(at) || isTitle('matter', at));
}

/** Pages before the first section that have a title and a text of their own, such as a note on the translation. */
function titledFrontPages({ paras }: Manuscript, starts: ReadonlySet<number>): Set<number> {
  const first = Math.max(
    0,
    paras.findIndex((_, at) => starts.has(at)),
  );
  const printed = printedLength(paras);
  // Their names look like a title page. A book can be called "The People" itself.
  const arePeople = ({ level, text }: ImportParagraph, at: number) => at >= printed && level !== 0 && namesPeople(text);
  const opensAPage = ({ pageBreakBefore, figure, text }: ImportParagraph) =>
    pageBreakBefore && !figure && isTitleLike(text);
  const hasText = (at: number) => holdsWords(paras, at + 1, 40, (para, next) => next >= first || opensAPage(para));
  // Right below the title, a heading can be the subtitle, above a dedication or a copyright page.
  const opensText = (para: ImportParagraph, at: number) =>
    para.level &&
    (paras[at - 1]?.level ?? Number.POSITIVE_INFINITY) <= para.level &&
    !isBelowTitle(para) &&
    !isOnTitlePage(paras[at + 1]!) &&
    holdsWords(paras, at + 1, FEW_WORDS, (next, place) => place >= first || next.pageBreakBefore) &&
    !isOfRights(paras.slice(0, first));
  return placesOf(
    paras,
    (para, at) =>
      at < first &&
      (arePeople(para, at) ||
        opensText(para, at) ||
        (at > 0 && opensAPage(para) && (para.level !== null || para.allBold) && hasText(at))),
  );
}
