import type { StoredText } from './types.ts';

/** Reading values of unknown type, as files written by other programs hold them. Nothing here ever throws. */

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** A stored value as a record; an empty one when it is none. */
export const recordOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});

/** A stored value as a list; an empty one when it is none. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The records of a stored list; none when it is no list. */
export const recordsOf = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : [];

/** What a record says itself under a key, whatever it inherits. */
export const memberOf = <Value>(record: Readonly<Record<string, Value>>, key: string): Value | undefined =>
  Object.hasOwn(record, key) ? record[key] : undefined;

/** Whether a value has members to read. A list counts: it just has none of the expected ones. */
export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

/** The objects of a stored list; none when it is no list. */
export const objectsOf = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isObject) : [];

/** A text that stays as it was stored, whatever its type; the empty text when there is none. */
export const asRead = (value: unknown): StoredText => value ?? '';

/** Whether a value counts as set: anything but a missing value, null, false, 0 and the empty text. */
export const isSet = (value: unknown): boolean => Boolean(value);

/** Any stored value as text; a missing one and null give the empty text, a list its texts joined by commas. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === undefined || value === null) return '';
  if (Array.isArray(value)) return value.map(textOf).join(', ');
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

export const isText = (value: unknown): value is string => typeof value === 'string';

/** Whether a value is a list of nothing but texts. */
export const isTexts = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText);

/** A value that is a text; the empty text for any other. */
export const stringOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/** A value as text when it is set, else the fallback. */
export const setText = (value: unknown, fallback = ''): string => (isSet(value) ? textOf(value) : fallback);

const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;

/**
 * A value as a number: numbers, texts that hold a decimal number, true as 1; blank texts, false and null as 0.
 * Anything else is NaN.
 */
export function toNumber(value: unknown): number {
  if (typeof value === 'number') return value;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (value === null) return 0;
  if (typeof value !== 'string') return Number.NaN;
  const text = value.trim();
  if (text === '') return 0;
  return DECIMAL.test(text) ? Number(text) : Number.NaN;
}

/** A value as a finite number, else the fallback. */
export function numberOr(value: unknown, fallback: number): number {
  const number = toNumber(value);
  return Number.isFinite(number) ? number : fallback;
}

/** A value as a finite number above 0, else the fallback. */
export const positiveOr = (value: unknown, fallback: number): number => {
  const number = numberOr(value, 0);
  return number > 0 ? number : fallback;
};

export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value));

/** A shallow copy of a record from a file, without a member named `__proto__`, which plain copying could act on. */
export const copyRecord = (record: object): Record<string, unknown> =>
  Object.fromEntries(Object.entries(record).filter(([key]) => key !== '__proto__'));

/** A stored choice when it is an id of its table, else the fallback. */
export const idIn = <Id extends string>(table: readonly { readonly id: Id }[], value: unknown, fallback: Id): Id =>
  table.find(({ id }) => id === value)?.id ?? fallback;

/** Whether a value is a text that is not blank. */
export const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** "A", "A and B", "A, B and C". */
export const inWords = (list: readonly string[]): string =>
  list.length < 2 ? list.join() : `${list.slice(0, -1).join(', ')} and ${list.at(-1)}`;

/** Line feeds for every kind of line end. */
export const withLineFeeds = (text: string): string => (text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text);

/** One form for names and titles, however their accents and apostrophes were typed. */
export const withPlainApostrophes = (text: string): string => text.normalize('NFC').replace(/[’‘]/g, "'");

/** Makes one character of a letter and its accents, where there is one. All else stays as it is. */
export const withJoinedAccents = (text: string): string =>
  text.replace(/.[\u0300-\u036f]+/g, (letter) => {
    const joined = letter.normalize('NFC');
    return joined.length === 1 ? joined : letter;
  });

/** A text with straight quotation marks and apostrophes. Each character stays in its place. */
export const withPlainQuotes = (text: string): string => text.replace(/[‘’]/g, "'").replace(/[“”]/g, '"');

/** A text as a part of a regular expression that finds it as it is. */
export const escapeRegExp = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

/** One form for what is searched by hand. In Turkish, "İ" and "I" are "i" and "ı" as small letters. */
export const searchKey = (text: string): string =>
  withPlainApostrophes(text)
    .toLowerCase()
    .replace(/i\u0307|ı/g, 'i');

/** How many signs two texts have in common from their beginning. */
export function commonPrefixLength(a: string, b: string): number {
  let length = 0;
  while (length < a.length && length < b.length && a[length] === b[length]) length++;
  return length;
}

/** How many they have in common up to their end. */
export function commonSuffixLength(a: string, b: string): number {
  let length = 0;
  while (length < a.length && length < b.length && a.at(-1 - length) === b.at(-1 - length)) length++;
  return length;
}

/** Any value as text on one line: every run of white space as one blank, none at the ends. */
export const oneLine = (value: unknown): string => textOf(value).replace(/\s+/g, ' ').trim();

/** The first `max` UTF-16 units of a text, or one less where the cut would halve a character. */
export const cutText = (text: string, max: number): string =>
  text.length > max ? text.slice(0, max).replace(/[\ud800-\udbff]$/, '') : text;

/** A text of at most `max` UTF-16 units. Of a longer one its first `kept`, with an ellipsis. */
export const shorten = (text: string, max: number, kept: number = max - 1): string =>
  text.length > max ? `${cutText(text, kept)}…` : text;
