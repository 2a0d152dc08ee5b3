import { isRecord } from './values.ts';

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
export const same = (a: unknown, b: unknown): boolean => a === b || canon(a) === canon(b);
