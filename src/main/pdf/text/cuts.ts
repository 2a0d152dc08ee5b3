import { LineBreaker } from 'linebreak';

/** The longest web address that is never broken. */
const WHOLE_ADDRESS = 24;

/**
 * After a dash between two words: a dash that opens a speech stays with it, and no line begins with a closing quotation
 * mark or another dash.
 */
const AFTER_DASH =
  /(?![\u2013\u2014\p{Pf}\p{Pe}.,;:!?\u2026])(?<=[^\p{Ps}\p{Pi}"'\u2013\u2014][\u2013\u2014]+)(?=[^\p{L}\p{N}]*[\p{L}\p{N}])/u;
const ADDRESS = /^\(?https?:|^(?:www\.|doi:)/i;
const IN_ADDRESS = /(?<=[\u2013\u2014/.\-_?&=#])(?=.)/u;
const CJK =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Bopomofo}\u3000-\u303f\u30fb\u30fc\uff00-\uffef]/u;
/** Thai, Lao, Burmese and Khmer, which have no spaces between words. */
const UNSPACED_SCRIPTS = '\\u0e00-\\u0eff\\u1000-\\u109f\\u1780-\\u17ff';
const UNSPACED = new RegExp(`[${UNSPACED_SCRIPTS}]`);
/** A word of these languages; a mark of repetition or abbreviation stays with the word before it. */
const UNSPACED_WORD = new RegExp(`^(?![\\u0e2f\\u0e46\\u0eaf\\u0ec6\\u17d7])[${UNSPACED_SCRIPTS}]`);
const CUT_AT = new RegExp(`[${UNSPACED_SCRIPTS}\\u2013\\u2014\\u2e80-\\u9fff\\uf900-\\uffef\\ud800-\\udfff]`);

const IN_ELLIPSIS = /(?<=\.) (?=\.)/g;
const BESIDE_FRENCH_SIGN = /(?<=«)[ \t\n]+|(?<![ \t\n])[ \t\n]+(?=[»?!;:])/g;

/** A text in which no line breaks inside ". . .", nor at the spaces by which French sets its signs apart. */
export function joinSigns(text: string, language: string): string {
  const joined = text.includes('. .') ? text.replace(IN_ELLIPSIS, '\u00a0') : text;
  return /^fr\b/.test(language) ? joined.replace(BESIDE_FRENCH_SIGN, '\u00a0') : joined;
}

/** Nothing that is a word is as long: cut up, any text is measured and set in a time that grows with its length. */
const LONGEST = 500;
const UP_TO_LONGEST = new RegExp(`.{1,${LONGEST}}\\p{M}*`, 'gsu');

/** Whether a text is written without spaces, wholly or in part. */
export const hasIdeographs = (text: string): boolean => CJK.test(text);

/** Whether a stretch of text without spaces may hold a place where a line breaks; a quick test that most words fail. */
export const mayBreakInside = (stretch: string, isAddress: boolean): boolean =>
  isAddress || stretch.length > LONGEST || CUT_AT.test(stretch);

/** A web address that is long enough to be broken. */
export const isLongAddress = (stretch: string): boolean =>
  stretch.length > WHOLE_ADDRESS && ADDRESS.test(stretch) && /[/.]/.test(stretch);

/** A stretch of text without spaces, cut where a line may break. */
export const cutStretch = (stretch: string, isAddress: boolean): string[] => {
  const cuts = isAddress
    ? stretch.split(IN_ADDRESS)
    : stretch.split(AFTER_DASH).flatMap(cutIdeographs).flatMap(cutUnspaced);
  return cuts.flatMap(cutEndless);
};

const cutEndless = (text: string): readonly string[] =>
  text.length > LONGEST ? (text.match(UP_TO_LONGEST) ?? []) : [text];

/** Chinese and Japanese text breaks between its characters, where the Unicode line breaking rules allow it. */
function cutIdeographs(text: string): string[] {
  if (!hasIdeographs(text)) return [text];
  const cuts: string[] = [];
  let start = 0;
  for (const { position } of new LineBreaker(text)) {
    const beside = /.$/su.exec(text.slice(start, position))?.[0] + text.slice(position, position + 2);
    if (position < text.length && !hasIdeographs(beside)) continue;
    cuts.push(text.slice(start, position));
    start = position;
  }
  return cuts;
}

/** Made when a text needs it. */
let words: Intl.Segmenter | undefined;

/** Thai and its like break between words, which only a dictionary knows. */
function cutUnspaced(text: string): string[] {
  if (!UNSPACED.test(text)) return [text];
  words ??= new Intl.Segmenter('th', { granularity: 'word' });
  const cuts: string[] = [];
  for (const { segment } of words.segment(text)) {
    const before = cuts.at(-1);
    if (before && !(UNSPACED.test(before.at(-1)!) && UNSPACED_WORD.test(segment))) cuts[cuts.length - 1] += segment;
    else cuts.push(segment);
  }
  return cuts;
}
