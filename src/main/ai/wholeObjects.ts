import type { Json } from './client/index.ts';

const parse = (text: string): Json => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};

/**
 * Null when the text is no JSON. What models get wrong in it is put right: commas too many, and line breaks, quotation marks
 * and needless backslashes in a string.
 */
export const parsedJson = (text: string): Json => parse(text) ?? parse(repaired(text));

/** A quotation mark ends a string only where JSON could go on. */
const STRING_OR_SPARE_COMMA =
  /"([^"\\]*(?:(?:\\.|"(?!\s*(?:[:}\]]|$|,\s*(?:["{}[\]\d,-]|true|false|null))))[^"\\]*)*)("?)|,(?=\s*[,}\]])/gs;
/** What may not stand in a string as it is, with the backslashes that are sound. */
const IN_STRING = /\\(?:["\\/bfnrt]|u[\da-f]{4})|\\|"|\p{Cc}/giu;

const repaired = (text: string): string =>
  text.replace(STRING_OR_SPARE_COMMA, (_, words?: string, end?: string) =>
    words === undefined ? '' : `"${words.replace(IN_STRING, soundSign)}${end}`,
  );

function soundSign(sign: string): string {
  if (sign === '\\') return '';
  return sign.length > 1 ? sign : JSON.stringify(sign).slice(1, -1);
}

/** The part of an answer that is meant, which some models put into a frame of its own. */
export const unframed = (value: Json, isMeant: (part: Json) => boolean): Json =>
  [value, ...Object.values(value ?? {})].find(isMeant);

const MOST_ENDS = 4;

/** The JSON in a reply, whatever is said around it: where it begins, and its value, null for one that is not whole. */
export function jsonIn(text: string): { start: number; value: Json } {
  const start = text.search(/\{\s*["}]|\[\s*[{\]]/);
  const sign = text[start] === '[' ? ']' : '}';
  let end = text.lastIndexOf(sign);
  let value: Json = null;
  // What is said behind it can have such signs, too.
  for (let tries = 0; tries < MOST_ENDS && !value && end > start; tries++) {
    value = parsedJson(text.slice(start, end + 1));
    end = text.lastIndexOf(sign, end - 1);
  }
  return { start, value };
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
