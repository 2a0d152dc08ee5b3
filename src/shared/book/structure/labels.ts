import { numberToWords } from '../numerals.ts';
import type { BodyEntry, ChapterEntry, ChapterLabel, Manifest, Structure } from '../types.ts';
import { textOf } from '../values.ts';
import { allChapters, allParts } from './tree.ts';

/** A number as labels show it: in words for the style "words", else in digits. */
const formatNumber = (n: number, style?: unknown): string => (style === 'words' ? numberToWords(n) : String(n));

/** How chapters and parts are numbered; a record can be passed as it is. */
export type NumberStyles = Partial<Pick<Manifest, 'chapterNumberStyle' | 'partNumberStyle'>>;

/** The label and number of every chapter and part, by id. */
export function computeLabels(
  m: Partial<Structure>,
  { chapterNumberStyle = 'digits', partNumberStyle = 'words' }: NumberStyles = {},
): Map<string, ChapterLabel> {
  const labels = new Map<string, ChapterLabel>();
  const titled = (entry: BodyEntry): string => textOf(entry.title) || 'Untitled';
  const matter = (kind: 'front' | 'back', label: string) => (chapter: ChapterEntry) =>
    labels.set(chapter.id, { kind, label, heading: titled(chapter) });
  const numbered = (kind: 'part' | 'chapter', entry: BodyEntry, number: number): ChapterLabel => {
    const label =
      kind === 'part'
        ? `Part ${formatNumber(number, partNumberStyle)}`
        : `Chapter ${formatNumber(number, chapterNumberStyle)}`;
    const title = textOf(entry.title);
    return { kind, number, label, heading: title ? `${label}: ${title}` : label };
  };

  let parts = 0;
  const inBook = { chapters: 0 };
  const chapterLabel = (chapter: ChapterEntry, count: { chapters: number }): ChapterLabel =>
    chapter.unnumbered
      ? { kind: 'chapter', number: null, label: '', heading: titled(chapter), unnumbered: true }
      : numbered('chapter', chapter, ++count.chapters);

  (m.front ?? []).forEach(matter('front', 'Front matter'));
  for (const entry of m.body ?? []) {
    if (entry.type !== 'part') {
      labels.set(entry.id, chapterLabel(entry, inBook));
      continue;
    }
    labels.set(entry.id, numbered('part', entry, ++parts));
    const count = entry.numbering === 'independent' ? { chapters: 0 } : inBook;
    for (const chapter of entry.chapters) labels.set(chapter.id, { ...chapterLabel(chapter, count), partId: entry.id });
  }
  (m.back ?? []).forEach(matter('back', 'Back matter'));
  return labels;
}

/** Real examples from the book for the settings of running heads. */
export interface RunningSample {
  part: { label: string; title: string } | null;
  partChapter: string;
  chapter: string;
}

export function runningSample(m: Structure & NumberStyles): RunningSample {
  const labels = computeLabels(m, m);
  const parts = allParts(m);
  const part = parts.find(({ chapters }) => chapters.length > 0) ?? parts[0];
  const sampleOf = (chapters: ChapterEntry[]): string => {
    const sample = chapters.find(({ title }) => textOf(title).trim()) ?? chapters[0];
    return sample ? textOf(sample.title).trim() || (labels.get(sample.id)?.label ?? '') : '';
  };
  return {
    part: part ? { label: labels.get(part.id)?.label ?? '', title: textOf(part.title) } : null,
    partChapter: sampleOf(part?.chapters ?? []),
    chapter: sampleOf(allChapters({ body: m.body }).map(({ chapter }) => chapter)),
  };
}
