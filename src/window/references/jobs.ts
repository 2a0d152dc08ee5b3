import type { ChapterRef } from '../../shared/book/markdown/index.ts';
import type { CitationItem, Source } from '../../shared/book/types.ts';
import { citationMarkers, citationNotes } from '../../shared/references/chapterCitations.ts';
import { type CitationEngine, makeEngine } from '../../shared/references/citationEngine.ts';
import { bibliography, formatCitations } from '../../shared/references/formatCitations.ts';
import type {
  ChapterCitations,
  CitationContext,
  CslStyle,
  NoteStart,
  OneCitation,
} from '../../shared/references/types.ts';

/** A chapter's citations with what they are formatted among: other chapters, or the numbers of the notes before it. */
export type ChapterRequest = CitationContext | { refs: readonly ChapterRef[]; notes: NoteStart };

/** What the window asks of the thread that formats its citations. Engines go by a name that the window gives them. */
export interface Jobs {
  make(engine: string, style: CslStyle): void;
  sources(list: readonly Source[]): void;
  /** `request` is a `ChapterRequest` as JSON, by which the thread knows it again. */
  chapter(engine: string, request: string): ChapterCitations<unknown>;
  entries(engine: string, request: string, keys: readonly string[]): string[];
  /** `cited` are the sources that the citation names: a dialog may be changing them. */
  one(engine: string, items: readonly CitationItem[], cited: readonly Source[]): OneCitation;
}

/** The work of that thread. */
export function jobs(): Jobs {
  const engines = new Map<string, CitationEngine>();
  let sources: readonly Source[] = [];
  /** Which chapter the processor was asked for last, and by what: what it knows of it serves the entries. */
  let last: { request: string; sources: readonly Source[]; processor: object } | undefined;

  const chapter: Jobs['chapter'] = (name, request) => {
    const engine = engines.get(name)!;
    const asked: ChapterRequest = JSON.parse(request);
    const result =
      'notes' in asked
        ? citationNotes(engine, sources, asked.refs, asked.notes)
        : citationMarkers(engine, sources, asked);
    last = { request, sources, processor: engine.processor };
    return result;
  };

  return {
    make(name, { style, locale, lang }) {
      engines.set(name, makeEngine({ style, locale, lang }));
    },
    sources(list) {
      sources = list;
    },
    chapter,
    entries(name, request, keys) {
      const engine = engines.get(name)!;
      const isKnown = last?.request === request && last.sources === sources && last.processor === engine.processor;
      if (!isKnown) chapter(name, request);
      engine.setSources(sources);
      return keys.map((key) => engine.entry(key)).filter((entry) => entry !== undefined);
    },
    one(name, items, cited) {
      const engine = engines.get(name)!;
      engine.setSources(cited);
      return engine.aside(() => {
        const [citation = null] = formatCitations(engine, [{ items, noteIndex: engine.note ? 1 : 0 }]);
        return { citation, entries: citation === null ? [] : bibliography(engine) };
      });
    },
  };
}
