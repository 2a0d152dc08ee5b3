import { normalizeCaptionStyle } from './captions.ts';
import { type Digest, isId, newId } from './ids.ts';
import { storedStructure } from './structure/stored.ts';
import type { ContributorEntry, IsbnEntry, Manifest, Statement, StoredText } from './types.ts';
import { IDS_MADE_UP } from './types.ts';
import { asRead, copyRecord, isObject, isSet, numberOr, objectsOf, setText, textOf } from './values.ts';

export { idForFileName, newId } from './ids.ts';

/** The file name of a book's record. */
export const MANIFEST = 'book.json';

/** What the normalizing of a record needs from outside. */
export interface ReadingContext {
  /** The name of the book's folder, its title when the record has none. */
  folder: string;
  /** The time of this reading, as an ISO text. */
  now: string;
  /** The SHA-1 digest of a text's UTF-8 bytes, in lower-case hexadecimal. */
  sha1: Digest;
  /** The id of a book whose record has none; a new one when it is not given. */
  id?: string | undefined;
}

const whenSet = (value: unknown, fallback: StoredText): StoredText => (isSet(value) ? asRead(value) : fallback);
const oneOf = <T extends string>(value: unknown, [fallback, ...others]: readonly [T, ...T[]]): T =>
  others.find((choice) => choice === value) ?? fallback;

const statement = (value: unknown, enabled: (value: unknown) => boolean): Statement => {
  const stored = isObject(value) ? value : {};
  return { enabled: enabled(stored.enabled), text: setText(stored.text) };
};
const unlessFalse = (value: unknown): boolean => value !== false;

function isbnsOf({ isbns, isbn }: Record<string, unknown>): IsbnEntry[] {
  const rows = Array.isArray(isbns) ? objectsOf(isbns) : isSet(isbn) ? [{ value: isbn }] : [];
  return rows.map((row: Record<string, unknown>) => ({
    type: setText(row.type),
    custom: setText(row.custom),
    value: setText(row.value),
  }));
}

const contributorsOf = (value: unknown): ContributorEntry[] =>
  objectsOf(value).map(({ role, custom, name }) => ({
    role: setText(role, 'contributor'),
    custom: setText(custom),
    name: setText(name),
  }));

/**
 * A book's record from the parsed JSON of its file, or from one built in memory. It never fails: what is missing or
 * of a wrong type gives way to its default, and unknown keys stay. `raw` is not changed.
 */
