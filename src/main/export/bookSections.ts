import { computeLabels } from '../../shared/book/structure/index.ts';
import type { Block, BookNotes, ChapterEntry, Manifest } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import { ownToc, printedBlocks, printedHeading } from '../../shared/export/printedChapter.ts';
import {
  type BackNotes,
  type BookReferences,
  type SourceList,
  withReferenceSections,
} from '../../shared/references/bookReferences.ts';

/** The blocks of a section, each with whether a paragraph there begins a text. A picture before it changes nothing. */
export function* withFirstParagraphs(blocks: readonly Block[]): Generator<[block: Block, isFirst: boolean]> {
  let isFirst = true;
  for (const block of blocks) {
    yield [block, isFirst];
    if (block.type !== 'figure') isFirst = block.type === 'pagebreak' || block.type === 'h';
  }
}

interface SectionBase {
  /** The chapter's or part's. */
  id: string;
  /** For a part its own id, for a chapter that of the part that holds it. */
  part: string | null;
  area: 'front' | 'body' | 'back';
  /** Whether a list of contents has the section; absent where that goes by its kind. */
  toc?: boolean;
  /** Empty for none. */
  heading: string;
  /** The chapter's text; a section without one has no blocks. */
  blocks: Block[];
}

export type BookSection =
  | (SectionBase & { kind: 'front' | 'part' | 'chapter' | 'back'; data?: undefined })
  | (SectionBase & { kind: 'notes'; data: BackNotes })
  | (SectionBase & { kind: 'sources'; data: SourceList });

/**
 * A book as the list that every export but the print PDF writes down: all but its title page and copyright page. Without
 * `notes` the writer's comments are left out, without `refs` notes and citations are.
 */
export function bookSections(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  notes: BookNotes | null = null,
  refs: BookReferences | null = null,
): BookSection[] {
  const labels = computeLabels(m, m);
  const chapterText = (chapter: ChapterEntry) => ({
    id: chapter.id,
    ...ownToc(chapter),
    blocks: printedBlocks(texts, chapter.id, { notes, refs }),
  });
  const matter = (area: 'front' | 'back') => (chapter: ChapterEntry) => {
    const title = textOf(chapter.title);
    return { kind: area, area, part: null, heading: title.trim() && title, ...chapterText(chapter) };
  };
  const body = (part: string | null) => (chapter: ChapterEntry) => {
    const heading = printedHeading(chapter, labels.get(chapter.id));
    return { kind: 'chapter' as const, area: 'body' as const, part, heading, ...chapterText(chapter) };
  };

  const back = withReferenceSections<BookSection>(m.back.map(matter('back')), refs, {
    notes: (data) => ({ kind: 'notes', id: '__notes', ...referenceSection(data), data }),
    sources: (data) => ({ kind: 'sources', id: '__sources', ...referenceSection(data), data }),
  });
  return [
    ...m.front.map(matter('front')),
    ...m.body.flatMap((entry): BookSection[] => {
      if (entry.type !== 'part') return [body(null)(entry)];
      const { id } = entry;
      const heading = labels.get(id)?.heading ?? '';
      return [{ kind: 'part', id, part: id, area: 'body', heading, blocks: [] }, ...entry.chapters.map(body(id))];
    }),
    ...back,
  ];
}

const referenceSection = ({ title }: { title: string }) => ({
  part: null,
  area: 'back' as const,
  heading: title,
  blocks: [],
});
