import type { Json } from './client/index.ts';

/** A reply without white space and a code fence around it. */
export const unfenced = (reply: string): string =>
  reply
    .trim()
    .replace(/^```[a-z]*\s*/i, '')
    .replace(/(?<!\s)\s*```$/, '');

/** Null when the text is no JSON. */
export function parsedJson(text: string): Json {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** The objects that are complete in a list of a reply, whose end may be missing. The list begins at the next "[". */
export function wholeObjects(text: string, from: number): Json[] {
  const start = from < 0 ? -1 : text.indexOf('[', from);
  if (start < 0) return [];
  const objects: Json[] = [];
  let depth = 0;
  let opened = 0;
  let isInString = false;
  for (let at = start + 1; at < text.length; at++) {
    const character = text[at];
    if (isInString) {
      if (character === '\\') at++;
      else if (character === '"') isInString = false;
    } else if (character === '"') isInString = true;
    else if (character === '{' && depth++ === 0) opened = at;
    else if (character === '}' && --depth === 0) objects.push(parsedJson(text.slice(opened, at + 1)));
    else if (character === ']' && depth === 0) break;
  }
  return objects.filter(Boolean);
}
