import { noteMarker } from '../book/references/numbering.ts';
import type { ReferencePlan } from '../book/references/settings.ts';
import type { ChapterLabel, ChapterPlace, ReferenceNumbering, Run } from '../book/types.ts';
import { textOf } from '../book/values.ts';
import type { BackNotes, ReferenceNote } from './bookReferences.ts';

/** What the notes of one series have in common. */
export type Series = Pick<ReferenceNote, 'series' | 'placement' | 'numbering' | 'markers'>;

/** The series of the reader's notes, and that of citations where these are notes themselves. */
export function seriesOf({ notes, citations, shared }: ReferencePlan): { notes: Series; cites: Series | undefined } {
  const own: Series = { ...notes, series: shared ? 'shared' : 'notes' };
  if (citations.placement === 'text') return { notes: own, cites: undefined };
  const numbering = citations.numbering || 'chapter';
  const { placement, markers } = citations;
  return { notes: own, cites: shared ? own : { series: 'cites', placement, numbering, markers } };
}

/** The chapters that count together. Those outside parts count with the others of their section. */
export const groupOf = ({ chapter, part, section }: ChapterPlace, numbering: ReferenceNumbering | ''): string => {
  if (!numbering || numbering === 'book') return '';
  return numbering === 'part' ? (part?.id ?? section) : chapter.id;
};

/** What stands over the notes or sources of chapters that count together. */
export function groupHeading(
  { chapter, part }: ChapterPlace,
  numbering: ReferenceNumbering | '',
  labels: ReadonlyMap<string, ChapterLabel>,
): string {
  const headed = numbering === 'part' && part ? part : chapter;
  return labels.get(headed.id)?.heading || textOf(headed.title);
}

/** Numbers the notes of a book, each series from 1 wherever it starts again. */
export class Numbering {
  readonly notes = new Map<string, ReferenceNote>();
  readonly #counts = new Map<string, number>();

  /** How many notes of a series stand before the next one of a chapter. */
  before(place: ChapterPlace, { series, numbering }: Series): number {
    return this.#counts.get(`${series} ${groupOf(place, numbering)}`) ?? 0;
  }

  /** Adds a note, and answers its id. */
  add(place: ChapterPlace, { series, placement, numbering, markers }: Series, paras: Run[][], cite: boolean): string {
    const n = this.before(place, { series, placement, numbering, markers }) + 1;
    this.#counts.set(`${series} ${groupOf(place, numbering)}`, n);
    const id = `n${this.notes.size + 1}`;
    const chapterId = place.chapter.id;
    const marker = noteMarker(n, markers);
    this.notes.set(id, { id, chapterId, series, placement, numbering, markers, n, marker, cite, paras });
    return id;
  }
}

/** The Notes section: the notes of the back matter, under a heading wherever their numbers start again. */
export function backNotes(
  notes: ReadonlyMap<string, ReferenceNote>,
  places: readonly ChapterPlace[],
  title: string,
  labels: ReadonlyMap<string, ChapterLabel>,
): BackNotes | null {
  const placeOf = new Map(places.map((place) => [place.chapter.id, place]));
  const groups: BackNotes['groups'] = [];
  let group: string | undefined;
  for (const { id, chapterId, placement, numbering } of notes.values()) {
    if (placement !== 'back') continue;
    const place = placeOf.get(chapterId)!;
    const key = numbering === 'book' ? 'book' : (numbering === 'part' && place.part?.id) || chapterId;
    if (key !== group) {
      groups.push({ heading: numbering === 'book' ? null : groupHeading(place, numbering, labels), notes: [] });
      group = key;
    }
    groups.at(-1)!.notes.push(id);
  }
  return groups.length > 0 ? { title, groups } : null;
}
