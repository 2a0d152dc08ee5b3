import type { ImportAnalysis, ImportSection } from '../../../shared/import/types.ts';
import { keyMatch } from './headings.ts';

/** The sections as found, brought into order: what stands out of place, repeats the contents or breaks the numbering. */

/** Shorter chapters can be stray headings. */
const LEAST_WORDS = 40;

interface Reviewed {
  sections: ImportSection[];
  warnings: string[];
  confidence: ImportAnalysis['confidence'];
}

export function reviewSections(found: readonly ImportSection[], confidence: Reviewed['confidence']): Reviewed {
  const placed = withAChapter(withoutStrayMatter(withMatterAround(found)));
  const hasNumbers = placed.some(({ kind, number, noNumber }) => kind === 'chapter' && (isNumber(number) || noNumber));
  const chapters = placed.map((section) =>
    hasNumbers && section.kind === 'chapter' && !isNumber(section.number) && section.headingText
      ? { ...section, noNumber: true as const }
      : section,
  );
  const { sections: listed, warnings } = withoutContentsEntries(chapters);
  const numbering = checkNumbering(listed);
  const sections = checkLengths(numbering.sections);
  const isDoubtful = sections.some((section) => section.kind === 'chapter' && section.warnings.length > 0);
  return {
    sections: sections.map(checkPartText).map(withoutBareNotes),
    warnings: [...warnings, ...numbering.warnings],
    confidence: isDoubtful && confidence === 'high' ? 'medium' : confidence,
  };
}

const isNumber = (number: number | null | undefined): number is number => typeof number === 'number';

const warn = (section: ImportSection, warning: string): ImportSection => ({
  ...section,
  warnings: [...section.warnings, warning],
});

/** Among numbered chapters, those without a number before the first or after the back matter belong to the matter. */
function withMatterAround(sections: readonly ImportSection[]): ImportSection[] {
  const isNumbered = ({ kind, unnumbered }: ImportSection) => ['chapter', 'part'].includes(kind) && !unnumbered;
  const first = sections.findIndex(isNumbered);
  let isBack = false;
  return sections.map((section, at) => {
    if (isNumbered(section)) isBack = false;
    else if (section.kind === 'back') isBack = true;
    else if (section.kind === 'chapter' && at < first) return { ...section, kind: 'front' };
    else if (section.kind === 'chapter' && isBack) return { ...section, kind: 'back' };
    return section;
  });
}

/** Front and back matter between the chapters: it is one of them, or belongs to the other end of the book. */
function withoutStrayMatter(sections: readonly ImportSection[]): ImportSection[] {
  const isChapter = ({ kind }: ImportSection) => kind === 'chapter';
  const first = sections.findIndex(isChapter);
  const last = sections.findLastIndex(isChapter);
  if (first < 0) return [...sections];
  return sections.map((section, at) => {
    const key = keyMatch(section.headingText ?? '');
    const asChapter = (where: string) =>
      warn({ ...section, kind: 'chapter' }, `"${section.title}" appears ${where}, so it was treated as a chapter.`);
    if (section.kind === 'front' && at > first)
      return key?.back && at > last ? { ...section, kind: 'back' } : asChapter('after chapters started');
    if (section.kind === 'back' && at < last)
      return key?.front && at < first ? { ...section, kind: 'front' } : asChapter('before the last chapter');
    return section;
  });
}

/** Where nothing else opens a chapter, the text of the book stands below a heading such as "Dramatis personae", or none. */
function withAChapter(sections: readonly ImportSection[]): readonly ImportSection[] {
  if (sections.some(({ kind }) => kind === 'chapter' || kind === 'part')) return sections;
  const most = Math.max(...sections.map(({ kind, words }) => (kind === 'skip' ? 0 : words)));
  return sections.map((section) =>
    section.kind !== 'skip' && section.words === most
      ? { ...section, kind: 'chapter', title: section.headingMd && section.title }
      : section,
  );
}

/** The first chapter that is more than a heading; behind all sections when there is none. */
function firstText(sections: readonly ImportSection[]): number {
  const at = sections.findIndex(({ kind, words }) => kind === 'chapter' && words >= LEAST_WORDS);
  return at < 0 ? sections.length : at;
}

