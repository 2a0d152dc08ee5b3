import type { ChapterRef } from '../book/markdown/index.ts';
import type { ReferencePlan } from '../book/references/settings.ts';
import type { ChapterLabel, ChapterPlace, Source } from '../book/types.ts';
import type { SourceList } from './bookReferences.ts';
import { citationsIn, inTextCitations } from './chapterCitations.ts';
import type { CitationEngine } from './citationEngine.ts';
import { bibliography, listOfSources } from './formatCitations.ts';
import { entryParts } from './html.ts';
import { groupHeading, groupOf } from './numbering.ts';
import type { ChapterCitations } from './types.ts';

/** A chapter with the notes and citations that print. */
export interface ChapterWithRefs {
  place: ChapterPlace;
  refs: readonly ChapterRef[];
}

type ListGroup = SourceList['groups'][number];

const listGroup = (heading: string | null, entries: readonly string[]): ListGroup[] => {
  const printed = entries.map(entryParts).filter(({ runs }) => runs.length > 0);
  return printed.length > 0 ? [{ heading, entries: printed }] : [];
};

/**
 * The citations of a book whose format has them in the text, by chapter, and its list of sources. Chapters whose numbers
 * go on from each other are formatted together; without numbers that is the whole book, for the letters after years.
 */
export function formatInText(
  engine: CitationEngine,
  sources: readonly Source[],
  chapters: readonly ChapterWithRefs[],
  { citations }: ReferencePlan,
  labels: ReadonlyMap<string, ChapterLabel>,
): { chapters: Map<string, ChapterCitations>; list: ListGroup[] } {
  const { numbering } = citations;
  const groups = Map.groupBy(chapters, ({ place }) => groupOf(place, numbering));
  const formatted = new Map<string, ChapterCitations>();
  const list: ListGroup[] = [];
  for (const group of groups.values()) {
    const cited = inTextCitations(
      engine,
      sources,
      group.map(({ refs }) => refs),
    );
    for (const [at, { place }] of group.entries()) formatted.set(place.chapter.id, cited[at]!);
    const heading = groups.size > 1 ? groupHeading(group[0]!.place, numbering, labels) : null;
    if (citations.list) list.push(...listGroup(heading, bibliography(engine)));
  }
  return { chapters: formatted, list };
}

/** The list of sources of a book whose citations are notes. */
export function listOfNotes(
  engine: CitationEngine,
  sources: readonly Source[],
  chapters: readonly ChapterWithRefs[],
): ListGroup[] {
  engine.setSources(sources);
  const keys = chapters.flatMap(({ refs }) => citationsIn(refs).flatMap((items) => items.map(({ key }) => key)));
  return listGroup(null, listOfSources(engine, new Set(keys)));
}
