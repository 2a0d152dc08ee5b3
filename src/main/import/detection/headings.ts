import { countWords } from '../../../shared/book/markdown/index.ts';
import { romanToNumber, toRoman, wordsToNumber } from '../../../shared/book/numerals.ts';
import { withPlainApostrophes } from '../../../shared/book/values.ts';

/** What the text of a heading says: a chapter's number and title, or a page before or after the chapters. */

/** Pages that stand before the chapters. */
const FRONT_KEYS: readonly string[] = [
  'dedication',
  'epigraph',
  'foreword',
  'preface',
  'introduction',
  'prologue',
  'contents',
  'table of contents',
  'copyright',
  'title page',
  'cast of characters',
  'dramatis personae',
  'map',
  'maps',
  'praise for',
  "author's note",
  'a note from the author',
  'note to the reader',
  'prelude',
  // In German, French, Spanish and Italian
  ...['widmung', 'vorwort', 'prolog'],
  ...['dédicace', 'préface', 'avant-propos'],
  ...['dedicatoria', 'prefacio', 'prólogo'],
  ...['dedica', 'prefazione', 'prologo'],
];

/** Pages that stand after them. A note of the author's can be either. */
const BACK_KEYS: readonly string[] = [
  'epilogue',
  'afterword',
  'acknowledgments',
  'acknowledgements',
  'about the author',
  'glossary',
  'appendix',
  'also by',
  'bibliography',
  'notes',
  'endnotes',
  'reading group guide',
  'discussion questions',
  'coda',
  'postscript',
  'excerpt',
  "author's note",
  'a note from the author',
  'books by',
  'other books by',
  ...['epilog', 'nachwort', 'danksagung', 'anhang', 'glossar'],
  ...['épilogue', 'postface', 'remerciements', 'glossaire'],
  ...['epílogo', 'agradecimientos', 'glosario'],
  ...['epilogo', 'postfazione', 'ringraziamenti', 'glossario'],
];

const PEOPLE =
  /^(?:the )?(?:cast|characters|people|persons(?: of the play)?|personen|personnages|personajes|personaggi|osoby|действующие лица)$/iu;

/** Whether a line stands above the people of a play. */
export const namesPeople = (text: string): boolean => PEOPLE.test(text.trim());

/** Pages that the program makes itself. Only a heading that says nothing else names one: "Contents: two keys" is text. */
export const SKIP_KEYS: readonly string[] = ['contents', 'table of contents', 'title page', 'copyright'];

/** One to three digits, a roman numeral, or one or two words. */
const NUM_TOKEN = String.raw`(\d{1,3}|[ivxlcdm]{1,8}|[a-z]+(?:[-\s][a-z]+)?)`;
// No white space is given back once taken, or a line of blanks would be tried in every division.
const TITLE_AFTER = String.raw`(?=$|[\s:.\-–—,])\s*(?!\s)(?:[:.\-–—]\s*(?!\s))?(.*)$`;
export const CHAPTER_RE = new RegExp(String.raw`^\s*(?:chapter|chap\.?|ch\.)\s+${NUM_TOKEN}${TITLE_AFTER}`, 'i');
export const PART_RE = new RegExp(String.raw`^\s*(?:part|book)\s+${NUM_TOKEN}${TITLE_AFTER}`, 'i');

const BARE_NUM_RE = /^\s*(\d{1,3}|[IVXLC]{1,7})\.?\s*$/;

/** The number of a heading; null for none. A single small letter is no numeral. */
function parseNumberToken(token: string): number | null {
  if (/^\d+$/.test(token)) return Number(token);
  const roman = token.length > 1 || token === token.toUpperCase() ? romanToNumber(token) : null;
  return roman ?? wordsToNumber(token) ?? wordsToNumber(token.split(/[-\s]/)[0]!);
}

export interface NumberedHeading {
  number: number;
  /** The title after the number; empty for none. */
  rest: string;
}

