import { isRecord, memberOf } from './values.ts';

/** Far more than any record has. The parser takes a minute over millions, and nobody else gets a turn meanwhile. */
const MOST_LEVELS = 1000;

/** Reads JSON that another program may have written, whatever it holds. Fails when it cannot be read. */
export function readJson(text: string): unknown {
  if (isTooDeep(text)) throw new SyntaxError('too many brackets are open in it');
  return JSON.parse(text.replace(/^\uFEFF/, ''));
}

function isTooDeep(text: string): boolean {
  let levels = 0;
  let isInString = false;
  for (let at = 0; at < text.length && levels <= MOST_LEVELS; at++) {
    const sign = text[at]!;
    if (sign === '"') isInString = !isInString;
    else if (isInString) at += sign === '\\' ? 1 : 0;
    else if (sign === '{' || sign === '[') levels++;
    else if (sign === '}' || sign === ']') levels--;
  }
  return levels > MOST_LEVELS;
}

/**
 * A text form of a JSON value: the members of every object sorted by key. Two values have the same text exactly when
 * they are equal as JSON values. An absent value gives the empty text, which no other value has.
 */
export function canon(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map((item) => canon(item) || 'null').join()}]`;
  if (!isRecord(value)) return JSON.stringify(value) ?? '';
  const members = Object.keys(value)
    .sort()
    .map((key) => [JSON.stringify(key), canon(value[key])] as const)
    .filter(([, text]) => text !== '');
  return `{${members.map((member) => member.join(':')).join()}}`;
}

/** The one equality of book data: objects are equal with the same members in any order. */
export function same(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  // Whole lists are compared while the writer types: to write both sides out as text would be felt.
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((item, at) => same(item ?? null, b[at] ?? null));
  if (!isRecord(a) || !isRecord(b)) return canon(a) === canon(b);
  return [...Object.keys(a), ...Object.keys(b).filter((key) => !Object.hasOwn(a, key))].every((key) =>
    same(memberOf(a, key), memberOf(b, key)),
  );
}
