import { stringOf } from '../../../shared/book/values.ts';
import { parsedJson, unfenced, wholeObjects } from '../wholeObjects.ts';

export interface EditorReply {
  review?: unknown;
  issues?: unknown;
  /** The reply was cut off; this is what was whole. */
  truncated?: boolean;
}

/** Reads a review, also from a reply that broke off. Null when nothing of it is whole. */
export function parseEditorJson(reply: string): EditorReply | null {
  const text = unfenced(reply);
  const whole = parsedJson(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1));
  if (whole) return whole;
  const issues = wholeObjects(text, text.indexOf('"issues"'));
  const review = wholeReview(text);
  return issues.length || review ? { review, issues, truncated: true } : null;
}

function wholeReview(text: string): string {
  const [, string] = text.match(/"review"\s*:\s*("(?:[^"\\]|\\.)*")/s) ?? [];
  return stringOf(string && parsedJson(string));
}
