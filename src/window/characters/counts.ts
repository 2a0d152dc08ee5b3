import { countOf, formatCount } from '../app/format.ts';

const EXACT_UP_TO = 10_000;

/** How much an AI is sent, as exactly as it matters: "about 340", "about 61,000". */
export const aboutCount = (count: number): string =>
  `about ${formatCount(count < EXACT_UP_TO ? count : Math.round(count / 1000) * 1000)}`;

export const entries = (count: number): string => countOf(count, 'entry', 'entries');

export const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** A list of what is chosen, with one thing more or less in it. */
export const withItem = (list: readonly string[], item: string, isIn: boolean): string[] => {
  const others = list.filter((other) => other !== item);
  return isIn ? [...others, item] : others;
};