export function normalizeRecord(value: unknown, { folder, now, sha1, id }: ReadingContext): Manifest {
  const raw = isObject(value) && !Array.isArray(value) ? value : {};
  const { isbn, ...stored } = copyRecord(raw);
  let idsMadeUp = !isId(raw.id);
  const structure = storedStructure(raw, sha1, () => {
    idsMadeUp = true;
  });
  return {
    ...stored,
    app: 'Marrowleaf',
    formatVersion: 1,
    id: isId(raw.id) ? raw.id : (id ?? newId()),
    title: whenSet(raw.title, folder),
    subtitle: asRead(raw.subtitle),
    author: asRead(raw.author),
    publisher: asRead(raw.publisher),
    isbns: isbnsOf(raw),
    lccn: asRead(raw.lccn),
    edition: asRead(raw.edition),
    copyrightYear: asRead(raw.copyrightYear),
    fictionStatement: statement(raw.fictionStatement, isSet),
    copyrightMisc: asRead(raw.copyrightMisc),
    cover: asRead(raw.cover),
    chapterNumberStyle: whenSet(raw.chapterNumberStyle, 'digits'),
    partNumberStyle: whenSet(raw.partNumberStyle, 'words'),
    contributors: contributorsOf(raw.contributors),
    copyrightShowTitle: unlessFalse(raw.copyrightShowTitle),
    copyrightShowSubtitle: unlessFalse(raw.copyrightShowSubtitle),
    copyrightShowEdition: unlessFalse(raw.copyrightShowEdition),
    copyrightShowLine: unlessFalse(raw.copyrightShowLine),
    copyrightHolder: oneOf(raw.copyrightHolder, ['author', 'authorOnly', 'publisher', 'custom']),
    copyrightHolderCustom: textOf(raw.copyrightHolderCustom),
    rightsStatement: statement(raw.rightsStatement, unlessFalse),
    marrowleafStatement: unlessFalse(raw.marrowleafStatement),
    pcnEnabled: unlessFalse(raw.pcnEnabled),
    pcnMode: oneOf(raw.pcnMode, ['date', 'increment', 'fixed']),
    pcnReuse: isSet(raw.pcnReuse),
    pcnPrefix: textOf(raw.pcnPrefix),
    pcnPad: numberOr(raw.pcnPad, 4),
    pcnNext: numberOr(raw.pcnNext, 1) >= 0 ? numberOr(raw.pcnNext, 1) : 1,
    pcnFixed: textOf(raw.pcnFixed),
    pcnLast: asRead(raw.pcnLast),
    pcnHash: textOf(raw.pcnHash),
    pcnHistory: Array.isArray(raw.pcnHistory) ? raw.pcnHistory : [],
    captionStyle: normalizeCaptionStyle(raw.captionStyle),
    pdf: isObject(raw.pdf) ? raw.pdf : {},
    created: whenSet(raw.created, now),
    modified: asRead(raw.modified), // a made up one would pass for the latest of all
    ...structure,
    ...(idsMadeUp && { [IDS_MADE_UP]: true }),
  };
}

const DETAIL_KEYS = [
  'app',
  'formatVersion',
  'id',
  'title',
  'subtitle',
  'author',
  'publisher',
  'isbns',
  'lccn',
  'edition',
  'copyrightYear',
  'fictionStatement',
  'copyrightMisc',
  'cover',
  'chapterNumberStyle',
  'partNumberStyle',
  'series',
  'seriesNumber',
  'seriesId',
  'characterSet',
  'language',
  'contributors',
  'copyrightShowTitle',
  'copyrightShowSubtitle',
  'copyrightShowEdition',
  'copyrightShowLine',
  'copyrightHolder',
  'copyrightHolderCustom',
  'rightsStatement',
  'marrowleafStatement',
  'references',
  'pcnEnabled',
  'pcnMode',
  'pcnReuse',
  'pcnPrefix',
  'pcnPad',
  'pcnNext',
  'pcnFixed',
  'pcnLast',
  'pcnHash',
  'pcnHistory',
  'captionStyle',
  'pdf',
  'epub',
  'pictureDescriptions',
  'pinned',
  'datePrompt',
  'created',
  'modified',
] as const satisfies (keyof Manifest)[];
const TREE_KEYS = ['front', 'body', 'back'] as const satisfies (keyof Manifest)[];
const KNOWN_KEYS: ReadonlySet<string> = new Set([...DETAIL_KEYS, ...TREE_KEYS]);
/** These are stored only while they say something. */
const KEPT_WHEN_SET: ReadonlySet<string> = new Set(['pinned', 'datePrompt', 'modified']);

const pick = (m: Manifest, keys: readonly (keyof Manifest & string)[]): Partial<Manifest> =>
  Object.fromEntries(
    keys
      .filter((key) => m[key] !== undefined && (isSet(m[key]) || !KEPT_WHEN_SET.has(key)))
      .map((key) => [key, m[key]]),
  );

/** A record as its file holds it: the book's details, then the keys of other programs, and last the chapter tree. */
const orderedManifest = (m: Manifest): Partial<Manifest> => ({
  ...pick(m, DETAIL_KEYS),
  ...Object.fromEntries(Object.entries(m).filter(([key]) => !KNOWN_KEYS.has(key))),
  ...pick(m, TREE_KEYS),
});

/** The text of a record's file. */
export const manifestText = (m: Manifest): string => `${JSON.stringify(orderedManifest(m), null, 2)}\n`;
