import type { Json } from '../client/index.ts';

export interface EditorReply {
  review?: unknown;
  issues?: unknown;
  /** The reply was cut off; this is what was whole. */
  truncated?: boolean;
}

/** Reads a review, also from a reply that broke off. Null when nothing of it is whole. */
export function parseEditorJson(reply: string): EditorReply | null {
  const text = reply
    .trim()
    .replace(/^```[a-z]*\s*/i, '')
    .replace(/\s*```$/, '');
  const whole = objectIn(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1));
  if (whole) return whole;
  const issues = wholeIssues(text);
  const review = wholeReview(text);
  return issues.length || review ? { review, issues, truncated: true } : null;
}

function objectIn(text: string): Json {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** The issues that are complete in a reply whose end is missing. */
function wholeIssues(text: string): Json[] {
  const key = text.indexOf('"issues"');
  const start = key < 0 ? -1 : text.indexOf('[', key);
  if (start < 0) return [];
  const issues: Json[] = [];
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
    else if (character === '}' && --depth === 0) issues.push(objectIn(text.slice(opened, at + 1)));
    else if (character === ']' && depth === 0) break;
  }
  return issues.filter(Boolean);
}

function wholeReview(text: string): string {
  const [, string] = text.match(/"review"\s*:\s*("(?:[^"\\]|\\.)*")/s) ?? [];
  const review = string && objectIn(string);
  return typeof review === 'string' ? review : '';
}
