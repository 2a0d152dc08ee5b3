import type { Node as PmNode } from '@tiptap/pm/model';
import type { ReferencePlan } from '../../../shared/book/references/settings.ts';
import type { CitationItem, Source } from '../../../shared/book/types.ts';
import { capitalFirstHtml } from '../../../shared/references/html.ts';
import { printedRefs } from '../../../shared/references/printedRefs.ts';
import type { ChapterCitations, FormattedCitation } from '../../../shared/references/types.ts';
import { citationEngine, citationEntries, citationMarkers, citationNotes } from '../../references/citationEngine.ts';
import { documentRefs } from '../../references/documentRefs.ts';
import type { ChapterPlace } from './chapterPlace.ts';
import { citeRefsIn, noteRefsIn, type PlacedNode } from './referenceNumbers.ts';

/** What the citations of an open chapter are formatted from. */
export interface ToFormat {
  doc: PmNode;
  plan: ReferencePlan;
  /** The book's language. */
  lang: string;
  sources: readonly Source[];
  place: ChapterPlace;
}

/** Makes the processor ready, so that the first citation need not wait for it. */
export const warmUp = ({ plan, lang }: Pick<ToFormat, 'plan' | 'lang'>): Promise<unknown> =>
  citationEngine(plan.format.id, lang);

/** The chapter's citations in the text, for a format that has them there. */
export async function formatLabels(
  { doc, plan, lang, sources, place }: ToFormat,
  signal?: AbortSignal,
): Promise<ChapterCitations<FormattedCitation>> {
  const engine = await citationEngine(plan.format.id, lang);
  const printed = (chapters: ChapterPlace['citeContext']['before']) => chapters.map((refs) => printedRefs(refs, plan));
  const { before, after } = place.citeContext;
  const refs = printedRefs(documentRefs(doc), plan);
  return citationMarkers(engine, sources, { before: printed(before), refs, after: printed(after) }, signal);
}

/** The chapter's citations as HTML, in the text or in notes as the format has them. */
async function formatChapter(chapter: ToFormat) {
  const { doc, plan, lang, sources, place } = chapter;
  if (plan.format.group !== 'note') {
    const citations = await formatLabels(chapter);
    return { citations, cites: citations.cites.map((cite) => cite?.html ?? null) };
  }
  const citations = await citationNotes(
    await citationEngine(plan.format.id, lang),
    sources,
    printedRefs(documentRefs(doc), plan),
    { shared: plan.shared, noteStart: place.noteOffset, citeStart: place.citeOffset },
  );
  return { citations, cites: citations.cites.map((html) => html && capitalFirstHtml(html)) };
}

const placeAmong = (nodes: readonly PlacedNode[], pos: number): number => nodes.findIndex((node) => node.pos === pos);

/** The HTML of the citations inside one note, in their order: null for those without a source. */
export async function citationsOfNote(chapter: ToFormat, pos: number): Promise<readonly (string | null)[]> {
  const { citations } = await formatChapter(chapter);
  return citations.notes[placeAmong(noteRefsIn(chapter.doc), pos)] ?? [];
}

export interface ShownCitation {
  /** Null when none of its sources is in the book's list. */
  html: string | null;
  /** Its entries in the list of sources. */
  entries: readonly string[];
}

export async function citationAt(chapter: ToFormat, pos: number): Promise<ShownCitation> {
  const { citations, cites } = await formatChapter(chapter);
  const html = cites[placeAmong(citeRefsIn(chapter.doc), pos)] ?? null;
  const items: CitationItem[] = chapter.doc.nodeAt(pos)!.attrs.items;
  return { html, entries: html === null ? [] : await citationEntries(citations, items) };
}
