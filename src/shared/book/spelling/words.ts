/** A word and its place in a text, `to` exclusive. */
export interface WordSpan {
  word: string;
  from: number;
  to: number;
}

const WEB_ADDRESS = /\b(?:https?:\/\/|www\.)\S*/gi;
const MAIL_ADDRESS = /(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g;
const WORD = /[\p{L}\p{M}\p{Nd}]+(?:['’][\p{L}\p{M}\p{Nd}]+)*/gu;
/** The same in a text without other letters than these, as nearly every English paragraph is; it takes half the time. */
const ASCII_WORD = /[A-Za-z0-9]+(?:['’][A-Za-z0-9]+)*/g;
const HAS_OTHER_LETTERS = /[^\0-\x7f\u2000-\u206f]/;

/** Whether a word is checked at all: not single letters, words with digits, or words in capitals. */
export const checkable = (word: string): boolean =>
  word.length > 1 && !/\p{Nd}/u.test(word) && (word !== word.toUpperCase() || word === word.toLowerCase());

const HAS_ADDRESS = /@|:\/\/|www\./i;

/** Every word of a text, as the expression matched it; web and mail addresses hold none. */
export function everyWord(text: string): RegExpStringIterator<RegExpExecArray> {
  const blank = (address: string): string => ' '.repeat(address.length);
  const prose = HAS_ADDRESS.test(text) ? text.replace(WEB_ADDRESS, blank).replace(MAIL_ADDRESS, blank) : text;
  return prose.matchAll(HAS_OTHER_LETTERS.test(prose) ? WORD : ASCII_WORD);
}

export const spanOf = ({ 0: word, index }: RegExpExecArray): WordSpan => ({
  word,
  from: index,
  to: index + word.length,
});

/** The words of a text that are to be checked. */
export const wordsIn = (text: string): WordSpan[] =>
  Array.from(everyWord(text), spanOf).filter(({ word }) => checkable(word));

/** A word with straight apostrophes, the form in which words are stored and compared. */
export const plainWord = (word: string): string => word.replaceAll('’', "'");

const WORD_MAX = 80;

/** A word as it is stored: with straight apostrophes, and no longer than any real one. */
export const storedWord = (word: string): string => plainWord(word).slice(0, WORD_MAX);
