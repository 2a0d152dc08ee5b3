/** A word and its place in a text, `to` exclusive. */
export interface WordSpan {
  word: string;
  from: number;
  to: number;
}

const WEB_ADDRESS = /\b(?:https?:\/\/|www\.)\S*/gi;
const MAIL_ADDRESS = /(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g;
const WORD = /[\p{L}\p{M}\p{Nd}]+(?:['’][\p{L}\p{M}\p{Nd}]+)*/gu;

/** Whether a word is checked at all: not single letters, words with digits, or words in capitals. */
export const checkable = (word: string): boolean =>
  word.length > 1 && !/\p{Nd}/u.test(word) && (word !== word.toUpperCase() || word === word.toLowerCase());

/** The words of a text that are to be checked; web and mail addresses hold none. */
export function wordsIn(text: string): WordSpan[] {
  const blank = (address: string): string => ' '.repeat(address.length);
  const prose = text.replace(WEB_ADDRESS, blank).replace(MAIL_ADDRESS, blank);
  return Array.from(prose.matchAll(WORD), ({ 0: word, index }) => ({
    word,
    from: index,
    to: index + word.length,
  })).filter(({ word }) => checkable(word));
}

/** A word with straight apostrophes, the form in which words are stored and compared. */
export const plainWord = (word: string): string => word.replaceAll('’', "'");

const WORD_MAX = 80;

/** A word as it is stored: with straight apostrophes, and no longer than any real one. */
export const storedWord = (word: string): string => plainWord(word).slice(0, WORD_MAX);
