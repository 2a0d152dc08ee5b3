import type { Block, BookNotes, ChapterEntry, ChapterLabel, Manifest, PdfOptions } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import { ownToc, printedBlocks, printedHeading } from '../../../shared/export/printedChapter.ts';
import {
  type BackNotes,
  type BookReferences,
  type SourceList,
  withReferenceSections,
} from '../../../shared/references/bookReferences.ts';
import type { PartInfo } from '../pages.ts';

interface MatterSection {
  id: string;
  title: string;
  blocks: Block[];
  /** The chapter's own word on whether the contents list it. */
  toc?: boolean;
}

export interface ChapterSection extends MatterSection {
  kind: 'chapter';
  /** Such as "Chapter 1"; empty for an unnumbered chapter. */
  label: string;
  /** Label and title as the contents list them; empty for a chapter without either. */
  heading: string;
  /** The heading of the part that holds the chapter. */
  part?: string;
  partInfo?: PartInfo;
}

export type FrontSection = MatterSection & { kind: 'dedication' | 'front'; seriesPage?: true };
export type BackSection = MatterSection & { kind: 'back' };
type NotesSection = { kind: 'notes'; id: '__notes'; title: string; data: BackNotes };
type SourcesSection = { kind: 'sources'; id: '__sources'; title: string; data: SourceList };

/** One entry of what a print PDF consists of, in printing order. */
export type PrintSection =
  | FrontSection
  | { kind: 'toc' }
  | { kind: 'part'; id: string; label: string; title: string; heading: string }
  | ChapterSection
  | BackSection
  | NotesSection
  | SourcesSection;

/** Chapters by their title alone: front matter that stands on a page of its own without a heading. */
const isDedication = (title: string): boolean => /^(dedication|epigraph)$/i.test(title.trim());

/** A book as the list of what it prints. */
export function sections(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  o: PdfOptions,
  labels: ReadonlyMap<string, ChapterLabel>,
  notes?: BookNotes | undefined,
  refs?: BookReferences | null | undefined,
  markerOf?: ((noteId: string) => string | undefined) | undefined,
): PrintSection[] {
  const matter = (chapter: ChapterEntry): MatterSection => ({
    id: chapter.id,
    title: textOf(chapter.title),
    blocks: printedBlocks(texts, chapter.id, { notes, refs, markerOf }),
    ...ownToc(chapter),
  });

  const front = m.front.map((chapter): FrontSection => {
    const section = matter(chapter);
    const kind = isDedication(section.title) ? 'dedication' : 'front';
    return chapter.seriesPage ? { ...section, kind, seriesPage: true } : { ...section, kind };
  });
  // The contents follow the pages that open the book and precede everything that is read.
  const opening = front.findIndex((section) => section.kind !== 'dedication' && !section.seriesPage);
  const contentsAt = opening < 0 ? front.length : opening;

  const chapterSection = (chapter: ChapterEntry): ChapterSection => {
    const label = labels.get(chapter.id);
    return { ...matter(chapter), kind: 'chapter', label: label?.label ?? '', heading: printedHeading(chapter, label) };
  };
  const body = m.body.flatMap((entry): PrintSection[] => {
    if (entry.type !== 'part') return [chapterSection(entry)];
    const { label = '', heading = '' } = labels.get(entry.id) ?? {};
    const title = textOf(entry.title);
    const inPart = { part: heading, partInfo: { label, title } };
    return [
      { kind: 'part', id: entry.id, label, title, heading },
      ...entry.chapters.map((chapter) => ({ ...chapterSection(chapter), ...inPart })),
    ];
  });

  const back = withReferenceSections<BackSection | NotesSection | SourcesSection>(
    m.back.map((chapter) => ({ ...matter(chapter), kind: 'back' })),
    refs,
    {
      notes: (data) => ({ kind: 'notes', id: '__notes', title: data.title, data }),
      sources: (data) => ({ kind: 'sources', id: '__sources', title: data.title, data }),
    },
  );
  const contents: PrintSection[] = o.toc ? [{ kind: 'toc' }] : [];
  return [...front.slice(0, contentsAt), ...contents, ...front.slice(contentsAt), ...body, ...back];
}
