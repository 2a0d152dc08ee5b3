import { indexKey } from './indexKey.ts';
import type { IndexData } from './types.ts';

/** An index without one of its entries, be it a heading with all that stands under it or a "See" that leads to one. */
export function withoutEntry(index: IndexData, heading: string): IndexData {
  const key = indexKey(heading);
  const isOther = (text: string) => indexKey(text) !== key;
  const terms = index.terms
    .filter((term) => isOther(term.heading))
    .map((term) => ({ ...term, aliases: term.aliases.filter(isOther) }));
  // What led to the heading that is gone leads nowhere now.
  const left = new Set(terms.flatMap((term) => [term.heading, ...term.aliases]).map(indexKey));
  const preview = index.preview.filter((row) => left.has(indexKey(row.heading)));
  return { ...index, entries: preview.length, preview, terms };
}
