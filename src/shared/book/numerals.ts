/** Numbers in words and in roman numerals, written and read. */

const ONES: readonly string[] =
  'Zero One Two Three Four Five Six Seven Eight Nine Ten Eleven Twelve Thirteen Fourteen Fifteen Sixteen Seventeen Eighteen Nineteen'.split(
    ' ',
  );
/** The words for 20, 30 … 90. */
const TENS: readonly string[] = 'Twenty Thirty Forty Fifty Sixty Seventy Eighty Ninety'.split(' ');
const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth'.split(' ');

/** A whole number in words up to 999 ("Three Hundred Forty-Two"), in digits above. */
export function numberToWords(n: number): string {
  if (n >= 1000) return String(n);
  if (n >= 100) {
    const rest = n % 100;
    return `${ONES[Math.floor(n / 100)]} Hundred${rest ? ` ${numberToWords(rest)}` : ''}`;
  }
  if (n < 20) return ONES[n] ?? String(n);
  const units = n % 10;
  return `${TENS[Math.floor(n / 10) - 2]}${units ? `-${ONES[units]}` : ''}`;
}

/** The lower-case words of 1 to 199, and the ordinals to tenth, with their numbers. */
const WORD_VALUES: ReadonlyMap<string, number> = new Map([
  ...Array.from({ length: 199 }, (_, i) => [numberToWords(i + 1).toLowerCase(), i + 1] as const),
  ...ORDINALS.map((word, i) => [word, i + 1] as const),
]);

const hyphenated = (text: string): string => text.trim().toLowerCase().replace(/\s+/g, '-');
/** LaTeX writes them as one word. */
const HYPHENATED_VALUES = new Map(
  [...WORD_VALUES].flatMap(([words, n]) =>
    [hyphenated(words), words.replace(/\W/g, '')].map((word) => [word, n] as const),
  ),
);

/** Reads "twenty one", "Twenty-One", "TWENTYONE" or "third", from 1 to 199; null for anything else. */
export const wordsToNumber = (text: string): number | null => HYPHENATED_VALUES.get(hyphenated(text)) ?? null;

const LETTER_VALUES: Record<string, number> = { i: 1, v: 5, x: 10, l: 50, c: 100, d: 500, m: 1000 };

/** Reads a roman numeral from 1 to 399 in either case, forms like iiii included; null for anything else. */
export function romanToNumber(text: string): number | null {
  if (!/^[ivxlcdm]+$/i.test(text)) return null;
  const values = Array.from(text.toLowerCase(), (letter) => LETTER_VALUES[letter] ?? 0);
  const total = values.reduce((sum, value, i) => sum + (value < (values[i + 1] ?? 0) ? -value : value), 0);
  return total >= 1 && total < 400 ? total : null;
}

const ROMAN: readonly [string, number][] = [
  ['m', 1000],
  ['cm', 900],
  ['d', 500],
  ['cd', 400],
  ['c', 100],
  ['xc', 90],
  ['l', 50],
  ['xl', 40],
  ['x', 10],
  ['ix', 9],
  ['v', 5],
  ['iv', 4],
  ['i', 1],
];

/** A whole number as a roman numeral, lower case unless asked; empty below 1. From 4000 on, "m" repeats. */
export function toRoman(n: number, upper = false): string {
  let rest = Number.isFinite(n) ? n : 0;
  let text = '';
  for (const [letters, value] of ROMAN) {
    while (rest >= value) {
      text += letters;
      rest -= value;
    }
  }
  return upper ? text.toUpperCase() : text;
}
