import type { ChapterRef } from '../../../shared/book/markdown/index.ts';
import { chaptersAround, chaptersBefore, notesBefore } from '../../../shared/book/references/numbering.ts';
import type { ReferencePlan } from '../../../shared/book/references/settings.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import type { RefsByChapter } from './bookCitations.ts';

/** Where the references of one chapter stand among those of its book. */
export interface ChapterPlace {
  /** The notes before the chapter in its series, and the notes of citations where these have one of their own. */
  noteOffset: number;
  citeOffset: number;
  /** The references that a citation in the text is formatted among. */
  citeContext: { before: readonly (readonly ChapterRef[])[]; after: readonly (readonly ChapterRef[])[] };
}

export function chapterPlace(
  manifest: Manifest,
  chapterId: string,
  { notes, citations, shared }: ReferencePlan,
  refs: RefsByChapter,
): ChapterPlace {
  const before = (numbering: string, counts: (ref: ChapterRef) => boolean) => {
    const chapters = chaptersBefore(manifest, chapterId, numbering);
    const numbers = chapters.map((id) => [id, (refs[id] ?? []).filter(counts).length] as const);
    return notesBefore(manifest, chapterId, numbering, Object.fromEntries(numbers));
  };
  const refsOf = (ids: readonly string[]) => ids.map((id) => refs[id] ?? []);
  const context = (): ChapterPlace['citeContext'] => {
    if (citations.group === 'numeric')
      return { before: refsOf(chaptersBefore(manifest, chapterId, citations.numbering)), after: [] };
    if (citations.group === 'note') return { before: [], after: [] };
    const around = chaptersAround(manifest, chapterId);
    return { before: refsOf(around.before), after: refsOf(around.after) };
  };
  return {
    noteOffset: before(notes.numbering, (ref) => shared || 'note' in ref),
    citeOffset: citations.group === 'note' && !shared ? before(citations.numbering, (ref) => 'cite' in ref) : 0,
    citeContext: context(),
  };
}
