import { withPlainQuotes } from '../../../shared/book/values.ts';

/** Each with the space behind it. */
export const wordsOf = (text: string): string[] => text.split(/(?<=\s)(?=\S)/);

const bare = (words: readonly string[]): string => withPlainQuotes(words.join('').trim());

/**
 * An AI's words for a passage that it has quoted, without what it repeats of the sentence around that: for "cant" in "I cant
 * see." some answer "I can't see."
 */
export function withinSentence(suggestion: string, quote: string, before: string, after: string): string {
  const [words, quoted] = [wordsOf(suggestion), wordsOf(quote)];
  const [textBefore, textBehind] = [` ${bare([before])}`, `${bare([after])} `];
  let [start, end] = [0, words.length];
  if (bare(words.slice(0, 1)) !== bare(quoted.slice(0, 1))) {
    start = words.length - 1;
    while (start > 0 && !textBefore.endsWith(` ${bare(words.slice(0, start))}`)) start--;
  }
  if (bare(words.slice(-1)) !== bare(quoted.slice(-1))) {
    end = start + 1;
    while (end < words.length && !textBehind.startsWith(`${bare(words.slice(end))} `)) end++;
  }
  const own = words.slice(start, end).join('').trim();
  // Nor does the sentence end where it goes on.
  return /^[.,;:!?…]/.test(after) && !/[.,;:!?…]$/.test(quote) ? own.replace(/(?<=\p{L})[.,;:]$/u, '') : own;
}
