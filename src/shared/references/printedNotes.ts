import { citationKeys, citationToMd, unescapeCiteText } from '../book/citations.ts';
import { mdToBlocks } from '../book/markdown/index.ts';
import type { CitationItem, Run, TextRun } from '../book/types.ts';
import { trimEnds } from './apply.ts';
import { capitalFirstHtml, htmlRuns } from './html.ts';

/** A formatted citation: null when none of its sources is in the book's list, undefined without an engine. */
export type Formatted = string | null | undefined;

/** A citation as the chapter has it. */
export const writtenRun = (items: readonly CitationItem[]): TextRun => ({
  text: unescapeCiteText(citationToMd(items)),
});

/** What prints for a citation without sources, so that nobody overlooks it. */
export const missingRun = (items: readonly CitationItem[]): TextRun => ({
  text: `${citationKeys(items).join('; ')}?`,
  b: true,
});

/** The note that a citation becomes. */
export function citationNote(items: readonly CitationItem[], html: Formatted): Run[][] {
  if (html === undefined) return [[writtenRun(items)]];
  return [html === null ? [missingRun(items)] : trimEnds(htmlRuns(capitalFirstHtml(html)))];
}

/** The paragraphs of a note for the reader; `cites` are its citations, which are left out without `withCitations`. */
export function noteParagraphs(text: string, cites: readonly Formatted[], withCitations: boolean): Run[][] {
  const formatted = cites.values();
  return mdToBlocks(text, { refs: withCitations })
    .map(({ runs }) => trimEnds(noteRuns(runs, formatted)))
    .filter((runs) => runs.length > 0);
}

function noteRuns(runs: readonly Run[], cites: Iterator<Formatted>): Run[] {
  const made: Run[] = [];
  for (const [at, run] of runs.entries()) {
    if (run.note || run.text === '') continue;
    if (!run.cite) {
      made.push(run);
      continue;
    }
    const { b, i, s } = run;
    const marks = { ...(b && { b }), ...(i && { i }), ...(s && { s }) };
    const html: Formatted = cites.next().value;
    if (typeof html === 'string') {
      const next = runs[at + 1]?.text ?? '';
      made.push(
        ...htmlRuns(goesOn(next) ? html.replace(FULL_STOP, '') : html, run).map((one) => ({ ...one, ...(s && { s }) })),
      );
    } else made.push({ ...marks, ...(html === null ? missingRun(run.cite.items) : writtenRun(run.cite.items)) });
  }
  return made;
}

/** The full stop at the end of formatted HTML. */
const FULL_STOP = /\.(?=(?:\s|<\/[^>]*>)*$)/;

/** Whether the sentence goes on after a citation, whose own full stop would then stand in the middle of it. */
const goesOn = (next: string): boolean => /^(?:[.,;:!?)\]]|\s+\p{Ll})/u.test(next);
