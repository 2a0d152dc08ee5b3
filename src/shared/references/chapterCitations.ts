import type { ChapterRef } from '../book/markdown/index.ts';
import type { CitationItem, Source } from '../book/types.ts';
import type { CitationEngine } from './citationEngine.ts';
import { type CitationRequest, formatCitations } from './formatCitations.ts';
import { htmlText } from './html.ts';
import type { ChapterCitations, CitationContext, FormattedCitation, NoteStart } from './types.ts';

/** All citations, those in notes included, in text order. */
export const citationsIn = (refs: readonly ChapterRef[]): CitationItem[][] =>
  refs.flatMap((ref) => ('cite' in ref ? [ref.cite] : ref.cites));

const formatted = (html: string | null): FormattedCitation | null =>
  html === null ? null : { text: htmlText(html), html, sup: /^\s*<sup>/i.test(html) };

/** Puts the texts of a flat list of citations back where the chapter has them. */
function inPlace<Cite>(
  refs: readonly ChapterRef[],
  next: () => string | null,
  inText: (html: string | null) => Cite | null,
): ChapterCitations<Cite> {
  const result: ChapterCitations<Cite> = { cites: [], notes: [] };
  for (const ref of refs) {
    if ('cite' in ref) result.cites.push(inText(next()));
    else result.notes.push(ref.cites.map(next));
  }
  return result;
}

/** The citations of chapters, in reading order, for a format that has them in the text. All are formatted together. */
export function inTextCitations(
  engine: CitationEngine,
  sources: readonly Source[],
  chapters: readonly (readonly ChapterRef[])[],
): ChapterCitations[] {
  engine.setSources(sources);
  const requests = citationsIn(chapters.flat()).map((items) => ({ items, noteIndex: 0 }));
  const texts = formatCitations(engine, requests).values();
  return chapters.map((refs) => inPlace(refs, () => texts.next().value ?? null, formatted));
}

/** The citations of one chapter, formatted together with those of the chapters before and after it. */
export const citationMarkers = (
  engine: CitationEngine,
  sources: readonly Source[],
  { before, refs, after }: CitationContext,
): ChapterCitations => inTextCitations(engine, sources, [...before, refs, ...after])[before.length]!;

/** The citations of one chapter in a note format. A source's first citation in the chapter is the full one. */
export function citationNotes(
  engine: CitationEngine,
  sources: readonly Source[],
  refs: readonly ChapterRef[],
  { shared = false, noteStart = 0, citeStart = 0 }: NoteStart = {},
): ChapterCitations<string> {
  engine.setSources(sources);
  let notes = noteStart;
  let cites = citeStart;
  const requests = refs.flatMap((ref): CitationRequest[] => {
    if ('cite' in ref) return [{ items: ref.cite, noteIndex: shared ? ++notes : ++cites }];
    notes += 1;
    return ref.cites.map((items) => ({ items, noteIndex: notes }));
  });
  const texts = formatCitations(engine, requests).values();
  return inPlace(
    refs,
    () => texts.next().value ?? null,
    (html) => html,
  );
}
