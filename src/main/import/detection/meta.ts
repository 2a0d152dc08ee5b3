import type { ImportMeta } from '../../../shared/import/types.ts';

type Detail = Exclude<keyof ImportMeta, 'language' | 'series' | 'seriesNumber'>;

/** What stands on a copyright page. Numbers end with their line: below them there is often a year. */
const PATTERNS: Record<Detail, RegExp> = {
  // Thirteen digits that begin with 978 or 979, or ten of which the last may be an X.
  isbn: /ISBN(?:[- ]?1[03])?[:\s]*((?:97[89][-\p{Zs}]?)?(?:\d[-\p{Zs}]?){9}[\dXx])(?!\d)/u,
  lccn: /(?:Library of Congress Control Number|LCCN)[:\s]*([0-9]{4,}(?:[- ]?[0-9]+)?)/i,
  pcn: /Publisher Control Number[:\s]*([0-9]{2}[A-L][0-9]{2}[A-Z](?:\.\d+)?)/i,
  edition: /^[^\S\n]*((?:First|Second|Third|Fourth|Fifth|\d+(?:st|nd|rd|th))\s+(?:Edition|Printing)[^\n]*)/im,
  // Inside a sentence, a preface may tell who published the first edition.
  publisher: /(?:^|[.!?]["”’)]?)[^\S\n]*Published by\s+([^\n.]+)/im,
};

/** Takes the publishing details that are still missing in `meta` from a text. */
export function extractMeta(text: string, meta: ImportMeta): void {
  for (const [detail, pattern] of Object.entries(PATTERNS) as [Detail, RegExp][]) {
    if (meta[detail]) continue;
    const found = pattern.exec(text)?.[1]?.trim();
    if (!found) continue;
    meta[detail] = detail === 'isbn' ? found.replace(/\s/g, '') : detail === 'pcn' ? found.toUpperCase() : found;
  }
}
