import { countWords } from '../../../shared/book/markdown/index.ts';
import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import type { ImportAnalysis } from '../../../shared/import/types.ts';
import { classify, isSetApart, type ParagraphClass } from './classify.ts';
import { countedChapters, countedLines, countingUp } from './countedChapters.ts';
import { isTitleLike, numberHeading, SKIP_KEYS, sectionDepth } from './headings.ts';
import { isBelowTitle, isOnTitlePage } from './opening.ts';
import { isCopyrightPage, printedLength } from './ownPages.ts';

/** A manuscript with what each paragraph is. */
export interface Manuscript {
  paras: readonly ImportParagraph[];
  classes: readonly ParagraphClass[];
}

/** Where the sections of a manuscript begin. */
export interface Boundaries {
  strategy: ImportAnalysis['strategy'];
  confidence: ImportAnalysis['confidence'];
  warning?: string;
  /** The paragraphs that open a section. */
  starts: Set<number>;
  /** Of those, pages before the first chapter that have a title of their own. */
  frontPages: Set<number>;
  /** Headings that are the title of the chapter or part right above. */
  titles: Set<number>;
  /** Headings that name a part without saying so. */
  parts: Set<number>;
  /** Chapters whose headings count them, such as "Kapitel 1" or "3. The Boat": the book needs no number above these. */
  counted?: ReadonlySet<number>;
  /** The heading level of chapters; deeper headings stand inside them. */
  level: number;
  /** Where the first chapter begins that has text, behind all text when there is none, and the last one. */
  chapters: { first: number; last: number };
}

export const classified = (paras: readonly ImportParagraph[]): Manuscript => ({
  paras,
  classes: paras.map(classify),
});

