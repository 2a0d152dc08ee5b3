import type { ImportParagraph } from '../../../shared/import/paragraphs.ts';
import type { ImportAnalysis, ImportMeta, ImportSection } from '../../../shared/import/types.ts';
import { type Boundaries, classified, findBoundaries, type Manuscript } from './boundaries.ts';
import { isScene, isSentence, isSetApart } from './classify.ts';
import { withoutContentsPage } from './contentsPage.ts';
import { isTitleLike, numberHeading, SKIP_KEYS, smartCase, withoutLeadingSign } from './headings.ts';
import { extractMeta } from './meta.ts';
import { openingSection, readTitlePage, type TitlePage } from './opening.ts';
import { reviewSections } from './review.ts';
import { makeSection } from './sections.ts';

export { classify } from './classify.ts';
export { withoutContentsPage } from './contentsPage.ts';
export { CHAPTER_RE, isTitleLike, keyMatch, PART_RE, smartCase } from './headings.ts';
export { extractMeta } from './meta.ts';
export { makeSection, parasToMd } from './sections.ts';

/** What the file itself says of the book. */
export interface DetectionHints {
  title?: string;
  author?: string;
}

export interface DetectionResult extends TitlePage {
  /** In reading order. */
  sections: ImportSection[];
  warnings: string[];
  confidence: ImportAnalysis['confidence'];
  strategy: ImportAnalysis['strategy'];
  meta: ImportMeta;
}

/** Divides a manuscript into the sections of a book, and reads its title page. It marks subheadings in the paragraphs. */
export function detectChapters(paragraphs: readonly ImportParagraph[], hints: DetectionHints = {}): DetectionResult {
  const text = withoutContentsPage(paragraphs);
  // A document of nothing but such lines is a table, not a contents page.
  const manuscript = classified(text.length ? text : paragraphs);
  const { paras } = manuscript;
  const found = findBoundaries(manuscript);
  markSubheadings(manuscript, found);
  const starts = [...found.starts].sort((a, b) => a - b);
  const preamble = paras.slice(0, starts[0]);
  const known: TitlePage = { suggestedTitle: hints.title ?? '', subtitle: '', author: hints.author ?? '' };
  const meta: ImportMeta = {};
  extractMeta(preamble.map((para) => para.text).join('\n'), meta);

  const opening = !starts.length
    ? [makeSection('chapter', '', paras)]
    : preamble.length
      ? [openingSection(preamble)]
      : [];
  const sections = starts.map((start, i) => sectionAt(manuscript, found, start, starts[i + 1]));
  const { confidence, warnings, ...reviewed } = reviewSections([...opening, ...sections], found.confidence);
  return {
    ...(starts.length ? readTitlePage(preamble, known) : known),
    ...reviewed,
    warnings: [...(found.warning ? [found.warning] : []), ...warnings],
    confidence,
    strategy: found.strategy,
    meta,
  };
}

function markSubheadings({ paras, classes }: Manuscript, { starts, level }: Boundaries): void {
  for (const [at, found] of classes.entries())
    if (found.type === 'heading' && !starts.has(at) && found.level > level)
      paras[at]!.subheading = found.level === level + 1 ? 2 : 3;
}

/** The section that a paragraph opens, up to the next such paragraph. */
function sectionAt(manuscript: Manuscript, found: Boundaries, start: number, end?: number): ImportSection {
  const { paras } = manuscript;
  const heading = paras[start]!;
  const { kind, title, number } = headingOf(manuscript, found, start);
  const [first, ...rest] = paras.slice(start + 1, end);
  const isTitled = title || !['chapter', 'part'].includes(kind);
  const isTitle = first && !isTitled && (found.titles.has(start + 1) || (rest.length > 0 && isTitleOnNextLine(first)));
  const text = first && !isTitle ? [first, ...rest] : rest;
  const fullTitle = smartCase(withoutLeadingSign(isTitle ? first.text : title));
  const isUnnumbered =
    found.strategy === 'chapter-headings' && manuscript.classes[start]!.type === 'heading' && number === null;
  return {
    ...makeSection(kind, fullTitle, text, isTitle ? [heading, first] : [heading]),
    number,
    headingText: heading.text.trim(),
    ...(isUnnumbered && { unnumbered: true }),
  };
}

/** "CHAPTER 3", and below it, centred, "The Storm". */
const isTitleOnNextLine = (para: ImportParagraph): boolean =>
  !isScene(para) && isTitleLike(para.text) && isSetApart(para) && !isSentence(para.text);

function headingOf(
  { paras, classes }: Manuscript,
  { frontPages }: Boundaries,
  at: number,
): Pick<ImportSection, 'kind' | 'title'> & { number: number | null } {
  const found = classes[at]!;
  const text = paras[at]!.text.trim();
  if (frontPages.has(at)) return { kind: 'front', title: text, number: null };
  switch (found.type) {
    case 'chapter':
    case 'part':
      return { kind: found.type, title: found.rest, number: found.number };
    case 'matter': {
      const { key, front } = found.key;
      const kind = SKIP_KEYS.includes(key) ? 'skip' : front ? 'front' : 'back';
      return { kind, title: text.replace(/[:.]$/, ''), number: null };
    }
    case 'number':
      return { kind: 'chapter', title: '', number: found.number };
    default: {
      const number = numberHeading(text);
      return { kind: 'chapter', title: number === null ? text : '', number };
    }
  }
}
