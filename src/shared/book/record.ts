import { normalizeCaptionStyle } from './captions.ts';
import type {
  BodyEntry,
  ChapterEntry,
  ContributorEntry,
  IsbnEntry,
  Manifest,
  PartEntry,
  Statement,
  StoredText,
  Structure,
} from './types.ts';
import { IDS_MADE_UP } from './types.ts';
import { copyRecord, isSet, numberOr, setText, textOf } from './values.ts';

/** The file name of a book's record. */
export const MANIFEST = 'book.json';

/** What the normalizing of a record needs from outside. */
export interface ReadingContext {
  /** The name of the book's folder, its title when the record has none. */
  folder: string;
  /** The time of this reading, as an ISO text. */
  now: string;
  /** The SHA-1 digest of a text's UTF-8 bytes, in lower-case hexadecimal. */
  sha1(text: string): string;
}

const ID_LENGTH = 10;

/** A new random id for a book, a chapter or a part: 10 lower-case hexadecimal characters. */
export const newId = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(ID_LENGTH / 2)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  );

const isId = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** An id as part of a file name: itself when it is harmless there, else a digest of it. */
export const idForFileName = (id: string, sha1: ReadingContext['sha1']): string =>
  /^[A-Za-z0-9_-]{1,64}$/.test(id) ? id : sha1(id).slice(0, ID_LENGTH);

/** Whether a value has members to read. A list counts: it just has none of the expected ones. */
const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
const objectsOf = (value: unknown): Record<string, unknown>[] => (Array.isArray(value) ? value.filter(isObject) : []);

/** A text that stays as it was stored, whatever its type; the empty text when there is none. */
const asRead = (value: unknown): StoredText => value ?? '';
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
 * The ids of a stored chapter tree, each with the entry that bears it. Where another program copied an entry with its
 * id, that is the first one: an edit of the copy would reach the original.
 */
function idBearers({ front, body, back }: Record<string, unknown>): Map<string, object> {
  const bearers = new Map<string, object>();
  const inBody = objectsOf(body).flatMap((entry) =>
    entry.type === 'part' ? [entry, ...objectsOf(entry.chapters)] : [entry],
  );
  for (const entry of [...objectsOf(front), ...inBody, ...objectsOf(back)])
    if (isId(entry.id) && !bearers.has(entry.id)) bearers.set(entry.id, entry);
  return bearers;
}

/**
 * Reads the chapter tree. An entry without an id of its own gets one made of what it holds, so that every reading of an
 * unchanged file gives the same ids; `madeUp` hears of each.
 */
function structureOf(raw: Record<string, unknown>, sha1: ReadingContext['sha1'], madeUp: () => void): Structure {
  const bearers = idBearers(raw);
  const idOf = (entry: Record<string, unknown>, derivedFrom: (count: number) => string): string => {
    if (isId(entry.id) && bearers.get(entry.id) === entry) return entry.id;
    madeUp();
    for (let count = 1; ; count++) {
      const id = sha1(derivedFrom(count)).slice(0, ID_LENGTH);
      if (bearers.has(id)) continue;
      bearers.set(id, entry);
      return id;
    }
  };
  let unnamedParts = 0;

  const chapter = (entry: Record<string, unknown>): ChapterEntry => {
    const { type, id, title, file, unnumbered, ...others } = copyRecord(entry);
    return {
      type: 'chapter',
      id: idOf(entry, (count) => `${setText(file)}#${count}`),
      title: asRead(title),
      file: typeof file === 'string' ? file : '',
      ...(unnumbered === true && { unnumbered }),
      ...others,
    };
  };
  const part = (entry: Record<string, unknown>): PartEntry => {
    const { type, id, title, numbering, chapters, ...others } = copyRecord(entry);
    return {
      type: 'part',
      id: idOf(entry, () => `part#${++unnamedParts}#${textOf(title)}`),
      title: asRead(title),
      numbering: numbering === 'independent' ? numbering : 'global',
      ...others,
      chapters: objectsOf(chapters).map(chapter),
    };
  };

  // The body comes last: equal entries without ids are counted in this order.
  const front = objectsOf(raw.front).map(chapter);
  const back = objectsOf(raw.back).map(chapter);
  const body = objectsOf(raw.body).map((entry): BodyEntry => (entry.type === 'part' ? part(entry) : chapter(entry)));
  return { front, body, back };
}

/**
 * A book's record from the parsed JSON of its file, or from one built in memory. It never fails: what is missing or
 * of a wrong type gives way to its default, and unknown keys stay. `raw` is not changed.
 */
export function normalizeRecord(value: unknown, { folder, now, sha1 }: ReadingContext): Manifest {
  const raw = isObject(value) && !Array.isArray(value) ? value : {};
  const { isbn, ...stored } = copyRecord(raw);
  let idsMadeUp = !isId(raw.id);
  const structure = structureOf(raw, sha1, () => {
    idsMadeUp = true;
  });
  const created = whenSet(raw.created, now);
  return {
    ...stored,
    app: 'Marrowleaf',
    formatVersion: 1,
    id: isId(raw.id) ? raw.id : newId(),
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
    created,
    modified: whenSet(raw.modified, created),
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
const KEPT_WHEN_SET: ReadonlySet<string> = new Set(['pinned', 'datePrompt']);

const pick = (m: Manifest, keys: readonly (keyof Manifest & string)[]): Partial<Manifest> =>
  Object.fromEntries(
    keys
      .filter((key) => m[key] !== undefined && (isSet(m[key]) || !KEPT_WHEN_SET.has(key)))
      .map((key) => [key, m[key]]),
  );

/** The keys of a record that the program knows, in the order in which they are stored. */
export const knownManifest = (m: Manifest): Partial<Manifest> => pick(m, [...DETAIL_KEYS, ...TREE_KEYS]);

/** A record as its file holds it: the book's details, then the keys of other programs, and last the chapter tree. */
export const orderedManifest = (m: Manifest): Partial<Manifest> => ({
  ...pick(m, DETAIL_KEYS),
  ...Object.fromEntries(Object.entries(m).filter(([key]) => !KNOWN_KEYS.has(key))),
  ...pick(m, TREE_KEYS),
});

/** The text of a record's file. */
export const manifestText = (m: Manifest): string => `${JSON.stringify(orderedManifest(m), null, 2)}\n`;