/** Reads "Chapter One: Rising" or "Part II" by its pattern. */
export function matchNumbered(pattern: RegExp, text: string): NumberedHeading | null {
  const heading = text.trim();
  const [, token = '', title = ''] = pattern.exec(heading) ?? [];
  const number = parseNumberToken(token);
  if (number === null) return null;
  const [first = '', second] = token.split(/[-\s]/);
  const isTitleInToken = second && wordsToNumber(token) === null;
  const rest = isTitleInToken ? heading.slice(heading.indexOf(token) + first.length + 1) : title;
  return { number, rest: withoutLeadingSign(rest) };
}

/** A title without the sign that parts it from its number. */
export const withoutLeadingSign = (title: string): string => title.trim().replace(/^[:.\-–—]\s*/, '');

/** The number of a paragraph that is nothing else, such as "12." or "IV"; null for any other. */
export function bareNumber(text: string): number | null {
  const token = BARE_NUM_RE.exec(text)?.[1];
  return token === undefined ? null : parseNumberToken(token);
}

/** The number of a heading that is nothing else. "CIVIL" has the letters of a numeral, but is none. */
export function numberHeading(text: string): number | null {
  const number = bareNumber(text);
  const isWord = number !== null && !/\d/.test(text) && toRoman(number, true) !== text.trim().replace(/\.$/, '');
  return isWord ? null : number;
}

/** How deep a numbered heading stands in its chapter: 2 for "4.2 Machines", more for "4.2.1"; 0 for any other. */
export const sectionDepth = (text: string): number =>
  /^\s*(?:\d{1,3}|[A-Z])((?:\.\d{1,3}){1,5})\.?\s/.exec(text)?.[1]?.split('.').length ?? 0;

export interface MatterKey {
  /** It names a page that can stand before the chapters. */
  front: boolean;
  back: boolean;
  key: string;
}

/** The page before or after the chapters that a heading names. */
export function keyMatch(text: string): MatterKey | null {
  const flat = withPlainApostrophes(text).trim().toLowerCase().replace(/[:.]$/, '').replace(/\s+/g, ' ');
  // A hyphen inside a word is part of it: "copyright-format" is no copyright.
  const base = flat.split(/[:–—]|(?<![\p{L}\p{N}])-|-(?![\p{L}\p{N}])/u)[0]!.trim();
  const fits = (key: string) =>
    flat === key || (base === key && !SKIP_KEYS.includes(key)) || (beginsAName(key) && beginsWith(flat, key));
  const front = FRONT_KEYS.find(fits);
  const back = BACK_KEYS.find(fits);
  const key = front ?? back;
  return key === undefined ? null : { front: front !== undefined, back: back !== undefined, key };
}

/** Keys that are followed by more: "Appendix B", "Also by …". */
const beginsAName = (key: string): boolean => /^(?:appendix|excerpt|praise for)$| by$/.test(key);
const beginsWith = (text: string, key: string): boolean =>
  text.startsWith(key) && !(/^(?:appendix|excerpt)$/.test(key) && /^\w/.test(text.slice(key.length)));

const SENTENCE_END = /[.!?…]["”’]?$/;

/** Whether a text looks like a title: short, and no sentence. */
export function isTitleLike(text: string): boolean {
  const title = text.trim();
  if (!title || title.length > 90 || /\n/.test(title) || /^["'“‘(]/.test(title) || /[,;]$/.test(title)) return false;
  const words = countWords(title);
  if (words === 0 || words > 12) return false;
  return words <= 3 || !SENTENCE_END.test(title) || /^(?:chapter|part|book)\b/i.test(title);
}

const SMALL_WORDS = new Set('a an the and but or of in on at to for by with from'.split(' '));

/** A title all in capitals in ordinary title case; any other as it is. */
export function smartCase(text: string): string {
  const letters = text.match(/\p{L}/gu) ?? [];
  if (letters.length <= 3 || text !== text.toUpperCase() || text === text.toLowerCase()) return text;
  return text
    .toLowerCase()
    .replace(/\p{L}[\p{L}\p{M}'’]*/gu, (word, at) =>
      at > 0 && SMALL_WORDS.has(word) ? word : word.replace(/^./u, (letter) => letter.toUpperCase()),
    );
}
