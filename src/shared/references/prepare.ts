import { citationKeys } from '../book/citations.ts';
import { bookLanguage } from '../book/languages.ts';
import { type ChapterRef, chapterRefs } from '../book/markdown/index.ts';
import { referencePlan } from '../book/references/settings.ts';
import { allChapters, computeLabels } from '../book/structure/index.ts';
import type { CitationItem, Manifest, Source } from '../book/types.ts';
import type { RefOutcome } from './apply.ts';
import { type BookReferences, bookReferences } from './bookReferences.ts';
import { citationNotes } from './chapterCitations.ts';
import type { CitationEngine } from './citationEngine.ts';
import { formatInText, listOfNotes } from './formatBook.ts';
import { htmlRuns } from './html.ts';
import { backNotes, Numbering, seriesOf } from './numbering.ts';
import { citationNote, type Formatted, missingRun, noteParagraphs, writtenRun } from './printedNotes.ts';
import { printedRefs } from './printedRefs.ts';
import { sourcesIn } from './sourceLanguage.ts';
import type { FormattedCitation } from './types.ts';

/** The punctuation that moves before the marker of a citation's note, and before a superscript number. */
const BEFORE_NOTE = '.,;:!?';
const BEFORE_NUMBER = '.,';

/**
 * The notes and citations of a book as its exports print them, or null when both are off. Without an engine, citations
 * print as written.
 */
export function prepareReferences(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  { sources: given = [], engine }: { sources?: readonly Source[]; engine?: CitationEngine | null } = {},
): BookReferences | null {
  const plan = referencePlan(m.references);
  const { citations, notes, shared } = plan;
  if (!citations.on && !notes.on) return null;

  const sources = sourcesIn(bookLanguage(m), given);
  const labels = computeLabels(m, m);
  const places = allChapters(m);
  const chapters = places.map((place) => ({ place, refs: printedRefs(chapterRefs(texts[place.chapter.id]), plan) }));
  const series = seriesOf(plan);
  const formats = citations.on && engine ? engine : undefined;
  const inText = formats && !series.cites ? formatInText(formats, sources, chapters, plan, labels) : undefined;

  const numbering = new Numbering();
  const missing = new Set<string>();
  const noteMissing = (items: readonly CitationItem[], formatted: unknown): void => {
    if (formatted === null) for (const key of citationKeys(items)) missing.add(key);
  };
  const outcomes = new Map<string, RefOutcome[]>();
  for (const { place, refs } of chapters) {
    const { id } = place.chapter;
    const noteStart = notes.on ? numbering.before(place, series.notes) : 0;
    const citeStart = series.cites ? numbering.before(place, series.cites) : 0;
    const inNotes =
      formats && series.cites ? citationNotes(formats, sources, refs, { shared, noteStart, citeStart }) : undefined;
    const cited = inText?.chapters.get(id);
    const citesOfNotes = (inNotes ?? cited)?.notes.values();
    const notesOfCites = inNotes?.cites.values();
    const textsOfCites = cited?.cites.values();

    const outcomeOf = (ref: ChapterRef): RefOutcome => {
      if ('note' in ref) {
        const cites = citesOfNotes?.next().value ?? [];
        if (!notes.on) return 'drop';
        for (const [at, items] of ref.cites.entries()) noteMissing(items, cites[at]);
        return {
          note: numbering.add(place, series.notes, noteParagraphs(ref.note, cites, citations.on), false),
          after: '',
        };
      }
      if (!citations.on) return 'drop';
      if (!series.cites) {
        const formatted = textsOfCites?.next().value;
        noteMissing(ref.cite, formatted);
        return inTextOutcome(ref.cite, formatted);
      }
      const html: Formatted = notesOfCites?.next().value;
      noteMissing(ref.cite, html);
      return { note: numbering.add(place, series.cites, citationNote(ref.cite, html), true), after: BEFORE_NOTE };
    };
    outcomes.set(id, refs.map(outcomeOf));
  }

  const groups = inText?.list ?? (formats && citations.list ? listOfNotes(formats, sources, chapters) : []);
  const numbered = citations.group === 'numeric';
  return bookReferences({
    plan,
    notes: numbering.notes,
    back: backNotes(numbering.notes, places, plan.notesTitle, labels),
    list: groups.length > 0 ? { title: citations.listTitle, numbered, groups } : null,
    byPage: Array.from(numbering.notes.values()).some((note) => note.numbering === 'page'),
    missing: [...missing],
    outcomes,
  });
}

/** A citation in the text: as formatted, as written without an engine, or its keys when it has no source. */
function inTextOutcome(items: readonly CitationItem[], formatted: FormattedCitation | null | undefined): RefOutcome {
  if (formatted === undefined) return { runs: [writtenRun(items)], after: '' };
  if (formatted === null) return { runs: [{ ...missingRun(items), text: `(${missingRun(items).text})` }], after: '' };
  if (!formatted.text) return 'drop';
  return { runs: htmlRuns(formatted.html), after: formatted.sup ? BEFORE_NUMBER : '' };
}
