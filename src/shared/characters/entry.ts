import { normalizeMd } from '../book/markdown/index.ts';
import { stringOf, textOf, withPlainApostrophes } from '../book/values.ts';
import { headerEnd, headerLines, linesOf, parseHeader } from './header.ts';
import type { CastSummary, CharacterEntry, EntrySection, HeaderValue, Importance, ProfileId } from './types.ts';

export type { CastSummary, CharacterEntry, EntrySection, Importance } from './types.ts';

export const CORE_SECTIONS = [
  'Physical description',
  'Portrait likeness',
  'Primary role',
  'Core motivation',
  'Background',
  'Quirks',
  'Dialogue style',
  'Relationships',
];
/** What the person hides from the others; name cards never show it. */
export const SECRETS_SECTION = 'Secrets';
export const NOTES_SECTION = 'Notes';
/** Stands in a section or profile that the manuscript does not show. */
export const NOT_ESTABLISHED = 'Not established';
/** Whether a section or header value says something. */
export const isEstablished = (text: string): boolean => !['', NOT_ESTABLISHED].includes(text.trim());
export const IMPORTANCE: Importance[] = ['principal', 'supporting', 'minor'];

export const PROFILES: { id: ProfileId; label: string }[] = [
  { id: 'mbti', label: 'MBTI' },
  { id: 'enneagram', label: 'Enneagram' },
  { id: 'strengths', label: 'Strengths' },
];

export const PORTRAIT_STYLES = [
  { id: 'cartoon', label: 'Cartoon' },
  { id: 'comic', label: 'Comic book' },
  { id: 'painting', label: 'Painting' },
  { id: 'fantasy-scifi', label: 'Fantasy / sci-fi' },
  { id: 'formal', label: 'Formal portrait' },
  { id: 'realistic', label: 'Realistic' },
  { id: 'custom', label: 'My own' },
];

/** A longer line is never a heading: that is how pasted text without line breaks stays cheap to read. */
export const MAX_HEADING_LINE = 500;

/** The text of a heading behind its opening marks, without any closing ones. */
export function headingText(line: string): string {
  const text = line.trimEnd();
  let end = text.length;
  while (text[end - 1] === '#') end--;
  return text.slice(0, end).trim();
}

/** The heading text of a section heading line, or nothing for any other line. */
export function headingOf(line: string, maxLength = MAX_HEADING_LINE): string | undefined {
  return line.length > maxLength || !/^##[ \t]./.test(line) ? undefined : headingText(line.slice(2));
}

/** A heading behind its opening marks. A "#" at its end would be taken for closing marks, but for one more behind it. */
export const closedHeading = (heading: string): string => (heading.endsWith('#') ? `${heading} #` : heading);

/** The lines as one text without blank lines before it and white space after it. */
const bodyOf = (lines: string[]): string => {
  const first = lines.findIndex((line) => line.trim());
  return first < 0 ? '' : lines.slice(first).join('\n').trimEnd();
};

/** Reads an entry's text. It never fails: what cannot be read is named in `problems`. */
export function parseEntry(text?: string | null): CharacterEntry {
  const lines = linesOf(text ?? '');
  const end = headerEnd(lines);
  const { header, problems } = parseHeader(lines.slice(1, Math.max(end, 1)), 2);
  const preamble: string[] = [];
  const sections: { heading: string; lines: string[] }[] = [];
  for (const line of lines.slice(end + 1)) {
    const heading = headingOf(line);
    if (heading !== undefined) sections.push({ heading, lines: [] });
    else (sections.at(-1)?.lines ?? preamble).push(line);
  }
  return {
    hasHeader: end > 0,
    header,
    problems,
    preamble: bodyOf(preamble),
    sections: sections.map(({ heading, lines }) => ({ heading, body: bodyOf(lines) })),
  };
}

export interface EntryParts {
  header?: Map<string, HeaderValue>;
  preamble?: string;
  sections?: EntrySection[];
}

/** The text below the header. */
export function serializeSections({ preamble = '', sections = [] }: Omit<EntryParts, 'header'>): string {
  const start = preamble ? `${preamble}\n\n` : '';
  return (
    start + sections.map(({ heading, body }) => `## ${closedHeading(heading)}\n\n${body ? `${body}\n\n` : ''}`).join('')
  );
}

/** An entry's text in its stored form. */
export function serializeEntry({ header = new Map(), preamble, sections }: EntryParts): string {
  return normalizeMd(
    `---\n${headerLines(header)
      .map((line) => `${line}\n`)
      .join('')}---\n\n${serializeSections({ preamble, sections })}`,
  );
}

