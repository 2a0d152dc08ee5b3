import { citationToMd, unescapeCiteText } from '../book/citations.ts';
import { chapterRefs, mdToBlocks } from '../book/markdown/index.ts';
import { noteMarker } from '../book/references/numbering.ts';
import { type ReferencePlan, referencePlan } from '../book/references/settings.ts';
import { allChapters, computeLabels } from '../book/structure/index.ts';
import type { ChapterLabel, ChapterPlace, CitationItem, Manifest, ReferenceNumbering, Run } from '../book/types.ts';
import { textOf } from '../book/values.ts';
import { type RefOutcome, trimEnds } from './apply.ts';
import { type BackNotes, type BookReferences, bookReferences, type ReferenceNote } from './bookReferences.ts';

/** What the notes of one series have in common. */
type Series = Pick<ReferenceNote, 'series' | 'placement' | 'numbering' | 'markers'>;

/**
 * The notes and citations of a book as its exports print them, or null when both are off. No citation engine formats
 * the citations yet: they print as written.
 */
export function prepareReferences(m: Manifest, texts: Readonly<Record<string, string>>): BookReferences | null {
  const plan = referencePlan(m.references);
  if (!plan.citations.on && !plan.notes.on) return null;
  const numbering = new Numbering(allChapters(m));
  const series = seriesOf(plan);

  const outcomes = new Map<string, RefOutcome[]>();
  for (const place of numbering.places) {
    const { id } = place.chapter;
    const refs = chapterRefs(texts[id]).map((ref): RefOutcome => {
      if ('note' in ref) {
        if (!plan.notes.on) return 'drop';
        return { note: numbering.add(place, series.notes, noteParagraphs(ref.note, plan), false), after: '' };
      }
      if (!plan.citations.on) return 'drop';
      const written = asWritten(ref.cite);
      return series.cites
        ? { note: numbering.add(place, series.cites, [[written]], true), after: '.,;:!?' }
        : { runs: [written], after: '' };
    });
    outcomes.set(id, refs);
  }

  const { notes } = numbering;
  return bookReferences({
    plan,
    notes,
    back: backNotes(numbering, plan, computeLabels(m, m)),
    list: null,
    byPage: Array.from(notes.values()).some((note) => note.numbering === 'page'),
    missing: [],
    outcomes,
  });
}

/** The series of the reader's notes, and that of citations where these are notes themselves. */
function seriesOf({ notes, citations, shared }: ReferencePlan): { notes: Series; cites: Series | undefined } {
  const own: Series = { ...notes, series: shared ? 'shared' : 'notes' };
  if (citations.placement === 'text') return { notes: own, cites: undefined };
  const numbering = citations.numbering || 'chapter';
  const { placement, markers } = citations;
  return { notes: own, cites: shared ? own : { series: 'cites', placement, numbering, markers } };
}

/** Numbers the notes of a book, each series from 1 wherever it starts again. */
class Numbering {
  readonly notes = new Map<string, ReferenceNote>();
  readonly places: readonly ChapterPlace[];
  readonly #counts = new Map<string, number>();

  constructor(places: readonly ChapterPlace[]) {
    this.places = places;
  }

  add(place: ChapterPlace, { series, placement, numbering, markers }: Series, paras: Run[][], cite: boolean): string {
    const count = `${series} ${groupOf(place, numbering)}`;
    const n = (this.#counts.get(count) ?? 0) + 1;
    this.#counts.set(count, n);
    const id = `n${this.notes.size + 1}`;
    const chapterId = place.chapter.id;
    const marker = noteMarker(n, markers);
    this.notes.set(id, { id, chapterId, series, placement, numbering, markers, n, marker, cite, paras });
    return id;
  }
}

/** The chapters that count together. Those outside parts count with the others of their section. */
const groupOf = ({ chapter, part, section }: ChapterPlace, numbering: ReferenceNumbering): string => {
  if (numbering === 'book') return '';
  return numbering === 'part' ? (part?.id ?? section) : chapter.id;
};

const asWritten = (items: CitationItem[]): Run => ({ text: unescapeCiteText(citationToMd(items)) });

function noteParagraphs(text: string, { citations }: ReferencePlan): Run[][] {
  return mdToBlocks(text, { refs: citations.on })
    .map(({ runs }) =>
      trimEnds(
        runs.flatMap((run): Run[] => {
          if (run.cite) return [{ ...asWritten(run.cite.items), b: run.b, i: run.i, s: run.s } as Run];
          return run.note || run.text === '' ? [] : [run];
        }),
      ),
    )
    .filter((runs) => runs.length > 0);
}

/** The Notes section: the notes of the back matter, under a heading wherever their numbers start again. */
function backNotes(
  { notes, places }: Numbering,
  { notesTitle }: ReferencePlan,
  labels: ReadonlyMap<string, ChapterLabel>,
): BackNotes | null {
  const placeOf = new Map(places.map((place) => [place.chapter.id, place]));
  const groups: BackNotes['groups'] = [];
  let group: string | undefined;
  for (const note of notes.values()) {
    if (note.placement !== 'back') continue;
    const place = placeOf.get(note.chapterId)!;
    const isByPart = note.numbering === 'part' && place.part !== null;
    const key = note.numbering === 'book' ? 'book' : (isByPart ? place.part : place.chapter)!.id;
    if (key !== group) {
      const headed = isByPart ? place.part! : place.chapter;
      const heading = labels.get(headed.id)?.heading || textOf(headed.title);
      groups.push({ heading: note.numbering === 'book' ? null : heading, notes: [] });
      group = key;
    }
    groups.at(-1)?.notes.push(note.id);
  }
  return groups.length > 0 ? { title: notesTitle, groups } : null;
}
