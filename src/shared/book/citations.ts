import type { CitationItem, LocatorParts } from './types.ts';

/** The types of locator that a citation can name, "page" being the default. */
export const LOCATORS = [
  { id: 'page', name: 'Page', one: 'p.', many: 'pp.', words: ['p', 'pp', 'pg', 'pgs', 'page', 'pages'] },
  {
    id: 'chapter',
    name: 'Chapter',
    one: 'chap.',
    many: 'chaps.',
    words: ['ch', 'chs', 'chap', 'chaps', 'chapter', 'chapters'],
  },
  {
    id: 'section',
    name: 'Section',
    one: 'sec.',
    many: 'secs.',
    words: ['sec', 'secs', 'section', 'sections', '§', '§§'],
  },
  {
    id: 'paragraph',
    name: 'Paragraph',
    one: 'para.',
    many: 'paras.',
    words: ['para', 'paras', 'paragraph', 'paragraphs', '¶', '¶¶'],
  },
  { id: 'line', name: 'Line', one: 'l.', many: 'll.', words: ['l', 'll', 'line', 'lines'] },
  { id: 'folio', name: 'Folio', one: 'fol.', many: 'fols.', words: ['fol', 'fols', 'folio', 'folios'] },
  { id: 'note', name: 'Note', one: 'n.', many: 'nn.', words: ['n', 'nn', 'note', 'notes'] },
  { id: 'figure', name: 'Figure', one: 'fig.', many: 'figs.', words: ['fig', 'figs', 'figure', 'figures'] },
  { id: 'book', name: 'Book', one: 'bk.', many: 'bks.', words: ['bk', 'bks', 'book', 'books'] },
  { id: 'part', name: 'Part', one: 'pt.', many: 'pts.', words: ['pt', 'pts', 'part', 'parts'] },
  { id: 'column', name: 'Column', one: 'col.', many: 'cols.', words: ['col', 'cols', 'column', 'columns'] },
  { id: 'verse', name: 'Verse', one: 'v.', many: 'vv.', words: ['v', 'vv', 'verse', 'verses'] },
] as const;

const VOLUME_WORDS = ['vol', 'vols', 'volume', 'volumes'] as const;

const KEY = String.raw`[\p{L}\p{N}_]+(?:[:.#$%&+?<>~/-]+[\p{L}\p{N}_]+)*`;
const WHOLE_KEY = new RegExp(`^${KEY}$`, 'u');
const KEY_HERE = new RegExp(KEY, 'uy');

export const isCitationKey = (text: string): boolean => WHOLE_KEY.test(text);

/** The items named between a citation's brackets, or none when the text is no citation. */
export function parseCitation(text: string): CitationItem[] | undefined {
  const items: CitationItem[] = [];
  let start = 0;
  for (let at = 0; ; at++) {
    const sign = text[at];
    if (sign === '\\') at++;
    else if (sign === '[' || sign === ']') return undefined;
    else if (sign === ';' || sign === undefined) {
      const item = parseItem(text.slice(start, at).trim());
      if (!item) return undefined;
      items.push(item);
      if (sign === undefined) return items;
      start = at + 1;
    }
  }
}

function parseItem(text: string): CitationItem | undefined {
  const at = keySign(text);
  if (at < 0) return undefined;
  const suppressAuthor = text[at - 1] === '-' && (at === 1 || /\s/.test(text[at - 2]!));
  if (!suppressAuthor && at > 0 && !/\s/.test(text[at - 1]!)) return undefined;
  KEY_HERE.lastIndex = at + 1;
  const key = KEY_HERE.exec(text)?.[0];
  if (!key) return undefined;
  return {
    key,
    prefix: text.slice(0, suppressAuthor ? at - 1 : at).trim(),
    suffix: text.slice(at + 1 + key.length).trimEnd(),
    suppressAuthor,
  };
}

/** The place of the first `@` that no backslash escapes, or -1. */
function keySign(text: string): number {
  for (let at = 0; at < text.length; at++) {
    if (text[at] === '\\') at++;
    else if (text[at] === '@') return at;
  }
  return -1;
}

/** A citation as Markdown, brackets included; empty when none of the items has a valid key. */
export function citationToMd(items: readonly CitationItem[]): string {
  const written = items.filter(({ key }) => isCitationKey(key)).map(itemToMd);
  return written.length ? `[${written.join('; ')}]` : '';
}

function itemToMd({ key, prefix, suffix, suppressAuthor }: CitationItem): string {
  // Where a line begins, `[^…]:` would define a note.
  const before = onOneLine(prefix)
    .trim()
    .replace(/^\^(?=\S*\])/, '\\^');
  const after = onOneLine(suffix).trimEnd();
  const blank = after === '' || /^[\s,;:.)]/.test(after) ? '' : ' ';
  return `${before}${before && ' '}${suppressAuthor ? '-' : ''}@${key}${blank}${after}`;
}

