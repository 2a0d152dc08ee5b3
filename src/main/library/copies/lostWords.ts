/** What a text has lost when another one took its place, wherever its words stand now. */

const WITHOUT_SPACES = String.raw`[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Thai}\p{sc=Laoo}\p{sc=Khmr}\p{sc=Mymr}]`;
/** A letter of a script without spaces counts as a word. */
const WORD = new RegExp(String.raw`${WITHOUT_SPACES}|[[\p{L}\p{M}\p{N}]--${WITHOUT_SPACES}]+`, 'gv');
/** All that a text consists of but blanks: a word in its letter case, the line of a poem, a comma, the stars of italics. */
const PART = new RegExp(String.raw`${WORD.source}|[^\p{L}\p{M}\p{N}\s]|\n`, 'gv');
/** So many words in a row stand where the same ones do, and hardly ever by chance. */
const ROW = 4;
/** A paragraph of fewer letters is short. */
const SHORT = 100;
/** Shorter paragraphs come and go with any correction. */
const SHORTEST = 4;
/** So many words that go at once may be a slip, wherever they stood. */
const MANY = 20;

const paragraphsOf = (text: string): string[] =>
  text
    .split(/\n(?:[^\S\n]*\n)+/)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean);
const wordsOf = (text: string): string[] => text.toLowerCase().match(WORD) ?? [];
const partsOf = (text: string): string[] => text.match(PART) ?? [];

/** The rows of words in a paragraph, each by the place of its first one. */
const rowsOf = (words: readonly string[]): string[] =>
  words.slice(ROW - 1).map((_, at) => words.slice(at, at + ROW).join(' '));

interface Loss {
  paragraph: string;
  words: number;
  /** How many of them stand nowhere else. */
  lost: number;
}

/** Compares only what differs: in a long chapter, that is little. */
function compare(before: string, others: readonly string[], read: (text: string) => string[]): Loss[] {
  const there = new Set(others.flatMap(paragraphsOf));
  const paragraphs = new Set(paragraphsOf(before));
  const missing = [...paragraphs].filter((paragraph) => !there.has(paragraph));
  const changed = missing.length ? [...there].filter((paragraph) => !paragraphs.has(paragraph)) : [];
  const texts = changed.map(read);
  const rows = new Set(texts.flatMap(rowsOf));
  const all = texts.map((words) => ` ${words.join(' ')} `).join('');
  return missing.map((paragraph) => {
    const words = read(paragraph);
    if (words.length < ROW && all.includes(` ${words.join(' ')} `)) return { paragraph, words: words.length, lost: 0 };
    let lost = words.length;
    let standing = 0; // up to here, words are known to stand
    for (const [at, row] of rowsOf(words).entries()) {
      if (!rows.has(row)) continue;
      lost -= at + ROW - Math.max(at, standing);
      standing = at + ROW;
    }
    return { paragraph, words: words.length, lost };
  });
}

/** How many words of a text stand in none of the others. A sign or the end of a verse counts as one. */
export const lostWords = (before: string, others: readonly string[]): number =>
  compare(before, others, partsOf).reduce((sum, { lost }) => sum + lost, 0);

/** The paragraphs of a text of which most words stand in none of the others. */
export const lostParagraphs = (before: string, others: readonly string[]): string[] =>
  compare(before, others, wordsOf)
    .filter(({ paragraph, words, lost }) => !paragraph.startsWith('#') && words >= SHORTEST && lost > words / 2)
    .map(({ paragraph }) => paragraph);

/** For how many letters, `most` at most, two texts are the same. Most of a chapter is passed over in long strides. */
function sameFor(most: number, partsAt: (from: number, to: number) => [one: string, other: string]): number {
  let length = 0;
  for (const stride of [4096, 64, 1])
    for (; length + stride <= most; length += stride) {
      const [one, other] = partsAt(length, length + stride);
      if (one !== other) break;
    }
  return length;
}

/** How many letters two texts have in common from their beginning on, and how many up to their end. */
function commonEnds(before: string, now: string): [start: number, end: number] {
  const shorter = Math.min(before.length, now.length);
  const start = sameFor(shorter, (from, to) => [before.slice(from, to), now.slice(from, to)]);
  const partBehind = (text: string, from: number, to: number) => text.slice(text.length - to, text.length - from);
  return [start, sameFor(shorter - start, (from, to) => [partBehind(before, from, to), partBehind(now, from, to)])];
}

/** Whether a text was only added to, in one place: its last word may have been half typed. */
export function hasGrown(before: string, now: string): boolean {
  const [start, end] = commonEnds(before, now);
  return start + end === before.length;
}

/** Those of some paragraphs that are not among others. */
function without(paragraphs: readonly string[], others: readonly string[]): string {
  const there = new Set(others);
  return paragraphs.filter((paragraph) => !there.has(paragraph)).join('\n\n');
}

/** The paragraphs that a change has taken, and what it has made of them. Nothing when hardly a letter is gone, as with most. */
function changedPart(before: string, now: string): [before: string, now: string] {
  const [start, end] = commonEnds(before, now);
  if (before.length - start - end <= SHORTEST / 2) return ['', ''];
  const from = Math.max(0, before.lastIndexOf('\n\n', start));
  const next = before.indexOf('\n\n', before.length - end);
  const left = next < 0 ? 0 : before.length - next;
  const [gone, come] = [before, now].map((text) => text.slice(from, text.length - left).split('\n\n'));
  return [without(gone!, come!), without(come!, gone!)];
}

/** Whether a change takes so many words away that it may be a slip. */
export function takesWords(before: string, now: string): boolean {
  const [gone, come] = changedPart(before, now);
  return lostWords(gone, [come]) >= MANY;
}

/** The same, or a whole paragraph, however short. */
export function takesMuch(before: string, now: string): boolean {
  const [gone, come] = changedPart(before, now);
  return lostWords(gone, [come]) >= MANY || lostParagraphs(gone, [come]).length > 0;
}

/** Those paragraphs of some texts that stand in none of the others word for word. */
export function newIn(texts: readonly string[], others: readonly string[]): string {
  const there = new Set(others.flatMap(paragraphsOf));
  return texts
    .flatMap(paragraphsOf)
    .filter((paragraph) => !there.has(paragraph))
    .join('\n\n');
}

/** Groups of three letters: a short sentence with a misspelling in it has most of them in common with the right one. */
function lettersOf(paragraph: string): Set<string> {
  const text = wordsOf(paragraph).join(' ');
  return new Set(Array.from({ length: Math.max(0, text.length - 2) }, (_, at) => text.slice(at, at + 3)));
}

/** Tells short paragraphs of which a text has a corrected version: there may be no row of words left that both have. */
export function correctedIn(text: string): (paragraph: string) => boolean {
  const there = paragraphsOf(text)
    .filter((paragraph) => paragraph.length < 2 * SHORT)
    .map(lettersOf);
  /** By group of letters, the places of those paragraphs that have it: the lost ones can be thousands, too. */
  const having = new Map<string, number[]>();
  for (const [place, groups] of there.entries())
    for (const group of groups) {
      const places = having.get(group);
      if (places) places.push(place);
      else having.set(group, [place]);
    }
  return (paragraph) => {
    if (paragraph.length >= SHORT) return false;
    const own = lettersOf(paragraph);
    const common = new Uint16Array(there.length);
    for (const group of own) for (const place of having.get(group) ?? []) common[place]!++;
    return there.some((other, place) => common[place]! > Math.max(own.size, other.size) / 2);
  };
}
