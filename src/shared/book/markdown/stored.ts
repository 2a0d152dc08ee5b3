import { withLineFeeds } from '../values.ts';
export const stripBom = (text: string): string => (text.startsWith('\uFEFF') ? text.slice(1) : text);

/** The stored form of a chapter: line feeds, no byte-order mark, no white space at its end but one final line feed. */
export function normalizeMd(text: string | null | undefined): string {
  const body = withLineFeeds(stripBom(text ?? '')).trimEnd();
  return body && `${body}\n`;
}
