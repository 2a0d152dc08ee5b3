import { withoutOffer } from '../../ai/talk.ts';

// What an AI gives back can be megabytes of any shape, so it is read in one pass that looks at the start of each line.

/** A longer line never names a file. */
export const MARK_MAX = 300;

export const isBlank = (char: string | undefined) => char === ' ' || char === '\t';

/** Where the line that begins at `start` has its first character that is no blank. */
export function firstCharOf(text: string, start: number): number {
  let at = start;
  while (isBlank(text[at])) at++;
  return at;
}

/** Whether a header opens behind the line that ends at `lineEnd`. */
export const opensHeader = (text: string, lineEnd: number): boolean => {
  let start = lineEnd + 1;
  for (;;) {
    const end = text.indexOf('\n', start);
    const first = firstCharOf(text, start);
    if (end < 0 || first < end) return text.startsWith('id:', start) || text.startsWith('name:', start);
    start = end + 1;
  }
};

/** Calls `look` for each line that begins, behind blanks, with one of the characters. It ends the search with `true`. */
export function eachLineWith(text: string, chars: string, look: (start: number, end: number) => unknown): void {
  for (let start = 0; start < text.length; ) {
    const found = text.indexOf('\n', start);
    const end = found < 0 ? text.length : found;
    const first = firstCharOf(text, start);
    if (first < end && chars.includes(text[first]!) && look(start, end) === true) return;
    start = end + 1;
  }
}

const WHAT_IS_OFFERED =
  /\b(?:entr(?:y|ies)|characters?|cast|files?|notes?|chapters?|sections?|database|details?|format|zip|changes|adjust\w*|anything|more|me to|this helps|einträge|figuren|dateien|fiches|personnages|fichiers|entradas|personajes|archivos|schede|personaggi)\b/i;

/** What announces the next file: a rule, a heading of another level than an entry's sections, or both. */
const ANNOUNCEMENT = /(?:\n\n---)?(?:(?<!\n)\n+(?:#|#{3,6}) [^\n]*)?$/;

/** A file's text without the white space around it and what the AI says behind it; empty for none. */
export function tidied(text: string): string {
  const body = withoutOffer(text.trim(), WHAT_IS_OFFERED).replace(ANNOUNCEMENT, '').trimEnd();
  return body && `${body}\n`;
}

export const isFence = (text: string, at: number): boolean => text.startsWith('```', at) || text.startsWith('~~~', at);
