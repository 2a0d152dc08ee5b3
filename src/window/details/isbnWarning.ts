const THIRTEEN = 'This ISBN-13 check digit does not match — please double-check it.';
const TEN = 'This ISBN-10 check digit does not match — please double-check it.';

/** What looks wrong about an ISBN, or the empty text. The check digits are those of ISO 2108. */
export function isbnWarning(text: string): string {
  const isbn = text.replace(/[\s-]/g, '').toUpperCase();
  if (!isbn) return '';
  const digits = Array.from(isbn, (character) => (character === 'X' ? 10 : Number(character)));
  const sum = (weight: (at: number) => number) => digits.reduce((total, digit, at) => total + digit * weight(at), 0);
  if (/^[0-9]{13}$/.test(isbn)) return sum((at) => (at % 2 ? 3 : 1)) % 10 ? THIRTEEN : '';
  if (/^[0-9]{9}[0-9X]$/.test(isbn)) return sum((at) => 10 - at) % 11 ? TEN : '';
  return 'An ISBN normally has 10 or 13 digits.';
}
