import { isRecord, memberOf } from './values.ts';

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
