import { withPlainApostrophes } from '../book/values.ts';
import type { CastSummary } from './types.ts';

/** The people whose names are looked for. */
export type NamedPerson = Pick<CastSummary, 'id' | 'name'> &
  Partial<Pick<CastSummary, 'aliases' | 'unnamed'>> & { nomatch?: string[] };

/** A place in a text where a person is named; two people with one name both come back. */
export interface NameMatch {
  from: number;
  to: number;
  ids: string[];
}

export interface NameMatcher {
  /** The number of names and aliases looked for. */
  size: number;
  find(text: string): NameMatch[];
}

export interface NameCount {
  name: string;
  count: number;
}

/** Capitalized words that are never offered as names. */
const NOT_NAMES = new Set(
  (
    "I I'm I'd I'll I've OK Okay Mr Mrs Ms Miss Dr Sir Madam Ma'am Lord Lady God Oh " +
    'Monday Tuesday Wednesday Thursday Friday Saturday Sunday ' +
    'January February March April May June July August September October November December ' +
    'Chapter Part Book Prologue Epilogue'
  ).split(' '),
);

const SPACES = /[ \u00A0]/;

const isWordPart = (char: string) => /[\p{L}\p{N}_]/u.test(char);

/** Two characters beside each other that can be of one word. Any word can end beside a Chinese one. */
const OF_ONE_SCRIPT = /^(?:[^\p{sc=Han}\p{sc=Hira}\p{scx=Kana}]{2}|\p{sc=Hira}{2}|\p{scx=Kana}{2})$/u;

/** Made when a name needs it. */
let japanese: Intl.Segmenter | undefined;

/**
 * Whether a word goes on where a name begins or ends, from the name's own character there to the one beside it. Chinese and
 * Japanese have no spaces: a name ends where another script begins, and within hiragana where a dictionary says so.
 */
function goesOn(text: string, at: number, own: string, beside = ' '): boolean {
  if (!isWordPart(beside) || !OF_ONE_SCRIPT.test(own + beside)) return false;
  if (!/\p{sc=Hira}/u.test(own)) return true;
  japanese ??= new Intl.Segmenter('ja', { granularity: 'word' });
  return japanese.segment(text).containing(at)?.index !== at;
}

/** One form for a name however its apostrophes and spaces are typed. */
const keyOf = (name: string): string => withPlainApostrophes(name).replace(/\s+/g, ' ').trim();

const textsOf = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter((item) => typeof item === 'string') : [];

/** Which people each name and alias stands for. */
function nameTerms(characters: (NamedPerson | null | undefined)[]): Map<string, string[]> {
  const terms = new Map<string, string[]>();
  for (const person of characters) {
    if (!person || person.unnamed) continue;
    const excluded = new Set(textsOf(person.nomatch).map(keyOf));
    for (const key of [person.name, ...textsOf(person.aliases)].map(keyOf)) {
      if (key.length < 2 || key.length > 80 || !/\p{L}/u.test(key) || excluded.has(key)) continue;
      const ids = terms.get(key) ?? [];
      if (!ids.includes(person.id)) terms.set(key, [...ids, person.id]);
    }
  }
  return terms;
}

/** The end of `term` when it stands at `at` in the text, or -1. */
function endOfTerm(text: string, at: number, term: string): number {
  let place = at;
  for (let index = 0; index < term.length; index++) {
    const wanted = term[index]!;
    const char = text[place];
    if (wanted === ' ') {
      if (char === undefined || !SPACES.test(char)) return -1;
      while (place < text.length && SPACES.test(text[place]!)) place++;
    } else if (char === wanted || (wanted === "'" && (char === '’' || char === '‘'))) place++;
    else return -1;
  }
  return place;
}

/** The character that ends before `at` and the one that begins there, whole even outside the basic plane. */
const charBefore = (text: string, at: number) => {
  const isPair = /[\uDC00-\uDFFF]/.test(text[at - 1] ?? '') && at > 1;
  return at > 0 ? text.slice(at - (isPair ? 2 : 1), at) : undefined;
};
const charAt = (text: string, at: number) =>
  at < text.length ? String.fromCodePoint(text.codePointAt(at)!) : undefined;

/** Finds the people of a cast in texts. Made once for a cast and used for every text. */
export function nameMatcher(characters: (NamedPerson | null | undefined)[]): NameMatcher {
  const terms = nameTerms(characters);
  const byFirst = new Map<string, { term: string; ids: string[] }[]>();
  for (const [term, ids] of [...terms].sort(([a], [b]) => b.length - a.length)) {
    const firsts = term.startsWith("'") ? ["'", '’', '‘'] : [term[0]!];
    for (const first of firsts) byFirst.set(first, [...(byFirst.get(first) ?? []), { term, ids }]);
  }
  const firstChars = [...byFirst.keys()].map((char) => char.replace(/[\\\]^-]/, '\\$&')).join('');
  const candidates = terms.size ? new RegExp(`[${firstChars}]`, 'g') : undefined;

  const matchAt = (text: string, from: number): NameMatch | undefined => {
    for (const { term, ids } of byFirst.get(text[from]!) ?? []) {
      const to = endOfTerm(text, from, term);
      if (to < 0 || goesOn(text, to, text[to - 1]!, charAt(text, to))) continue;
      // Asked only of a name: in Japanese it takes a dictionary, and what a name begins with stands in every line.
      return goesOn(text, from, text[from]!, charBefore(text, from)) ? undefined : { from, to, ids };
    }
    return undefined;
  };

  return {
    size: terms.size,
    find(text) {
      const found: NameMatch[] = [];
      if (!candidates) return found;
      candidates.lastIndex = 0;
      while (candidates.test(text)) {
        const match = matchAt(text, candidates.lastIndex - 1);
        if (!match) continue;
        found.push(match);
        candidates.lastIndex = match.to;
      }
      return found;
    },
  };
}

