import type { Run, TextRun } from '../book/types.ts';

/** The formatting that a piece of text stands in. */
interface Marks {
  i: boolean;
  b: boolean;
  sup: boolean;
  sub: boolean;
}

const ENTITIES: Record<string, string> = { nbsp: '\u00a0', lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' };
const REFERENCE = /&(?:#(\d+)|#x([\da-f]+)|([a-z]+));/gi;
const TAG = /<[^>]*>/g;
const LAST_CHARACTER = 0x10ffff;

/** The text that character references stand for; a name that is not known stays as written. */
const entityText = (html: string): string =>
  html.replace(REFERENCE, (written, decimal, hexadecimal, name) => {
    if (name) return Object.hasOwn(ENTITIES, name) ? ENTITIES[name]! : written;
    const code = decimal ? Number(decimal) : Number.parseInt(hexadecimal, 16);
    return code <= LAST_CHARACTER ? String.fromCodePoint(code) : written;
  });

/** What formatted HTML says, as plain text. */
export const htmlText = (html: string): string => entityText(html.replace(TAG, '')).trim();

/** The HTML with its first letter made a capital: a citation's note begins like a sentence. */
export function capitalFirstHtml(html: string): string {
  let isDone = false;
  return html.replace(/<[^>]*>|&[^;\s]*;|[^<&]+/g, (piece) => {
    if (isDone || piece[0] === '<' || piece[0] === '&') return piece;
    return piece.replace(/\p{L}/u, (letter) => {
      isDone = true;
      return letter.toUpperCase();
    });
  });
}

/** What an opening tag does to the text in it. Emphasis within emphasis stands upright. */
function inside(marks: Marks, tag: string): Marks {
  const name = /^<\s*([a-z]+)/i.exec(tag)?.[1]?.toLowerCase();
  if (name === 'i' || name === 'em') return { ...marks, i: !marks.i };
  if (name === 'b' || name === 'strong') return { ...marks, b: true };
  if (name === 'sup' || name === 'sub') return { ...marks, [name]: true };
  if (name !== 'span') return marks;
  const setting = (property: string) => new RegExp(`${property}:\\s*(\\w+)`, 'i').exec(tag)?.[1]?.toLowerCase();
  const style = setting('font-style');
  const weight = setting('font-weight');
  return {
    ...marks,
    ...(style === 'normal' && { i: false }),
    ...(style === 'italic' && { i: true }),
    ...(weight === 'normal' && { b: false }),
    ...(weight === 'bold' && { b: true }),
  };
}

const MARKS = ['i', 'b', 'sup', 'sub'] as const;
const sameMarks = (a: Marks, run: TextRun): boolean => MARKS.every((mark) => a[mark] === Boolean(run[mark]));

/** Formatted HTML as runs of text, at a place that may itself be italic or bold. */
export function htmlRuns(html: string, base: { i?: boolean; b?: boolean } = {}): Run[] {
  const runs: Run[] = [];
  const open: Marks[] = [{ i: Boolean(base.i), b: Boolean(base.b), sup: false, sub: false }];
  for (const piece of html.match(/<[^>]*>|[^<]+/g) ?? []) {
    const marks = open.at(-1)!;
    if (piece[0] !== '<') {
      const text = entityText(piece);
      const last = runs.at(-1);
      if (last?.text !== undefined && sameMarks(marks, last))
        runs[runs.length - 1] = { ...last, text: last.text + text };
      else runs.push({ text, ...Object.fromEntries(MARKS.filter((mark) => marks[mark]).map((mark) => [mark, true])) });
    } else if (/^<\s*\/?\s*br\b/i.test(piece)) runs.push({ br: true });
    else if (piece[1] === '/') {
      if (open.length > 1) open.pop();
    } else if (!piece.endsWith('/>')) open.push(inside(marks, piece));
  }
  return runs;
}

/** Runs on one line: without line breaks, with single blanks, and none at the ends. */
function trimRuns(runs: readonly Run[]): Run[] {
  const texts = runs
    .filter((run): run is TextRun => run.text !== undefined)
    .map((run) => ({ ...run, text: run.text.replace(/\s+/g, ' ') }));
  const isFilled = ({ text }: TextRun) => text !== ' ' && text !== '';
  const kept = texts.slice(texts.findIndex(isFilled), texts.findLastIndex(isFilled) + 1);
  const [first] = kept;
  if (first) kept[0] = { ...first, text: first.text.trimStart() };
  const last = kept.at(-1);
  if (last) kept[kept.length - 1] = { ...last, text: last.text.trimEnd() };
  return kept;
}

const withoutDivisions = (html: string): string => html.replace(/<\/?div\b[^>]*>/gi, '');
const division = (html: string, name: string) =>
  new RegExp(`<div class="${name}">([\\s\\S]*?)</div>`, 'i').exec(html) ?? undefined;

/** An entry of a list of sources: its number, in lists that have a column for it, and its text. */
export function entryParts(html: string): { label: string; runs: Run[] } {
  const label = division(html, 'csl-left-margin');
  const text = label && (division(html, 'csl-right-inline')?.[1] ?? html.slice(label.index + label[0].length));
  return { label: label ? htmlText(label[1]!) : '', runs: trimRuns(htmlRuns(withoutDivisions(text ?? html))) };
}