export interface NewEntry {
  id: string;
  name: string;
  aliases?: string[];
  importance?: Importance;
  group?: string;
  unnamed?: boolean;
  /** The profiles that the set has switched on. */
  profiles?: Partial<Record<ProfileId, boolean>>;
}

export function newEntryText({
  id,
  name,
  aliases = [],
  importance = 'minor',
  group = '',
  unnamed = false,
  profiles = {},
}: NewEntry): string {
  const header = new Map<string, HeaderValue>([
    ['id', id],
    ['name', name],
    ['aliases', aliases],
    ['importance', importance],
  ]);
  if (group) header.set('group', group);
  if (unnamed) header.set('unnamed', 'true');
  for (const profile of PROFILES) if (profiles[profile.id]) header.set(profile.id, NOT_ESTABLISHED);
  return serializeEntry({
    header,
    sections: CORE_SECTIONS.map((heading) => ({ heading, body: NOT_ESTABLISHED })),
  });
}

export function entrySummary({ header }: CharacterEntry, id: string): CastSummary {
  const name = header.get('name');
  const aliases = header.get('aliases');
  const group = header.get('group');
  return {
    id,
    name: stringOf(name) || id,
    aliases: Array.isArray(aliases) ? aliases : [],
    importance: IMPORTANCE.find((value) => value === header.get('importance')) ?? '',
    group: stringOf(group),
    unnamed: header.get('unnamed') === 'true',
  };
}

const MAX_ID = 80;
const ID_RE = /^[\p{L}\p{N}][\p{L}\p{M}\p{N}]*(?:-[\p{L}\p{M}\p{N}]+)*$/u;
/** Names that Windows refuses for files, and those of guides and notes for agents. */
const RESERVED = /^(?:con|prn|aux|nul|(?:com|lpt)[0-9]|readme|agents|claude|gemini)$/;

/** Whether a text can be an entry's id, and so its file's name. */
export const isValidId = (id: unknown): id is string =>
  typeof id === 'string' && id.length <= MAX_ID && ID_RE.test(id) && id === id.toLowerCase() && !RESERVED.test(id);

/** The id for a name, with a number behind it when `taken` holds it. */
export function slugFor(name: string | null | undefined, taken: ReadonlySet<string> = new Set()): string {
  const room = MAX_ID - 4; // for the number
  const slug = (name ?? '')
    .normalize('NFC')
    .toLowerCase()
    .replace(/['’‘`]/g, '')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, '-')
    .replace(/^-/, '')
    .slice(0, room)
    .replace(/[-\uD800-\uDBFF]+$/, '') // the cut may fall inside a character
    .replace(/^[^\p{L}\p{N}]+/u, '');
  const base = RESERVED.test(slug) ? `${slug}-character` : slug || 'character';
  const idOf = (number: number) => (number > 1 ? `${base}-${number}` : base);
  // Thousands can have one name. The free number is found between a taken and a free one, not by trying them all.
  let free = 1;
  while (taken.has(idOf(free))) free *= 2;
  for (let used = free / 2; free - used > 1; ) {
    const middle = Math.floor((used + free) / 2);
    if (taken.has(idOf(middle))) used = middle;
    else free = middle;
  }
  return idOf(free);
}

/** The comparison key of a person's or series' name and of a book's title, however its apostrophes are typed. */
export const nameKey = (name: unknown): string => withPlainApostrophes(textOf(name)).trim().toLowerCase();

/** Compares book titles in headings, whatever their case and emphasis marks. */
export const titleKey = (title: string): string =>
  withPlainApostrophes(title)
    .replaceAll('*', '')
    .replace(/^_+|(?<!_)_+$/g, '')
    .trim()
    .toLowerCase();

/** The title in a book section's heading (`In The Long Tide`), or nothing for any other heading. */
export const bookOfHeading = (heading: string): string | undefined => /^In\s+(\S[\s\S]*)$/.exec(heading)?.[1];

/** Whether two headings are one heading written differently. */
export function sameHeading(a: string, b: string): boolean {
  if (a === b) return true;
  const [bookA, bookB] = [bookOfHeading(a), bookOfHeading(b)];
  if (bookA !== undefined || bookB !== undefined)
    return bookA !== undefined && bookB !== undefined && titleKey(bookA) === titleKey(bookB);
  return a.trim().toLowerCase() === b.trim().toLowerCase();
}
