import { isRecord } from '../../shared/book/values.ts';
import type { IndexTerm } from '../../shared/pdf/types.ts';
import { jsonIn, unframed, wholeObjects } from '../ai/wholeObjects.ts';

/** An entry as a model proposes it: anything can be missing or of another kind. */
export type Proposal = Record<string, unknown>;

/** The entries in a reply, also in one that broke off or holds a bare list. */
export function salvage(text: string): Proposal[] {
  const { start, value } = jsonIn(text);
  const listed = text.indexOf('"entries"');
  const framed = unframed(value, (part) => Array.isArray(part?.entries))?.entries;
  const found = [framed, value].find(Array.isArray) ?? wholeObjects(text, listed < 0 ? start : listed);
  return found.filter((entry) => isRecord(entry) && String(entry.heading ?? '').trim());
}

const MOST_PHRASES = 12;

const textsOf = (list: unknown): string[] =>
  Array.isArray(list) ? list.map((text) => String(text ?? '').trim()).filter(Boolean) : [];

/** The proposals for all parts as one list of terms: one for each heading and subheading, in the order proposed. */
export function mergeTerms(
  lists: readonly (readonly Proposal[])[],
  categories: Record<string, boolean> | undefined,
  crossRefs: boolean,
): IndexTerm[] {
  const terms = new Map<string, IndexTerm>();
  for (const proposal of lists.flat()) {
    const heading = String(proposal.heading ?? '').trim();
    const category = String(proposal.category ?? '');
    if (!heading || categories?.[category] === false) continue;
    const sub = String(proposal.sub ?? '').trim();
    const key = `${heading.toLowerCase()}\0${sub.toLowerCase()}`;
    const term = terms.get(key) ?? { heading, sub, category, find: [], aliases: [], seeAlso: [] };
    terms.set(key, term);
    const join = (list: 'find' | 'aliases' | 'seeAlso') => {
      term[list] = [...new Set([...term[list], ...textsOf(proposal[list])])];
    };
    join('find');
    if (!crossRefs) continue;
    join('aliases');
    join('seeAlso');
  }
  return Array.from(terms.values(), (term) => ({ ...term, find: term.find.slice(0, MOST_PHRASES) }));
}
