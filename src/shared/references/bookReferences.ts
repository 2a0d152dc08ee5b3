import type { ReferencePlan } from '../book/references/settings.ts';
import type { Block, NoteMarkers, ReferenceNumbering, ReferencePlacement, Run } from '../book/types.ts';
import { SERIES_PAGE_ID } from '../export/seriesPage.ts';
import { applyOutcomes, type RefOutcome } from './apply.ts';

/** One numbered note of a book, as an export prints it. */
export interface ReferenceNote {
  id: string;
  chapterId: string;
  /** Notes for the reader, notes of citations, or both in one count. */
  series: 'notes' | 'cites' | 'shared';
  placement: ReferencePlacement;
  /** Where the series starts again from 1. */
  numbering: ReferenceNumbering;
  markers: NoteMarkers;
  /** Its number in its series, from 1, and that number as its markers write it. */
  n: number;
  marker: string;
  /** The note of a citation. */
  cite: boolean;
  paras: Run[][];
}

/** The Notes section of the back matter. */
export interface BackNotes {
  title: string;
  /** Note ids in order; a heading where the numbers start again. */
  groups: { heading: string | null; notes: string[] }[];
}

export interface SourceList {
  title: string;
  numbered: boolean;
  /** A label is an entry's number as printed, empty in a list without numbers. */
  groups: { heading: string | null; entries: { label: string; runs: Run[] }[] }[];
}

/** A book's notes and citations as an export prints them; plain data, which goes from thread to thread. */
export interface ReferenceData {
  plan: ReferencePlan;
  /** In the order of the book. */
  notes: Map<string, ReferenceNote>;
  back: BackNotes | null;
  list: SourceList | null;
  /** Some notes are numbered again on each page. */
  byPage: boolean;
  /** The keys of citations whose sources are not in the book's list. */
  missing: string[];
  /** What the notes and citations of each chapter become, in text order. */
  outcomes: Map<string, RefOutcome[]>;
}

export interface BookReferences extends ReferenceData {
  /** Turns a chapter's notes and citations into what prints at their place; changes the blocks it is given. */
  apply(chapterId: string, blocks: Block[], markerOf?: (noteId: string) => string | undefined): Block[];
}

/** Puts `apply` on what was prepared, here or on another thread. */
export const bookReferences = (data: ReferenceData): BookReferences => ({
  ...data,
  apply: (chapterId, blocks, markerOf) =>
    applyOutcomes(
      blocks,
      data.outcomes.get(chapterId) ?? [],
      (id) => markerOf?.(id) ?? data.notes.get(id)?.marker ?? '?',
    ),
});

/** Without `apply`, which cannot go to another thread. */
export function referenceData({ apply, ...data }: BookReferences): ReferenceData {
  return data;
}

/** The back matter with the Notes section and the list of sources where the book's settings put them. */
export function withReferenceSections<Section extends { id: string }>(
  back: readonly Section[],
  refs: BookReferences | null | undefined,
  make: { notes(notes: BackNotes): Section; sources(list: SourceList): Section },
): Section[] {
  if (!refs) return [...back];
  const made = [...(refs.back ? [make.notes(refs.back)] : []), ...(refs.list ? [make.sources(refs.list)] : [])];
  const { place, after } = refs.plan;
  // The page about the series, where there is one, stays the last of the book.
  const end = back.length - (back.at(-1)?.id === SERIES_PAGE_ID ? 1 : 0);
  const at = place === 'end' ? end : place === 'after' ? back.findIndex(({ id }) => id === after) + 1 : 0;
  return back.toSpliced(at, 0, ...made);
}