const CAPITALIZED = "\\p{Lu}[\\p{L}\\p{M}'’-]*";
const RUN = new RegExp(`(?<![\\p{L}\\p{N}_]|\\p{L}['’])${CAPITALIZED}(?:[ \\u00A0]+${CAPITALIZED})*`, 'gu');
const SENTENCE_END = /[.!?…:;]["'”’)\]]*$/;
const OPENING = /[“‘"'([—–]$/;
/** A full stop behind a title or an initial ends no sentence. */
export const ABBREVIATION = /(?<!\p{L})(?:Mr|Mrs|Ms|Dr|St|Mt|Jr|Sr|Capt|Col|Gen|Lt|Sgt|Prof|Rev|\p{Lu})\.$/u;
const LOOK_BACK = 40;

interface Word {
  text: string;
  /** Without a possessive ending. */
  trimmed: string;
  isKnown: boolean;
}

/** Capitalized words in a row. */
interface Run {
  words: Word[];
  startsSentence: boolean;
}

const trimWord = (word: string) => word.replace(/['’]s$/, '').replace(/(?<!['’-])['’-]+$/, '');
const textOf = (words: Word[]) => words.map(({ text }) => text).join(' ');

function startsSentence(paragraph: string, at: number): boolean {
  const before = paragraph.slice(Math.max(0, at - LOOK_BACK), at).trimEnd();
  if (!before) return true;
  return !ABBREVIATION.test(before) && (SENTENCE_END.test(before) || OPENING.test(before));
}

function runsOf(paragraph: string, known: NameMatch[]): Run[] {
  return [...paragraph.matchAll(RUN)].map((run) => ({
    startsSentence: startsSentence(paragraph, run.index),
    words: [...run[0].matchAll(/[^ \u00A0]+/g)].map(({ 0: text, index }) => {
      const from = run.index + index;
      return {
        text,
        trimmed: trimWord(text),
        isKnown: known.some((match) => match.from < from + text.length && match.to > from),
      };
    }),
  }));
}

/** What stands between the known names of a run. A lone word right before a known name is a title and left out. */
function piecesBetweenKnown(words: Word[]): Word[][] {
  const pieces: Word[][] = [];
  let piece: Word[] = [];
  for (const word of words) {
    if (!word.isKnown) piece.push(word);
    else {
      if (piece.length > 1) pieces.push(piece);
      piece = [];
    }
  }
  return piece.length ? [...pieces, piece] : pieces;
}

/** The names of a chapter that nobody in the cast has, most frequent first. */
export function unknownNames(
  paragraphs: string[],
  matcher?: NameMatcher | null,
  { ignored = [], limit = 40 }: { ignored?: string[]; limit?: number } = {},
): NameCount[] {
  const skip = new Set([...NOT_NAMES, ...ignored.map(keyOf)]);
  const runs = paragraphs.flatMap((paragraph) => runsOf(paragraph, matcher?.find(paragraph) ?? []));
  const midSentence = new Set(
    runs.flatMap((run) => run.words.slice(run.startsSentence ? 1 : 0).map(({ trimmed }) => trimmed)),
  );
  const repeats = new Map<string, number>();
  for (const { words } of runs) if (words.length > 1) repeats.set(textOf(words), (repeats.get(textOf(words)) ?? 0) + 1);
  const isRepeated = (words: Word[]) => words.length > 1 && (repeats.get(textOf(words)) ?? 0) > 1;

  const counts = new Map<string, number>();
  for (const { words, startsSentence } of runs) {
    const opener = startsSentence && !midSentence.has(words[0]!.trimmed) && !isRepeated(words);
    for (const piece of piecesBetweenKnown(opener ? words.slice(1) : words)) {
      const name = keyOf(piece.map(({ trimmed }) => trimmed).join(' '));
      const isShout = piece.length === 1 && (name.length < 2 || name === name.toUpperCase());
      const isEvident = isRepeated(piece) || piece.some(({ trimmed }) => midSentence.has(trimmed));
      if (name && isEvident && !isShout && !skip.has(name)) counts.set(name, (counts.get(name) ?? 0) + 1);
    }
  }
  return [...counts]
    .map(([name, count]) => ({ name, count }))
    .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name))
    .slice(0, limit);
}
