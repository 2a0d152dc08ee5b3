import { normalizeMd } from '../book/markdown/index.ts';
import { memberOf, stringOf } from '../book/values.ts';
import { sortSections } from './edit.ts';
import {
  CORE_SECTIONS,
  isEstablished,
  NOTES_SECTION,
  nameKey,
  parseEntry,
  serializeEntry,
  serializeSections,
} from './entry.ts';
import { headerEnd, headerLines, linesOf } from './header.ts';
import type { CharacterEntry, EntrySection, HeaderValue } from './types.ts';

export interface EntryDifference {
  heading: string;
  series: string;
  book: string;
}

/** An entry for merging. What another program wrote under one heading twice is one section, so nobody misses its end. */
function entryToMerge(text: string): CharacterEntry {
  const entry = parseEntry(text);
  const sections = Map.groupBy(entry.sections, ({ heading }) => heading);
  return { ...entry, sections: [...sections].map(([heading, parts]) => ({ heading, body: bodyOfAll(parts) })) };
}

function bodyOfAll(parts: EntrySection[]): string {
  if (parts.length === 1) return parts[0]!.body;
  const said = parts.map(({ body }) => body).filter(isEstablished);
  return said.length ? said.join('\n\n') : parts[0]!.body;
}

/** The core sections on which two entries of one person say different things. */
export function entryDifferences(seriesText: string, bookText: string): EntryDifference[] {
  const [seriesEntry, bookEntry] = [entryToMerge(seriesText), entryToMerge(bookText)];
  const bodyOf = ({ sections }: CharacterEntry, heading: string) =>
    sections.find((section) => section.heading === heading)?.body ?? '';
  return CORE_SECTIONS.map((heading) => ({
    heading,
    series: bodyOf(seriesEntry, heading),
    book: bodyOf(bookEntry, heading),
  })).filter(({ series, book }) => isEstablished(series) && isEstablished(book) && series.trim() !== book.trim());
}

type SectionPick = 'series' | 'book' | 'both';

const joined = (a: string, b: string) => `${a.trim()}\n\n${b.trim()}`;

/** Whether a text has another among its lines, as after an earlier merge that stopped. */
const holds = (text: string, part: string) => `\n${text.trim()}\n`.includes(`\n${part.trim()}\n`);

/** A section of the series' entry with what the book's has under the same heading. */
function mergeBodies(heading: string, series: string, book: string, pick?: SectionPick): string {
  if (!isEstablished(book) || series.trim() === book.trim()) return series;
  if (!isEstablished(series)) return book;
  if (!CORE_SECTIONS.includes(heading)) return series.trim().includes(book.trim()) ? series : joined(series, book);
  if (pick === 'book') return book;
  return pick === 'both' && !holds(series, book) ? joined(series, book) : series;
}

function mergeHeaders(series: CharacterEntry['header'], book: CharacterEntry['header']): Map<string, HeaderValue> {
  const listOf = (value: HeaderValue | undefined) => (value ? [value].flat() : []);
  const known = new Set([stringOf(series.get('name')), ...listOf(series.get('aliases'))].map(nameKey));
  const aliases = [...listOf(series.get('aliases'))];
  for (const alias of [stringOf(book.get('name')), ...listOf(book.get('aliases'))])
    if (alias && !known.has(nameKey(alias))) {
      known.add(nameKey(alias));
      aliases.push(alias);
    }
  const header = new Map(series).set('aliases', aliases);
  for (const [key, value] of book)
    if (!SETTLED_KEYS.includes(key) && !isEstablished(String(series.get(key) ?? ''))) header.set(key, value);
  return header;
}

/** In these, the series' header holds, or both are joined. */
const SETTLED_KEYS = ['id', 'name', 'aliases', 'importance', 'group', 'unnamed'];

/** The lines of the book's header that say something else than the series', such as another age. */
function otherwiseInHeader(series: CharacterEntry['header'], book: CharacterEntry['header']): string {
  const isOther = (key: string, value: HeaderValue) => {
    const own = String(series.get(key) ?? '');
    return isEstablished(own) && isEstablished(String(value)) && own !== String(value);
  };
  const others = [...book].filter(([key, value]) => ![...SETTLED_KEYS, 'nomatch'].includes(key) && isOther(key, value));
  return headerLines(new Map(others)).join('\n\n');
}

export interface MergeOptions {
  /** The id of the series' entry, for one without a header. */
  id?: string;
  /** Whose text wins in a core section on which both sides differ; the series' does without a pick. */
  picks?: Record<string, SectionPick>;
  /** The book titles in reading order. */
  books: string[];
}

/** The lines of a header that cannot be read whole; a header written anew would drop some of them. */
function unreadHeader(text: string, { problems }: CharacterEntry): string {
  const lines = linesOf(text);
  return problems.length ? lines.slice(1, headerEnd(lines)).join('\n').trim() : '';
}

/**
 * A person's text under another id or name; all else in it stays as it was written. With a header that cannot be read whole
 * it stays as it came.
 */
export function renamedEntry(text: string, names: { id: string; name?: string }): string {
  const entry = parseEntry(text);
  if (!entry.hasHeader || entry.problems.length) return normalizeMd(text);
  const lines = linesOf(text);
  const end = headerEnd(lines);
  for (const line of headerLines(new Map(Object.entries(names)))) {
    const key = line.slice(0, line.indexOf(':') + 1);
    const at = lines.findIndex((own, at) => at > 0 && at < end && own.startsWith(key));
    if (at < 0) return serializeEntry({ ...entry, header: new Map([...entry.header, ...Object.entries(names)]) });
    lines[at] = line;
  }
  return normalizeMd(lines.join('\n'));
}

/** The series' entry of a person with everything that the book's entry adds. */
export function mergeEntry(seriesText: string, bookText: string, { id, picks = {}, books }: MergeOptions): string {
  const current = normalizeMd(seriesText);
  if (current.includes(normalizeMd(bookText).trim())) return current; // an earlier merge that stopped has added it
  const [base, added] = [entryToMerge(seriesText), entryToMerge(bookText)];
  const sections: EntrySection[] = base.sections.map((section) => ({ ...section }));
  const loose = [
    unreadHeader(seriesText, base),
    unreadHeader(bookText, added),
    otherwiseInHeader(base.header, added.header),
    added.preamble,
  ]
    .filter(Boolean)
    .map((body) => ({ heading: NOTES_SECTION, body }));
  for (const { heading, body } of [...added.sections, ...loose]) {
    const own = sections.find((section) => section.heading === heading);
    const pick = memberOf(picks, heading);
    if (own) own.body = mergeBodies(heading, own.body, body, pick);
    else sections.push({ heading, body });
  }
  const merged = { preamble: base.preamble, sections: sortSections(sections, books) };
  if (base.header.size) return serializeEntry({ ...merged, header: mergeHeaders(base.header, added.header) });
  return added.header.size
    ? serializeEntry({ ...merged, header: new Map(id ? [...added.header, ['id', id]] : added.header) })
    : normalizeMd(serializeSections(merged));
}

/** A notes page with another page behind it, once, under a heading that says which book or computer it is from. */
export function notesFromBook(existing: string, from: string, text: string): string {
  const block = `## From ${from}\n\n${text.trim()}`;
  const own = normalizeMd(existing).trim();
  const isThere = `\n${own}\n`.includes(`\n${normalizeMd(block).trim()}\n`);
  return normalizeMd(isThere ? own : [own, block].filter(Boolean).join('\n\n'));
}
