import { type ReferencePlan, referencePlan } from '../../shared/book/references/index.ts';
import type { BackPlace, ReferenceNumbering, ReferenceSettings } from '../../shared/book/types.ts';
import { countOf } from '../app/format.ts';

/** A section of the book's back matter. */
export interface BackSection {
  id: string;
  title: string;
}

/** A choice of where numbers start again; `allowPage` as `NoteNumberingSelect` has it. */
interface NumberingChoice {
  value: ReferenceNumbering;
  allowPage?: boolean;
}

/** What the settings offer to choose, and what of it is in force. */
export interface ReferenceChoices {
  plan: ReferencePlan;
  /** Citations become notes, so they have a place to choose. */
  areCitationsNotes: boolean;
  /** None where citations are not numbered, or are numbered with the notes. */
  citationNumbering?: NumberingChoice;
  /** What the list of sources is grouped by, to match its numbers. */
  sourcesGroupedBy?: 'part' | 'chapter';
  noteNumbering: NumberingChoice;
  /** There will be a Notes section in the back matter. */
  hasNotesSection: boolean;
  /** There will be anything in the back matter that needs a place. */
  usesBackMatter: boolean;
  place: BackPlace;
  /** The section that it follows; empty unless `place` is "after". */
  after: string;
}

export function referenceChoices(settings: ReferenceSettings, back: readonly BackSection[]): ReferenceChoices {
  const plan = referencePlan(settings);
  const { citations, notes, shared } = plan;
  const areCitationsNotes = citations.group === 'note';
  const isGrouped = citations.group === 'numeric' && citations.numbering !== 'book';
  const hasNotesSection = (notes.on && notes.placement === 'back') || (citations.on && citations.placement === 'back');
  const place = plan.place === 'after' && !back.length ? 'start' : plan.place;
  return {
    plan,
    areCitationsNotes,
    ...(citations.numbering &&
      !shared && {
        citationNumbering: {
          value: citations.numbering,
          ...(areCitationsNotes && { allowPage: citations.placement === 'bottom' }),
        },
      }),
    ...(isGrouped && { sourcesGroupedBy: citations.numbering === 'part' ? 'part' : 'chapter' }),
    noteNumbering: { value: notes.numbering, allowPage: notes.placement === 'bottom' },
    hasNotesSection,
    usesBackMatter: hasNotesSection || (citations.on && citations.list),
    place,
    after: place === 'after' ? sectionAfter(settings.after, back) : '',
  };
}

/** The section that the Notes section and the list of sources follow: the stored one, else the first. */
const sectionAfter = (id: string, back: readonly BackSection[]): string =>
  (back.find((section) => section.id === id) ?? back[0])?.id ?? '';

/** What choosing a place sends. */
export const placePatch = (place: BackPlace, after: string, back: readonly BackSection[]) => ({
  place,
  after: place === 'after' ? sectionAfter(after, back) : '',
});

/** What the writer should know of citations or notes that exports leave out; empty when there are none. */
export const leftOutText = (count: number | undefined, noun: 'citation' | 'note'): string =>
  count
    ? `This book has ${countOf(count, noun)} in its chapters. They stay there, but exports leave them out while this is off.`
    : '';