/** A citation that another program wrapped keeps the wrap in its texts; there a line could begin a list or a heading. */
const onOneLine = (text: string): string => text.replace(/(\\[^\r\n])|\\?(?:\r\n?|\n)[ \t]*/g, (_, kept = ' ') => kept);

/** The keys that a citation names, in order, each once. */
export const citationKeys = (items: readonly CitationItem[]): string[] => [...new Set(items.map(({ key }) => key))];

/** Drops the backslashes of Markdown escapes. */
export const unescapeCiteText = (text: string): string => text.replace(/\\([!-/:-@[-`{-~])/g, '$1');

/** Plain text made safe for the words before or after a citation's key. */
export const escapeCiteText = (text: string): string =>
  text.replace(/\r\n?|\n/g, ' ').replace(/[\\[\]@;*_~<`{}]/g, '\\$&');

const NUMBER = String.raw`\p{L}*\p{N}[\p{L}\p{N}.:]*`;
const ROMAN = String.raw`[ivxlcdmIVXLCDM]+(?![\p{L}\p{N}])`;
const TO = String.raw`(?:\s*[-–—]\s*(?:${NUMBER}|${ROMAN}))?`;
const VALUE = new RegExp(String.raw`^(?:${NUMBER}|${ROMAN})${TO}(?:\s*,\s*${NUMBER}${TO})*`, 'u');
const BRACED_VALUE = /^\{((?:\\[\s\S]|[^\\{}])*)\}/;

/** The volume or locator value at the start of a text, and how much of the text it takes. */
function readValue(text: string): { value: string; length: number } | undefined {
  const braced = BRACED_VALUE.exec(text);
  if (braced) return { value: unescapeCiteText(braced[1]!), length: braced[0].length };
  const value = VALUE.exec(text)?.[0].replace(/(?<![.:])[.:]+$/, '');
  return value ? { value, length: value.length } : undefined;
}

const TYPE_OF_WORD = new Map<string, string>([
  ...VOLUME_WORDS.map((word) => [word, 'volume'] as const),
  ...LOCATORS.flatMap(({ id, words }) => words.map((word) => [word, id] as const)),
]);

/** A volume or locator word with its value. It needs a period, white space or its value after it: "p42", not "pageant". */
function readTerm(text: string): { type: string; value: string; length: number } | undefined {
  const [start, word = '', end] = /^([a-z]+|§+|¶+)(\.\s*|\s*)/i.exec(text) ?? [''];
  const type = TYPE_OF_WORD.get(word.toLowerCase());
  const after = text.slice(start.length);
  const found = type && (end || /^[\p{N}{]/u.test(after)) ? readValue(after) : undefined;
  return found && { type: type!, value: found.value, length: start.length + found.length };
}

const dropComma = (text: string): string => text.replace(/^\s*,?\s*/, '');

/** An item's suffix read apart. What names no volume or locator is left in `rest`. */
export function parseLocator(suffix: string): LocatorParts {
  const parts: LocatorParts = { volume: '', label: '', locator: '', rest: '' };
  let text = dropComma(suffix);
  let term = readTerm(text);
  if (term?.type === 'volume') {
    parts.volume = term.value;
    text = dropComma(text.slice(term.length));
    term = readTerm(text);
  }
  if (/^\p{N}/u.test(text)) term = { type: 'page', ...readValue(text)! };
  if (term && term.type !== 'volume') {
    parts.label = term.type;
    parts.locator = term.value;
    text = text.slice(term.length);
  }
  parts.rest = unescapeCiteText(dropComma(text).trim());
  return parts;
}

/** The suffix that reads back as these parts; empty when there is nothing to write. */
export function composeSuffix(parts: Partial<LocatorParts>): string {
  const volume = parts.volume?.trim();
  const locator = parts.locator?.trim();
  const rest = escapeCiteText(parts.rest?.trim() ?? '');
  const pieces = rest ? [rest] : [];
  if (locator) {
    const type = LOCATORS.find(({ id }) => id === parts.label) ?? LOCATORS[0];
    pieces.unshift(`${/[-–—,]/.test(locator) ? type.many : type.one} ${valueToMd(locator, pieces[0])}`);
  }
  if (volume) pieces.unshift(`vol. ${valueToMd(volume, pieces[0])}`);
  return pieces.map((piece) => `, ${piece}`).join('');
}

/** A value stands in braces unless it reads back alone: a number among the words after it would join it. */
function valueToMd(value: string, following = ''): string {
  const isPlain = readValue(following ? `${value}, ${following}` : value)?.value === value && !value.startsWith('{');
  return isPlain ? value : `{${value.replace(/(?<!\s)\s*[\r\n]\s*/g, ' ').replace(/[\\{};[\]]/g, '\\$&')}}`;
}
