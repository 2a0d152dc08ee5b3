const OTHER = 1;
const JOINER = 2;
const LETTER = 3;

const kindOf = (character: string): number =>
  /[\p{L}\p{N}]/u.test(character) ? LETTER : /['’.-]/.test(character) ? JOINER : OTHER;

/** The kinds of the characters met so far, by code point. */
const known = new Uint8Array(0x11_0000);

/**
 * Words are letters and digits, joined by a single apostrophe, hyphen or full stop: "don't" and "3.14" are one each.
 * Counted character by character: a list of the words of a long chapter takes twenty times as long.
 */
export function countWords(text: string): number {
  let words = 0;
  let before = OTHER;
  for (let at = 0; at < text.length; at++) {
    const point = text.codePointAt(at)!;
    known[point] ||= kindOf(String.fromCodePoint(point));
    const kind = known[point];
    if (point > 0xffff) at++;
    if (kind === LETTER && before === OTHER) words++;
    before = kind === JOINER && before !== LETTER ? OTHER : kind;
  }
  return words;
}
