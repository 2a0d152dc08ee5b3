/** Nothing shorter is a key of any service; striking it out would only garble sentences. */
const SHORTEST_KEY = 6;

/** Every key and token that was to be sent since the start, as a message could repeat it. */
const known = new Set<string>();

/** From here on, no message of an AI service's failure shows this key. */
export function noteKey(key: string): void {
  if (key.length < SHORTEST_KEY) return;
  for (const form of [key, JSON.stringify(key).slice(1, -1), encodeURIComponent(key.toWellFormed())]) known.add(form);
}

/** A text of others without the keys that it repeats. */
export const withoutKeys = (text: string): string =>
  [...known].sort((a, b) => b.length - a.length).reduce((rest, key) => rest.replaceAll(key, '…'), text);

const LONGEST_EXCERPT = 300;

/** The beginning of what a service said, for a message. Half a key at its end would be one that nobody finds any more. */
export const excerptOf = (text: string): string => withoutKeys(text).slice(0, LONGEST_EXCERPT);

/** Whether a request's header can hold it: no line breaks, no characters beyond Latin-1. */
export const fitsHeader = (value: string): boolean => /^[\t\x20-\x7e\x80-\xff]*$/.test(value);