const CONTENTS_WARNING = 'A table of contents was detected and will be skipped (the editor builds its own).';

/** Three or more headings in a row, nearly without text, that come again further on are a table of contents. */
function withoutContentsEntries(given: readonly ImportSection[]): { sections: ImportSection[]; warnings: string[] } {
  const sections = [...given];
  const warnings: string[] = [];
  // The entry "Chapter 1: The Sea" can stand in the text as "CHAPTER ONE" with its title below.
  const headingOf = ({ kind, number, headingText = '' }: ImportSection) =>
    isNumber(number) ? `${kind} ${number}` : headingText.toLowerCase();
  const lastAt = new Map(sections.map((section, at) => [headingOf(section), at]));
  const isEntry = (section: ImportSection) => section.words < 12 && !['skip', 'merge'].includes(section.kind);
  // Among the chapters, headings that come again are the writer's.
  const text = firstText(sections);
  let start = 0;
  while (start < text) {
    let end = start;
    while (end < sections.length && isEntry(sections[end]!)) end++;
    const length = end - start;
    const comesAgain = (section: ImportSection) => {
      const heading = headingOf(section);
      return heading !== '' && lastAt.get(heading)! >= end;
    };
    const repeated = length >= 3 ? sections.slice(start, end).filter(comesAgain) : [];
    if (repeated.length >= 3) {
      for (const section of repeated)
        sections[sections.indexOf(section)] = {
          ...section,
          kind: 'skip',
          note: 'Looks like a table of contents entry',
        };
      warnings.push(CONTENTS_WARNING);
    }
    start = end + 1;
  }
  return { sections, warnings };
}

function checkNumbering(sections: readonly ImportSection[]): { sections: ImportSection[]; warnings: string[] } {
  let isInPart = false;
  let previous: number | undefined;
  let restarts = false;
  const checked = sections.map((section) => {
    if (section.kind === 'part') isInPart = true;
    if (section.kind !== 'chapter' || !isNumber(section.number)) return section;
    const { number } = section;
    const before = previous;
    previous = number;
    if (before === undefined || number === before + 1) return section;
    if (number === 1 && isInPart && before > 1) {
      restarts = true;
      return section;
    }
    return warn(
      section,
      number === before ? `Duplicate chapter number ${number}.` : `Numbering jumps from ${before} to ${number}.`,
    );
  });
  const numbering = restarts ? 'independent' : 'global';
  const first = sections.find(({ kind, number }) => kind === 'chapter' && isNumber(number))?.number ?? 1;
  return {
    sections: checked.map((section) => (section.kind === 'part' ? { ...section, numbering } : section)),
    warnings: [
      ...(first > 1
        ? [`The first chapter has the number ${first} in the file. In the book it will have the number 1.`]
        : []),
      ...(restarts ? ['Chapter numbers restart in each part, so parts were set to independent numbering.'] : []),
    ],
  };
}

function checkLengths(sections: readonly ImportSection[]): ImportSection[] {
  const lengths = sections
    .filter(({ kind }) => kind === 'chapter')
    .map(({ words }) => words)
    .sort((a, b) => a - b);
  const median = lengths[Math.floor(lengths.length / 2)] ?? 0;
  const long = Math.max(8000, median * 3);
  return sections.map((section) => {
    if (section.kind !== 'chapter') return section;
    if (section.words < LEAST_WORDS)
      return warn(section, 'Very short — might be a stray heading rather than a chapter.');
    if (section.words > long) return warn(section, 'Unusually long — it may contain chapters that were not detected.');
    return section;
  });
}

/** A word processor sets its notes below a heading that has no other text. They are not imported. */
const withoutBareNotes = (section: ImportSection): ImportSection =>
  section.kind === 'back' && !section.md && /^(?:end)?notes$/i.test(section.title)
    ? { ...section, kind: 'skip', note: 'A heading for notes, which are not imported' }
    : section;

const checkPartText = (section: ImportSection): ImportSection =>
  section.kind === 'part' && section.words > 0
    ? warn(
        section,
        `This part heading has ${section.words.toLocaleString()} words of text before its first chapter. They will be imported as an unnumbered opening chapter of the part unless you change the type.`,
      )
    : section;