export function findBoundaries(manuscript: Manuscript): Boundaries {
  const found = chooseStrategy(manuscript);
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

function chapterSpan({ paras, classes }: Manuscript, { starts, strategy }: Chosen): Boundaries['chapters'] {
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

const placesOf = <Item>(list: readonly Item[], fits: (item: Item, at: number) => boolean): Set<number> =>
  new Set(list.flatMap((item, at) => (fits(item, at) ? [at] : [])));

type Chosen = Omit<Boundaries, 'frontPages' | 'titles' | 'parts' | 'chapters'>;

const CHECK = 'Please check the breaks.';

function chooseStrategy(manuscript: Manuscript): Chosen {
  const { classes } = manuscript;
  const count = (type: ParagraphClass['type']) => classes.filter((found) => found.type === type).length;
  const startsAt = (opens: (found: ParagraphClass, at: number) => boolean) =>
    placesOf(classes, (found, at) => ['part', 'matter'].includes(found.type) || opens(found, at));

  const named = placesOf(classes, ({ type }) => type === 'chapter');
  if (named.size >= 2) {
    const found = chapterHeadings(manuscript, startsAt, named, chapterLevel(manuscript));
    return { strategy: 'chapter-headings', confidence: 'high', ...found };
  }
  const strategy = 'styled-headings';
  const confidenceAt = (level: number) => (level === 1 ? 'high' : 'medium');
  const counted = named.size ? undefined : countedChapters(manuscript);
  if (counted) {
    const found = chapterHeadings(manuscript, startsAt, counted.places, counted.level);
    return { strategy, confidence: confidenceAt(counted.level), ...found, counted: counted.places };
  }
  const styled = [1, 2, 3].find((level) => headingsAt(manuscript, level).length >= 2);
  if (styled)
    return {
      ...{ strategy, confidence: confidenceAt(styled) },
      starts: startsAt((found) => found.type === 'chapter' || (found.type === 'heading' && found.level === styled)),
      level: styled,
      counted: new Set(countingUp(manuscript.paras, headingsAt(manuscript, styled))),
    };
  if (count('number') >= 3)
    return {
      strategy: 'numbers',
      confidence: 'medium',
      warning: `Chapters were detected from stand-alone numbers. ${CHECK}`,
      starts: startsAt(({ type }) => type === 'number'),
      level: 1,
    };
  const opensAPage = (found: ParagraphClass) => found.type === 'pbtitle' && !found.weak;
  if (classes.filter(opensAPage).length >= 2)
    return {
      strategy: 'page-breaks',
      confidence: 'medium',
      warning: `Chapters were detected from titles that follow page breaks. ${CHECK}`,
      starts: startsAt(opensAPage),
      level: 1,
    };
  const lines = countedLines(manuscript);
  if (lines.size >= 3)
    return {
      strategy: 'numbers',
      confidence: 'medium',
      warning: `Chapters were detected from lines that count up, such as "${manuscript.paras[Math.min(...lines)]!.text.trim()}". ${CHECK}`,
      starts: startsAt((_, at) => lines.has(at)),
      level: 1,
      counted: lines,
    };
  return {
    strategy: 'none',
    confidence: 'low',
    warning:
      'No clear chapter headings were found. The manuscript was imported as a single chapter — use the review list to adjust, or split it later in the editor.',
    starts: startsAt(() => false),
    level: 1,
  };
}

const headingsAt = ({ paras, classes }: Manuscript, level: number): number[] =>
  [...paras.keys()].filter((at) => paras[at]!.level === level && ['heading', 'chapter'].includes(classes[at]!.type));

/** Numbered chapter headings, and what else has a heading of their level or of a higher one. */
function chapterHeadings(
  { paras, classes }: Manuscript,
  startsAt: (opens: (found: ParagraphClass, at: number) => boolean) => Set<number>,
  chapters: ReadonlySet<number>,
  level: number | undefined,
): Pick<Chosen, 'starts' | 'level'> {
  // In a PDF, bold words in the text can look like the headings of chapters that begin a page each.
  const beginPages = [...chapters].filter((at) => paras[at]!.pageBreakBefore).length >= chapters.size * 0.8;
  const isInside = (at: number) => {
    const { text, pageBreakBefore, styleName } = paras[at]!;
    return sectionDepth(text) > 0 || (beginPages && !pageBreakBefore && styleName === 'pdf heading');
  };
  const starts = startsAt(
    (found, at) => chapters.has(at) || (found.type === 'heading' && found.level === level && !isInside(at)),
  );

  const title = paras.findIndex((para) => para.level !== null);
  const hasTitlePage = title >= 0 && title < 5;
  const below = classes[title + 1];
  const isSubtitle =
    hasTitlePage &&
    below?.type === 'heading' &&
    !chapters.has(title + 1) &&
    below.level >= paras[title]!.level! &&
    !holdsWords(paras, title + 2, 20, (para, at) => starts.has(at) || para.level !== null || para.pageBreakBefore);
  if (isSubtitle) starts.delete(title + 1);

  for (const [at, found] of classes.entries()) {
    const isAbove =
      found.type === 'heading' && level !== undefined && found.level < level && !starts.has(at) && !isInside(at);
    const isOnTitlePage = hasTitlePage && (at === title || at === title + 1);
    if (!isAbove || isOnTitlePage) continue;
    const ends = (para: ImportParagraph, next: number) =>
      starts.has(next) || (para.level !== null && para.level <= found.level);
    if (holdsWords(paras, at + 1, 20, ends)) starts.add(at);
  }
  return { starts, level: level ?? 1 };
}

/** More words below a heading are a text of its own, such as a letter between two chapters. */
const MOST_IN_EPIGRAPH = 100;

/**
 * Headings above the level of the chapters that stand over the heading of one, such as "Winter", with an epigraph between
 * them at most. One with an epigraph, the first heading of all, and a line below it that belongs to the title page, are parts
 * only where the book has another such heading.
 */
function partHeadings({ paras, classes }: Manuscript, { starts, level }: Chosen): Set<number> {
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
 * The level that most numbered chapter headings have, the higher one of two. When they have no style, that of the titles
 * below them counts; none without such titles.
 */
function chapterLevel({ paras, classes }: Manuscript): number | undefined {
  const chapters = [...classes.keys()].filter((at) => classes[at]!.type === 'chapter');
  const usual = (levels: readonly (number | null | undefined)[]) => {
    const counts = new Map<number, number>();
    for (const level of levels) if (level) counts.set(level, (counts.get(level) ?? 0) + 1);
    return [...counts].sort(([a, often], [b, oftener]) => oftener - often || a - b)[0]?.[0];
  };
  const isTitle = (at: number) => classes[at]?.type === 'heading';
  return (
    usual(chapters.map((at) => paras[at]!.level)) ??
    usual(chapters.map((at) => (isTitle(at + 1) ? paras[at + 1]!.level : null)))
  );
}

/** Whether the paragraphs from one on have so many words, up to the first at which the text ends. */
function holdsWords(
  paras: readonly ImportParagraph[],
  from: number,
  enough: number,
  ends: (para: ImportParagraph, at: number) => boolean,
): boolean {
  let words = 0;
  for (let at = from; at < paras.length && !ends(paras[at]!, at); at++) {
    words += countWords(paras[at]!.text);
    if (words >= enough) return true;
  }
  return false;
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
  const opensAPage = ({ pageBreakBefore, figure, text }: ImportParagraph) =>
    pageBreakBefore && !figure && isTitleLike(text);
  const hasText = (at: number) => holdsWords(paras, at + 1, 40, (para, next) => next >= first || opensAPage(para));
  return placesOf(
    paras,
    (para, at) => at > 0 && at < first && opensAPage(para) && (para.level !== null || para.allBold) && hasText(at),
  );
}
