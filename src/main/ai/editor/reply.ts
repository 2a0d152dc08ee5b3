import { stringOf } from '../../../shared/book/values.ts';
import type { Json } from '../client/index.ts';
import { jsonIn, parsedJson, unframed, wholeObjects } from '../wholeObjects.ts';

export interface EditorReply {
  review?: unknown;
  issues?: unknown;
  /** The reply was cut off; this is what was whole. */
  truncated?: boolean;
}

/**
 * Reads a review, also from a reply that broke off or that is only the list of findings. Null when the reply is none, or
 * nothing of it is whole.
 */
export function parseEditorJson(text: string): EditorReply | null {
  const { start, value: whole } = jsonIn(text);
  const isList = text[start] === '[';
  const found = unframed(whole, isReview);
  if (found) return found;
  if (isList && whole) return { issues: whole };
  const issues = wholeObjects(text, isList ? start : text.indexOf('"issues"'));
  const review = wholeReview(text);
  return issues.length || review ? { review, issues, truncated: true } : null;
}

const isReview = (value: Json): boolean => Array.isArray(value?.issues) || stringOf(value?.review).trim() !== '';

function wholeReview(text: string): string {
  const [, string] = text.match(/"review"\s*:\s*("(?:[^"\\]|\\.)*")/s) ?? [];
  return stringOf(string && parsedJson(string));
}
