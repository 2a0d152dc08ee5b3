import type { CslCitation, CslCitationItem } from 'citeproc';
import { citationToMd, unescapeCiteText } from '../book/citations.ts';
import type { CitationItem } from '../book/types.ts';
import { type CitationEngine, cslCitation } from './citationEngine.ts';
import { htmlText } from './html.ts';

/** A citation to be formatted. */
export interface CitationRequest {
  items: readonly CitationItem[];
  /** The number of the note that it stands in, in a note style; else 0. */
  noteIndex: number;
}

/**
 * Formats citations as the list that they form: later ones depend on earlier ones. Null stands for those of which the
 * engine has no source.
 */
export function formatCitations(engine: CitationEngine, list: readonly CitationRequest[]): (string | null)[] {
  const known = list.map(({ items }) => items.filter(({ key }) => engine.has(key)));

  const keys = new Set(known.flatMap((items) => items.map(({ key }) => key)));
  return withoutFailures(engine, keys, (works) => {
    const citations = known.map((items, at) =>
      items.length > 0 && items.every(({ key }) => works(key))
        ? cslCitation(`c${at}`, items, list[at]!.noteIndex || 0)
        : undefined,
    );
    const texts = engine.format(citations.filter((citation) => citation !== undefined));
    return citations.map((citation, at) => {
      if (known[at]!.length === 0) return null;
      const text = citation && mendEmpty(engine, citation, texts.get(citation.citationID)!);
      return text ?? asWritten(list[at]!.items, engine.output);
    });
  });
}

/** The entries of the list of sources for the citations formatted last; none in a style without a list. */
export const bibliography = (engine: CitationEngine): string[] => engine.entries().map(([, html]) => html);

/** The same for sources that are cited anywhere, in a style whose list does not depend on how they are cited. */
export const listOfSources = (engine: CitationEngine, keys: ReadonlySet<string>): string[] =>
  withoutFailures(engine, keys, (works) => {
    engine.cite([...keys].filter((key) => engine.has(key) && works(key)));
    return bibliography(engine);
  });

/** Does something with sources. When the processor fails, it does it again without those at which it fails. */
function withoutFailures<T>(
  engine: CitationEngine,
  keys: Iterable<string>,
  work: (works: (key: string) => boolean) => T,
): T {
  const works = (key: string) => !engine.failsAt(key);
  try {
    return work(works);
  } catch {
    engine.findFailures(keys);
  }
  try {
    return work(works);
  } catch {
    engine.restart();
    return work(() => false);
  }
}

const SIGNS: Record<string, string> = { '&': '&#38;', '<': '&#60;', '>': '&#62;' };

/** A citation as the chapter has it, for one that cannot be formatted. */
function asWritten(items: readonly CitationItem[], format: 'html' | 'text'): string {
  const text = unescapeCiteText(citationToMd(items));
  return format === 'html' ? text.replace(/[&<>]/g, (sign) => SIGNS[sign]!) : text;
}

/** What the processor writes in place of a citation, and of one of its works, that has nothing to print. */
const NOTHING = '[NO_PRINTED_FORM]';
const NOTHING_HERE = '[CSL STYLE ERROR: reference with no printed form.]';

const isBlank = (text: string): boolean =>
  text.includes(NOTHING) || text.includes(NOTHING_HERE) || !/[\p{L}\p{N}]/u.test(htmlText(text));

/**
 * A citation that leaves out the author and names no page can have nothing to print. The processor then writes an error
 * into it, or leaves out its end. Here a note names the author after all, and in the text only the words around it stay.
 * Undefined stands for a citation of sources that have nothing to print at all.
 */
function mendEmpty({ processor, note }: CitationEngine, citation: CslCitation, text: string): string | undefined {
  const items = citation.sortedItems ?? [];
  const leavesOut = items.some(([, item]) => item['suppress-author']);
  if (!leavesOut && !isBlank(text)) return text;
  const isEmpty = ({ prefix: _, suffix: __, ...item }: CslCitationItem) =>
    isBlank(processor.makeCitationCluster([item]));
  if (!items.some(([, item]) => isEmpty(item))) return text;

  const mended = items.flatMap(([source, item]): typeof items => {
    if (!isEmpty(item)) return [[source, item]];
    if (note && item['suppress-author']) return [[source, { ...item, 'suppress-author': false }]];
    const { prefix = '', suffix = '', ...rest } = item;
    const words = `${prefix}${suffix.replace(/^, /, '')}`.trim();
    return words ? [[source, { ...rest, prefix: words }]] : [];
  });
  if (mended.length === 0) return leavesOut ? '' : undefined;
  // The processor parts words from a work that does not follow here.
  return processor.process_CitationCluster(mended, citation).replace(/ (?=[);])/g, '');
}
