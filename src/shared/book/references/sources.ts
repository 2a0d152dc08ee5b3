import { isCitationKey } from '../citations.ts';
import type { DateField, NameField, Source, SourceDate, SourceName, SourcesData } from '../types.ts';
import { copyRecord, isFilled, isRecord, textOf } from '../values.ts';

export const SOURCES_FILE = 'sources.json';
const SOURCES_VERSION = 1;

/** The types offered for new sources. */
export const SOURCE_TYPES: readonly { readonly id: string; readonly name: string }[] = [
  { id: 'book', name: 'Book' },
  { id: 'chapter', name: 'Chapter in a book' },
  { id: 'article-journal', name: 'Journal article' },
  { id: 'article-magazine', name: 'Magazine article' },
  { id: 'article-newspaper', name: 'Newspaper article' },
  { id: 'webpage', name: 'Web page' },
  { id: 'thesis', name: 'Thesis' },
  { id: 'report', name: 'Report' },
  { id: 'manuscript', name: 'Manuscript or archival document' },
  { id: 'map', name: 'Map' },
  { id: 'motion_picture', name: 'Film or video' },
  { id: 'personal_communication', name: 'Letter or interview' },
];

/** Every item type of CSL 1.0.2: what a stored source may be. */
export const CSL_TYPES: readonly string[] = [
  ...SOURCE_TYPES.map(({ id }) => id),
  ...`article bill broadcast classic collection dataset document entry entry-dictionary entry-encyclopedia event figure
  graphic hearing interview legal_case legislation musical_score pamphlet paper-conference patent performance periodical
  post post-weblog regulation review review-book software song speech standard treaty`.split(/\s+/),
];

const NAME_FIELDS: readonly NameField[] = [
  'author',
  'editor',
  'translator',
  'container-author',
  'collection-editor',
  'editorial-director',
  'illustrator',
  'interviewer',
  'recipient',
  'director',
  'compiler',
  'contributor',
];

const DATE_FIELDS: readonly DateField[] = ['issued', 'accessed', 'original-date', 'event-date', 'submitted'];

const NAME_PARTS = [
  'family',
  'given',
  'literal',
  'suffix',
  'dropping-particle',
  'non-dropping-particle',
] as const satisfies (keyof SourceName)[];

/** A CSL name with the parts that hold something, or null. */
export function cleanName(value: unknown): SourceName | null {
  if (!isRecord(value)) return null;
  const name: SourceName = {};
  for (const part of NAME_PARTS) {
    const text = value[part];
    if (isFilled(text)) name[part] = text.trim();
  }
  return name.family || name.literal || name.given ? name : null;
}

const WHOLE_NUMBER = /^\s*-?\d+\s*$/;

const cleanDateParts = (lists: unknown[]): number[][] =>
  lists
    .filter(Array.isArray)
    .slice(0, 2)
    .map((parts: unknown[]) =>
      parts
        .slice(0, 3)
        .map((part) => (typeof part === 'string' && WHOLE_NUMBER.test(part) ? Number(part) : part))
        .filter((part) => Number.isInteger(part)),
    )
    .filter((parts): parts is number[] => parts.length > 0);

/** A CSL date with what it holds of use, or null. */
export function cleanDate(value: unknown): SourceDate | null {
  if (!isRecord(value)) return null;
  const date: SourceDate = {};
  const lists = Array.isArray(value['date-parts']) ? cleanDateParts(value['date-parts']) : [];
  if (lists.length) date['date-parts'] = lists;
  for (const key of ['literal', 'raw', 'season'] as const) {
    const text = value[key];
    if (isFilled(text) || typeof text === 'number') date[key] = text;
  }
  if (value.circa === true || value.circa === 1 || value.circa === '1') date.circa = true;
  return Object.keys(date).length ? date : null;
}

/** A field as it is kept, or undefined when it is dropped. */
function cleanField(field: string, value: unknown): unknown {
  if ((NAME_FIELDS as readonly string[]).includes(field)) {
    const names = Array.isArray(value) ? value.map(cleanName).filter((name) => name !== null) : [];
    return names.length ? names : undefined;
  }
  if ((DATE_FIELDS as readonly string[]).includes(field)) return cleanDate(value) ?? undefined;
  if (field === 'modified' || field === 'used') {
    return typeof value === 'string' && !Number.isNaN(Date.parse(value)) ? value : undefined;
  }
  if (typeof value === 'string') return value.trim() || undefined;
  return Number.isFinite(value) || (typeof value === 'object' && value !== null) ? value : undefined;
}

/** One stored source, or null when it has no valid key. */
export function cleanSource(value: unknown): Source | null {
  if (!isRecord(value)) return null;
  const { id: storedId, type, ...fields } = copyRecord(value);
  const id = textOf(storedId).trim();
  if (!isCitationKey(id)) return null;
  const kept = Object.entries(fields)
    .map(([field, stored]) => [field, cleanField(field, stored)] as const)
    .filter(([, cleaned]) => cleaned !== undefined);
  return {
    id,
    type: typeof type === 'string' && CSL_TYPES.includes(type) ? type : 'book',
    ...Object.fromEntries(kept),
  };
}

/** The content of `sources.json`, which may also be a bare list; the first of equal ids wins. */
export function cleanSources(value: unknown): SourcesData {
  const stored = isRecord(value) ? value.sources : value;
  const sources = new Map<string, Source>();
  for (const source of Array.isArray(stored) ? stored.map(cleanSource) : []) {
    if (source && !sources.has(source.id)) sources.set(source.id, source);
  }
  return { version: SOURCES_VERSION, sources: [...sources.values()] };
}

/** Words that a key made from a title passes over. */
const STOP = new Set('the a an of and le la les de des du el los las der die das het een'.split(' '));
const KEY_BASE_MAX = 24;

const fold = (text: unknown): string =>
  textOf(text)
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '');

/** 1 gives a, 26 z, 27 aa, 28 ab. */
const letters = (n: number): string =>
  n > 0 ? letters(Math.floor((n - 1) / 26)) + String.fromCharCode(97 + ((n - 1) % 26)) : '';

/** A readable key for a new source, such as "muller2010", and "muller2010b" when that is taken. */
export function makeSourceKey(source: Partial<Source>, taken: Iterable<string>): string {
  const person = source.author?.[0] ?? source.editor?.[0];
  const name = fold(person?.family || person?.literal || person?.given);
  const titleWord = () =>
    textOf(source.title)
      .split(/\s+/)
      .map(fold)
      .find((word) => word && !STOP.has(word));
  const year = source.issued?.['date-parts']?.[0]?.[0];
  const stem = (name || titleWord() || 'source').slice(0, KEY_BASE_MAX) + (Number.isInteger(year) ? year : '');

  const used = new Set(Array.from(taken, (key) => key.toLowerCase()));
  if (!used.has(stem)) return stem;
  let n = 2;
  while (used.has(stem + letters(n))) n++;
  return stem + letters(n);
}
