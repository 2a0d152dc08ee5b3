import type { SetWord, WordPiece } from '../pages.ts';
import type { Measurer } from './measurer.ts';
import { breakPoints } from './patterns.ts';
import { wordOf } from './words.ts';

/** Puts a hyphen character at every allowed break point of a word. */
export type Hyphenate = (word: string, hyphenChar: string) => string;

/** The soft hyphen, in which break points are asked for. */
export const SOFT = '\u00ad';

/** The TeX pattern sets of the book languages that are not named after them; none where a language has no hyphens. */
const HYPHEN_MODULE: Readonly<Record<string, string | undefined>> = {
  'en-US': 'en-us',
  'en-CA': 'en-us',
  el: 'el-monoton',
  'sr-Latn': 'sh-latn',
  'zh-Hans': undefined,
  'zh-Hant': undefined,
  ja: undefined,
  ko: undefined,
  vi: undefined,
  fil: undefined,
  ms: undefined,
};

/** The fewest characters before and after a hyphen. */
const LEAST = 3;
/** A word in lower case of at least six letters, between nothing and the punctuation after it. Names are never split. */
const SPLITTABLE = /^()(\p{Ll}\p{L}{5,})(\P{L}*)$/u;
/** German spells every noun with a capital, so its names are split, too. */
const SPLITTABLE_IN_GERMAN = /^()(\p{L}{6,})(\P{L}*)$/u;
const splittableIn = (language: string): RegExp => (/^de\b/.test(language) ? SPLITTABLE_IN_GERMAN : SPLITTABLE);
/** The same for a word that must be split, whatever it begins with. */
const LONG_WORD = /^(\P{L}*)(\p{L}{6,})(\P{L}*)$/u;

const hyphenators = new Map<string, Hyphenate | undefined>();

/** The hyphenation of a book language; none for a language without patterns of its own. */
export function hyphenatorFor(lang: string): Hyphenate | undefined {
  const set = patternSet(lang || 'en-US');
  if (!set || !/^[a-z]{2,3}(-[a-z]+)?$/.test(set)) return undefined;
  if (!hyphenators.has(set)) hyphenators.set(set, loadHyphenator(set));
  return hyphenators.get(set);
}

function patternSet(lang: string): string | undefined {
  if (Object.hasOwn(HYPHEN_MODULE, lang)) return HYPHEN_MODULE[lang];
  return /^en-/i.test(lang) ? 'en-gb' : lang.split('-')[0]!.toLowerCase();
}

function loadHyphenator(set: string): Hyphenate | undefined {
  try {
    const breaksOf = breakPoints(set);
    return (word, hyphenChar) => {
      let split = '';
      let from = 0;
      for (const end of breaksOf(word)) {
        split += word.slice(from, end) + hyphenChar;
        from = end;
      }
      return split + word.slice(from);
    };
  } catch {
    return undefined;
  }
}

/** A word split where its longest hyphenated head fits into `avail`, or nothing when it cannot be split so. */
export function hyphenSplit(
  word: SetWord,
  avail: number,
  M: Measurer,
  hyphenate: Hyphenate | undefined,
  splittable = splittableIn(M.language),
): [SetWord, SetWord] | undefined {
  const piece = word.pieces[0];
  if (!hyphenate || !piece || piece.noHyphen || word.pieces.length > 1) return undefined;
  const [, lead = '', core, trail = ''] = splittable.exec(piece.text) ?? [];
  if (!core) return undefined;
  const parts = partsOf(core, hyphenate);
  let cut = core.length;
  for (const part of parts.toReversed().slice(0, -1)) {
    cut -= part.length;
    if (cut < LEAST || core.length - cut < LEAST) continue;
    const head = measured(piece, `${lead}${core.slice(0, cut)}-`, M);
    if (head.w > avail) continue;
    const tail = measured(piece, core.slice(cut) + trail, M);
    return [{ pieces: [head], width: head.w, hyphen: true }, wordOf([tail], word.noSpaceAfter)];
  }
  return undefined;
}

/** The parts of a word between its break points, in lower case: the pattern sets know their exceptions only so. */
function partsOf(core: string, hyphenate: Hyphenate): string[] {
  const lower = core.toLowerCase();
  try {
    return hyphenate(lower.length === core.length ? lower : core, SOFT).split(SOFT);
  } catch {
    return [core];
  }
}

/**
 * A word that is wider than a whole line, hyphenated, or else split after the last character that fits into `avail`;
 * nothing for a word of a single character.
 */
export function overflowSplit(
  word: SetWord,
  avail: number,
  M: Measurer,
  hyphenate: Hyphenate | undefined,
): [SetWord, SetWord] | undefined {
  const { pieces } = word;
  const [first, ...others] = pieces;
  if (first && others.every(isMarker)) {
    const [head, tail] = hyphenSplit(wordOf([first]), avail, M, hyphenate, LONG_WORD) ?? [];
    if (head && tail) return [head, wordOf([...tail.pieces, ...others], word.noSpaceAfter)];
  }
  let at = 0;
  let before = 0;
  while (at < pieces.length && before + pieces[at]!.w <= avail) before += pieces[at++]!.w;
  if (at === pieces.length) return undefined;
  // The marker of a note stays whole, and with the last character before it.
  let kept = 0;
  while (at > 0 && isMarker(pieces[at]!)) {
    before -= pieces[--at]!.w;
    kept = 1;
  }
  const piece = pieces[at]!;
  const fitting = isMarker(piece) ? piece.text : fittingStart(piece, avail - before, M, at === 0 ? 1 : 0, kept);
  // A double name breaks after its own hyphen.
  const end = /^.*\p{L}-/su.exec(fitting)?.[0].length ?? fitting.length;
  const head = [...pieces.slice(0, at), ...(end ? [measured(piece, piece.text.slice(0, end), M)] : [])];
  const tail = [
    ...(end < piece.text.length ? [measured(piece, piece.text.slice(end), M)] : []),
    ...pieces.slice(at + 1),
  ];
  return tail.length > 0 ? [wordOf(head, true), wordOf(tail, word.noSpaceAfter)] : undefined;
}

/** Made when a word needs it: few books have one that does, and to make it takes as long as two pages. */
let graphemes: Intl.Segmenter | undefined;

/** The start of a piece's text that fits into `room`, without its last `kept` characters, but with `least` in any case. */
function fittingStart(piece: WordPiece, room: number, M: Measurer, least: number, kept: number): string {
  const { font, size, text, w, cs } = piece;
  graphemes ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' });
  const ends = Array.from(graphemes.segment(text), ({ index, segment }) => index + segment.length);
  const most = ends.length - kept;
  const fits = (count: number) => M.width(font, size, text.slice(0, ends[count - 1]), cs) <= room;
  // Characters are about equally wide, so it takes only a few tries.
  let count = Math.min(most, Math.max(0, Math.floor((ends.length * room) / w)));
  while (count < most && fits(count + 1)) count++;
  while (count > 0 && !fits(count)) count--;
  return text.slice(0, ends[Math.max(count, least) - 1] ?? 0);
}

/** The marker of a note in the text, or its number where it is printed. */
const isMarker = ({ ref, label }: WordPiece): boolean => Boolean(ref || label);

const measured = (piece: WordPiece, text: string, M: Measurer): WordPiece => ({
  ...piece,
  text,
  w: M.width(piece.font, piece.size, text, piece.cs),
});
