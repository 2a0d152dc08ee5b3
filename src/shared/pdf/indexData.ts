import { isRecord, recordOf, recordsOf, textOf } from '../book/values.ts';
import type { IndexData, IndexPreviewRow, IndexTerm } from './types.ts';

/** How many phrases a term is looked for by. */
const MAX_PHRASES = 12;

/** The generated index from a book's file, with all that is not as it should be left out; null for no index at all. */
export function cleanIndex(value: unknown): IndexData | null {
  if (!isRecord(value)) return null;
  const preview = recordsOf(value.preview).map(previewRow).filter(hasHeading);
  return {
    version: 1,
    generated: text(value.generated),
    provider: text(value.provider),
    model: text(value.model),
    categories: switches(value.categories),
    crossRefs: value.crossRefs !== false,
    entries: preview.length,
    preview,
    terms: recordsOf(value.terms).map(term).filter(hasHeading),
  };
}

const text = (value: unknown): string => textOf(value).trim();
const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(text).filter(Boolean) : []);
const hasHeading = ({ heading }: { heading: string }): boolean => heading !== '';

const switches = (value: unknown): Record<string, boolean> =>
  Object.fromEntries(
    Object.entries(recordOf(value)).filter((entry): entry is [string, boolean] => typeof entry[1] === 'boolean'),
  );

const previewRow = (row: Record<string, unknown>): IndexPreviewRow => ({
  heading: text(row.heading),
  text: text(row.text),
  subs: texts(row.subs),
});

const term = ({ heading, sub, category, find, aliases, seeAlso }: Record<string, unknown>): IndexTerm => ({
  heading: text(heading),
  sub: text(sub),
  category: text(category),
  find: texts(find).slice(0, MAX_PHRASES),
  aliases: texts(aliases),
  seeAlso: texts(seeAlso),
});
