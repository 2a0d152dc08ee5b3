import type { ChapterRef } from '../../shared/book/markdown/index.ts';
import { cslLocale, formatOf } from '../../shared/book/references/formats.ts';
import type { CitationItem, Source } from '../../shared/book/types.ts';
import { sourcesIn } from '../../shared/references/sourceLanguage.ts';
import type {
  ChapterCitations,
  CitationContext,
  FormattedCitation,
  NoteStart,
  OneCitation,
} from '../../shared/references/types.ts';
import { ipcInvoke } from '../app/request.ts';
import type { ChapterRequest } from './jobs.ts';
import { type CitationEngine, make, onThread } from './thread.ts';

export type { CitationEngine } from './thread.ts';

const engines = new Map<string, Promise<CitationEngine>>();

/** The engine of a reference format and a book's language. It is made once; after a failure the next use tries again. */
export function citationEngine(format: string, lang: string): Promise<CitationEngine> {
  const key = `${formatOf(format).id}|${lang}`;
  const known = engines.get(key);
  if (known) return known;
  const made = ipcInvoke('references:style', format, lang).then(async (style) => {
    // Books of several languages share a processor.
    const name = `${formatOf(format).id}|${cslLocale(lang)}`;
    const engine = { name, lang, note: formatOf(format).group === 'note', style };
    await make(engine);
    return engine;
  });
  engines.set(key, made);
  made.catch(() => engines.delete(key));
  return made;
}

/** What a chapter's citations were formatted from. */
interface Formatting {
  engine: CitationEngine;
  sources: readonly Source[];
  request: string;
}

/** The last chapter's citations: its labels and its pop-overs ask for the same. */
let kept: (Formatting & { answer: Promise<ChapterCitations<unknown>>; signal: AbortSignal | undefined }) | undefined;
const formattingOf = new WeakMap<object, Formatting>();

/** Citations do not depend on the words of the notes that they stand in. */
const wordless = (refs: readonly ChapterRef[]): ChapterRef[] =>
  refs.map((ref) => ('note' in ref ? { note: '', cites: ref.cites } : ref));

function formatChapter(
  engine: CitationEngine,
  sources: readonly Source[],
  chapter: ChapterRequest,
  signal?: AbortSignal,
): Promise<ChapterCitations<unknown>> {
  const request = JSON.stringify(chapter);
  const isKept = kept?.engine === engine && kept.sources === sources && kept.request === request;
  if (kept && isKept && !kept.signal?.aborted) return kept.answer;
  const answer = onThread(engine, (jobs) => jobs.ask('chapter', engine.name, request), { sources, signal }).then(
    (citations) => {
      formattingOf.set(citations, { engine, sources, request });
      return citations;
    },
  );
  const made = { engine, sources, request, answer, signal };
  kept = made;
  answer.catch(() => {
    if (kept === made) kept = undefined;
  });
  return answer;
}

/**
 * The citations of a chapter in a format that has them in the text, formatted together with those of the chapters before
 * and after it. What was formatted last is kept: asking again for the same costs nothing.
 */
export const citationMarkers = (
  engine: CitationEngine,
  sources: readonly Source[],
  { before, refs, after }: CitationContext,
  signal?: AbortSignal,
): Promise<ChapterCitations<FormattedCitation>> => {
  const chapter = { before: before.map(wordless), refs: wordless(refs), after: after.map(wordless) };
  return formatChapter(engine, sources, chapter, signal) as Promise<ChapterCitations<FormattedCitation>>;
};

/** The citations of a chapter in a note format: the HTML of their notes. It is kept, too. */
export const citationNotes = (
  engine: CitationEngine,
  sources: readonly Source[],
  refs: readonly ChapterRef[],
  notes: NoteStart,
  signal?: AbortSignal,
): Promise<ChapterCitations<string>> =>
  formatChapter(engine, sources, { refs: wordless(refs), notes }, signal) as Promise<ChapterCitations<string>>;

/** The entries in the list of sources for one of these citations, with the numbers and letters that it has in the text. */
export async function citationEntries(
  citations: ChapterCitations<unknown>,
  items: readonly CitationItem[],
): Promise<string[]> {
  const { engine, sources, request } = formattingOf.get(citations)!;
  const keys = items.map(({ key }) => key);
  return onThread(engine, (jobs) => jobs.ask('entries', engine.name, request, keys), { sources });
}

/** A citation and its entries as if it stood alone in the book. */
export function formatOneCitation(
  engine: CitationEngine,
  sources: readonly Source[],
  items: readonly CitationItem[],
  signal?: AbortSignal,
): Promise<OneCitation> {
  const cited = sources.filter(({ id }) => items.some(({ key }) => key === id));
  return onThread(engine, (jobs) => jobs.ask('one', engine.name, items, sourcesIn(engine.lang, cited)), { signal });
}
