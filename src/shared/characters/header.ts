import type { HeaderValue } from './types.ts';

/** The header keys in the order in which they are written. */
const HEADER_ORDER = [
  'id',
  'name',
  'aliases',
  'nomatch',
  'importance',
  'group',
  'unnamed',
  'portrait-style',
  'mbti',
  'enneagram',
  'strengths',
];

const KEY_LINE = /^([A-Za-z][A-Za-z0-9_-]*):(?:\s+(.*))?$/s;
export const ITEM_LINE = /^\s*-\s+(.*)$/s;

/** The lines of a text, whatever its line ends, without a byte-order mark. */
export const linesOf = (text: string): string[] => text.replace(/^\uFEFF/, '').split(/\r\n|\r|\n/);

/** The number of the line that closes the header, or -1 for a text without one. */
export const headerEnd = (lines: string[]): number =>
  lines[0]?.trim() === '---' ? lines.findIndex((line, at) => at > 0 && line.trim() === '---') : -1;

function unquote(value: string): string {
  if (value.length < 2) return value;
  if (value.startsWith('"') && value.endsWith('"')) return value.slice(1, -1).replace(/\\(["\\])/g, '$1');
  if (value.startsWith("'") && value.endsWith("'")) return value.slice(1, -1).replaceAll("''", "'");
  return value;
}

/** Cuts a list that opens with `[` at its commas, up to the `]` that ends a line; nothing when there is none outside quotes. */
function cutList(text: string): { items: string[]; end: number } | undefined {
  const items: string[] = [];
  let start = 1;
  let quote = '';
  for (let at = 1; at < text.length; at++) {
    const char = text[at]!;
    if (!quote) {
      const isEnd = char === ']' && (at + 1 === text.length || text[at + 1] === '\n');
      if (isEnd || char === ',') {
        items.push(text.slice(start, at));
        start = at + 1;
      } else if ((char === '"' || char === "'") && !text.slice(start, at).trim()) quote = char;
      if (isEnd) return { items, end: start };
    } else if (quote === '"' && char === '\\') at++;
    else if (char === quote) {
      if (quote === "'" && text[at + 1] === "'") at++;
      else quote = '';
    }
  }
  return undefined;
}

/** The items of `[a, "b, c"]`, or nothing when a quote is never closed. */
const inlineList = (value: string): string[] | undefined =>
  cutList(value)
    ?.items.map((item) => unquote(item.trim()))
    .filter(Boolean);

const isNote = (line: string): boolean => !line.trim() || line.trim().startsWith('#');

/**
 * Header lines with each list in the line of its key: other programs spread long ones over several lines. Those that a list
 * has left are empty.
 */
export function withWholeLists(lines: readonly string[]): string[] {
  const whole = [...lines];
  const keyLines = lines.flatMap((line, at) => {
    const found = KEY_LINE.exec(line.trimEnd());
    return found ? [{ at, key: found[1]!, value: (found[2] ?? '').trim() }] : [];
  });
  keyLines.forEach(({ at, key, value }, place) => {
    const below = lines
      .slice(at + 1, keyLines[place + 1]?.at)
      .flatMap((line, row) => (isNote(line) ? [] : [at + 1 + row]));
    const rows = value ? [at, ...below] : below;
    const text = rows.map((row) => (row === at ? value : lines[row]!.trim())).join('\n');
    if (!text.startsWith('[') || (!value && !/^\s/.test(lines[rows[0]!]!))) return;
    const end = cutList(text)?.end;
    if (end === undefined) return;
    const list = text.slice(0, end).split('\n');
    for (const row of rows.slice(0, list.length)) whole[row] = '';
    whole[at] = `${key}: ${list.join(' ')}`;
  });
  return whole;
}

/** Reads header lines; `firstLine` is the number of the first one in its file. */
export function parseHeader(
  lines: string[],
  firstLine: number,
): { header: Map<string, HeaderValue>; problems: string[] } {
  const header = new Map<string, HeaderValue>();
  const problems: string[] = [];
  let openList: string[] | undefined;
  withWholeLists(lines).forEach((line, at) => {
    if (isNote(line)) return;
    const text = line.trim();
    const item = ITEM_LINE.exec(line);
    if (item && openList) {
      const value = unquote(item[1]!.trim());
      if (value) openList.push(value);
      return;
    }
    openList = undefined;
    const keyLine = item ? null : KEY_LINE.exec(line.trimEnd());
    if (!keyLine) {
      problems.push(`Line ${firstLine + at} of the header is not "key: value": ${text.slice(0, 60)}`);
      return;
    }
    const key = keyLine[1]!;
    const value = (keyLine[2] ?? '').trim();
    let read: HeaderValue | undefined;
    if (!value) read = openList = [];
    else if (value.startsWith('[') && value.endsWith(']')) read = inlineList(value);
    else read = unquote(value);
    if (header.has(key)) problems.push(`The header has "${key}" twice.`);
    else if (read === undefined) problems.push(`The list in "${key}" has a quote that is never closed.`);
    else header.set(key, read);
  });
  for (const [key, value] of header) if (key !== 'aliases' && value.length === 0) header.set(key, '');
  return { header, problems };
}

function needsQuotes(value: string, isItem: boolean): boolean {
  return (
    !value ||
    value !== value.trim() ||
    /^["'[\]{}#&*!|>%@`-]/.test(value) ||
    /:(?:\s|$)|\s#/.test(value) ||
    (isItem && /[,[\]]/.test(value))
  );
}

/** One value on one line, quoted where it would read as something else. */
function scalar(value: unknown, isItem = false): string {
  const text = String(value).replace(/(?<!\s)\s*[\r\n\u2028\u2029]\s*/g, ' ');
  return needsQuotes(text, isItem) ? `"${text.replace(/["\\]/g, '\\$&')}"` : text;
}

export const listText = (items: string[]): string => `[${items.map((item) => scalar(item, true)).join(', ')}]`;

/**
 * Header lines that hold the values of `after` in place of `before`. Only the lines of what has changed are others: what
 * another program or the writer has noted between them stays.
 */
export function changedLines(
  lines: readonly string[],
  before: ReadonlyMap<string, HeaderValue>,
  after: ReadonlyMap<string, HeaderValue>,
): string[] {
  const isSame = (key: string) =>
    String(before.get(key)) === String(after.get(key)) && before.has(key) === after.has(key);
  const lineFor = (key: string) => headerLines(new Map([[key, after.get(key)!]]));
  const whole = withWholeLists(lines);
  let owner = '';
  const rows = lines.map((line, at) => {
    const isItem = ITEM_LINE.test(line) || !whole[at];
    if (!isItem) owner = KEY_LINE.exec(line.trimEnd())?.[1] ?? owner;
    return {
      owner,
      lines: isNote(line) || isSame(owner) ? [line] : isItem || !after.has(owner) ? [] : lineFor(owner),
    };
  });
  for (const key of after.keys()) {
    if (before.has(key)) continue;
    const place = HEADER_ORDER.indexOf(key);
    const previous = rows.findLastIndex((row) => place < 0 || HEADER_ORDER.slice(0, place).includes(row.owner));
    rows.splice(previous + 1, 0, { owner: key, lines: lineFor(key) });
  }
  return rows.flatMap((row) => row.lines);
}

export function headerLines(header: Map<string, HeaderValue>): string[] {
  const known = HEADER_ORDER.filter((key) => header.has(key));
  const others = [...header.keys()].filter((key) => !HEADER_ORDER.includes(key));
  return [...known, ...others].map((key) => {
    const value = header.get(key);
    return `${key}: ${Array.isArray(value) ? listText(value) : scalar(value)}`;
  });
}
