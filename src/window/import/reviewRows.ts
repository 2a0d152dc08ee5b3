import type { ImportSection } from '../../shared/import/types.ts';
import { countOf } from '../app/format.ts';

/** A section of the manuscript as the writer corrects it. */
export type ReviewRow = ImportSection & Required<Pick<ImportSection, 'numbering'>>;

/** What a section can be imported as. */
export const IMPORT_KINDS = [
  { id: 'chapter', label: 'Chapter' },
  { id: 'unnumbered', label: 'Chapter, not numbered' },
  { id: 'part', label: 'Part heading' },
  { id: 'front', label: 'Front matter' },
  { id: 'back', label: 'Back matter' },
  { id: 'merge', label: 'Merge into previous' },
  { id: 'skip', label: 'Skip (don’t import)' },
] as const;
export type ImportKind = (typeof IMPORT_KINDS)[number]['id'];

export const kindOf = ({ kind, noNumber }: ReviewRow): ImportKind =>
  kind === 'chapter' && noNumber ? 'unnumbered' : kind;

export function withKind({ noNumber: _, ...row }: ReviewRow, kind: ImportKind): ReviewRow {
  return kind === 'unnumbered' ? { ...row, kind: 'chapter', noNumber: true } : { ...row, kind };
}

const LABELS = { front: 'Front matter', back: 'Back matter', merge: '↑ merged', skip: '—' };

/** What each section will be in the book: "Part 1", "Chapter 3". */
export function sectionLabels(rows: readonly ReviewRow[]): string[] {
  let [part, chapter, chapterInPart] = [0, 0, 0];
  let isRestarting = false;
  return rows.map(({ kind, noNumber, numbering }) => {
    if (kind === 'part') {
      chapterInPart = 0;
      isRestarting = numbering === 'independent';
      return `Part ${++part}`;
    }
    if (kind !== 'chapter') return LABELS[kind];
    if (noNumber) return 'Not numbered';
    return `Chapter ${isRestarting ? ++chapterInPart : ++chapter}`;
  });
}

type SectionCounts = Record<'chapter' | 'front' | 'back' | 'part', number>;

export function countSections(rows: readonly ReviewRow[]): SectionCounts {
  const counts = { chapter: 0, front: 0, back: 0, part: 0 };
  for (const { kind } of rows) if (kind !== 'merge' && kind !== 'skip') counts[kind]++;
  return counts;
}

/** How many sections of text the book will have. */
export function importedCount(rows: readonly ReviewRow[]): number {
  const { chapter, front, back } = countSections(rows);
  return chapter + front + back;
}

export function summaryText(words: number, { chapter, front, back, part }: SectionCounts): string {
  const parts = part ? ` in ${countOf(part, 'part')}` : '';
  const around = `${front ? ` · ${front} front` : ''}${back ? ` · ${back} back` : ''}`;
  return `${countOf(words, 'word')} · ${countOf(chapter, 'chapter')}${parts}${around}`;
}
