import { isRecord, isSet, listOf, recordOf } from '../../../shared/book/values.ts';

/** Whether a cleaned value still says all that the stored one says. */
export function contains(cleaned: unknown, stored: unknown): boolean {
  if (Array.isArray(stored)) {
    const items = listOf(cleaned);
    return stored.every((item, at) => contains(items[at], item) || items.some((other) => contains(other, item)));
  }
  if (isRecord(stored)) {
    const members = new Map(Object.entries(recordOf(cleaned)));
    return Object.entries(stored).every(([key, value]) => !isSet(value) || contains(members.get(key), value));
  }
  return cleaned === stored || !isSet(stored);
}
