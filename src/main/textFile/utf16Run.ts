/**
 * Stretches of UTF-16LE inside a file of 8-bit text: what another program's append redirection leaves behind.
 * A NUL byte gives them away, since it is the high byte of every Latin letter there.
 */

/**
 * High bytes that ordinary 8-bit text never holds: all control bytes but tab, line feed, form feed, carriage return
 * and end-of-file mark. They stand for Latin Extended, Greek, Cyrillic, Hebrew, Arabic, Thai, Vietnamese and others.
 */
const CONTROL_HIGH = new Set(
  Array.from({ length: 0x1f }, (_, i) => i + 1).filter((byte) => ![0x09, 0x0a, 0x0c, 0x0d, 0x1a].includes(byte)),
);
/** Low bytes under the high byte 0x20: spaces, dashes, quotation marks, ellipsis, primes and the euro sign. */
const PUNCT = new Set([
  0x02, 0x03, 0x09, 0x0b, 0x10, 0x11, 0x13, 0x14, 0x15, 0x18, 0x19, 0x1a, 0x1c, 0x1d, 0x1e, 0x20, 0x21, 0x22, 0x26,
  0x2f, 0x30, 0x32, 0x33, 0x39, 0x3a, 0xac,
]);
/** Those that are control bytes themselves: with a space after them they cannot be 8-bit text. */
const PUNCT_START = new Set([...PUNCT].filter((byte) => byte < 0x20 && byte !== 0x09));

const isEastAsianHigh = (high: number) =>
  (high >= 0x30 && high <= 0x9f) || (high >= 0xac && high <= 0xd7) || high === 0xff;

const canStart = (low: number, high: number) => CONTROL_HIGH.has(high) || (high === 0x20 && PUNCT_START.has(low));

export interface Utf16Run {
  start: number;
  end: number;
  /** What stands before the run may belong to it. */
  guessed: boolean;
}

/** The run of UTF-16LE around the NUL byte at `nul`, looking back no further than `from`. It may turn out empty. */
export function utf16RunAround(bytes: Uint8Array, nul: number, from: number, eastAsian: boolean): Utf16Run {
  let start = nul - 1;
  while (start - 2 >= from && canStart(bytes[start - 2]!, bytes[start - 1]!)) start -= 2;

  let wider = start;
  while (wider - 2 >= from) {
    const low = bytes[wider - 2]!;
    const high = bytes[wider - 1]!;
    if (!canStart(low, high) && !isEastAsianHigh(high)) break;
    wider -= 2;
  }
  // Two ASCII letters read as one unit look like a CJK ideograph: only a line start in an East Asian book is certain.
  const isCertain = eastAsian && (wider === from || bytes[wider - 1] === 0x0a);
  const guessed = wider < start && !isCertain;
  if (!guessed) start = wider;
  return { start, end: start < from ? start : runEnd(bytes, start, eastAsian), guessed };
}

function runEnd(bytes: Uint8Array, start: number, eastAsian: boolean): number {
  let at = start;
  for (;;) {
    const length = unitLength(bytes, at);
    if (length) {
      at += length;
      continue;
    }
    // Symbols and ideographs count only between certain units, as before the line break that ends an appended line:
    // 8-bit text read in pairs looks like them.
    let next = at;
    while (isExtra(bytes, next, eastAsian)) next += 2;
    if (next === at || !unitLength(bytes, next)) return at;
    at = next;
  }
}

/** The length of the UTF-16LE character at `at` when it is certainly one, else 0. */
function unitLength(bytes: Uint8Array, at: number): 0 | 2 | 4 {
  if (at + 1 >= bytes.length) return 0;
  const low = bytes[at]!;
  const high = bytes[at + 1]!;
  if (high >= 0xd8 && high <= 0xdb) {
    const second = bytes[at + 3];
    return second !== undefined && second >= 0xdc && second <= 0xdf ? 4 : 0;
  }
  const isUnit =
    (high === 0x00 && low !== 0x00) ||
    CONTROL_HIGH.has(high) ||
    (high === 0x20 && PUNCT.has(low)) ||
    (high === 0x21 && low === 0x22) || // ™
    (high === 0x09 && low < 0x80); // Devanagari
  return isUnit ? 2 : 0;
}

function isExtra(bytes: Uint8Array, at: number, eastAsian: boolean): boolean {
  if (at + 1 >= bytes.length) return false;
  const low = bytes[at]!;
  const high = bytes[at + 1]!;
  const isSymbol = high >= 0x20 && high <= 0x2b;
  const isVariationSelector = high === 0xfe && low <= 0x0f;
  return isSymbol || isVariationSelector || (eastAsian && isEastAsianHigh(high));
}
