import { numberToWords, toRoman } from './numerals.ts';
import type { SeriesNumbering } from './types.ts';
import { idIn, recordOf, textOf } from './values.ts';

/** The line that names a book's series and its place in it. */

const DEFAULT_NUMBERING: Readonly<SeriesNumbering> = { word: 'Book', numerals: 'arabic', order: 'nameFirst' };

export const SERIES_WORDS = [
  { id: 'Book', label: 'Book' },
  { id: 'Volume', label: 'Volume' },
  { id: 'Vol.', label: 'Vol.' },
  { id: 'No.', label: 'No.' },
  { id: '', label: 'No word' },
] as const;

export const SERIES_NUMERALS = [
  { id: 'arabic', label: '2' },
  { id: 'words', label: 'Two' },
  { id: 'roman', label: 'II' },
] as const;

export const SERIES_ORDERS = [
  { id: 'nameFirst', label: 'Series first' },
  { id: 'numberFirst', label: 'Number first' },
] as const;

/** A book's number in its series, trimmed: 2, or 2.5 for a novella between two books. */
export const SERIES_NUMBER_RE = /^\d{1,4}(\.\d{1,2})?$/;

/** Why a book cannot have a text as its number in its series. It can do without one. */
export const seriesNumberFault = (number: string): string | undefined =>
  number && !SERIES_NUMBER_RE.test(number) ? 'The number in the series must be a number, such as 2 or 2.5.' : undefined;

/** What the writer reads before the books of a series start to share, which cannot be undone. */
export const SHARE_WARNING = {
  characters:
    'Every book in this series will use one shared set of characters. Books that have their own characters are merged into it, one at a time, after a review of who is who. Sharing cannot be turned off again, and a book taken out of the series later starts with no characters of its own.',
  dictionary:
    'Every book in this series will use one shared spell-check dictionary: the words each book has added are put together. Sharing cannot be turned off again, and a book taken out of the series later starts with an empty dictionary of its own. (Words a book ignores stay with that book.)',
} as const;

/** A complete wording from any stored value. */
export function cleanNumbering(value: unknown): SeriesNumbering {
  const stored = recordOf(value);
  return {
    word: idIn(SERIES_WORDS, stored.word, DEFAULT_NUMBERING.word),
    numerals: idIn(SERIES_NUMERALS, stored.numerals, DEFAULT_NUMBERING.numerals),
    order: idIn(SERIES_ORDERS, stored.order, DEFAULT_NUMBERING.order),
  };
}

/** A whole number from 0 to 99 in words; null for any other. */
const numberWords = (n: number): string | null => (Number.isInteger(n) && n >= 0 && n < 100 ? numberToWords(n) : null);

/** A book's number as its series writes it. A number with a fraction stays in digits. */
export function seriesNumeral(number: unknown, numerals: unknown): string {
  const text = textOf(number).trim();
  if (!/^\d+$/.test(text)) return text;
  const n = Number(text);
  if (numerals === 'roman' && n >= 1 && n < 4000) return toRoman(n, true);
  if (numerals === 'words') return numberWords(n) ?? text;
  return text.replace(/^0+(?=\d)/, '');
}

/** "The Long Tide, Book 2": empty without a name, the name alone without a number. */
export function seriesLineText(name: unknown, number: unknown, numbering?: unknown): string {
  const series = textOf(name).trim();
  const { word, numerals, order } = cleanNumbering(numbering);
  const numeral = seriesNumeral(number, numerals);
  if (!series || !numeral) return series;
  if (!word) return `${series} ${numeral}`;
  return order === 'numberFirst' ? `${word} ${numeral} of ${series}` : `${series}, ${word} ${numeral}`;
}
