import { type DayLine, type EntryDate, parseDateLine, parseDayLine, repeatsDate, unwrap } from './dateLines.ts';
import { outerLines } from './markdown/outerLines.ts';
import { withLineFeeds } from './values.ts';

/** A book with this many date paragraphs is offered to have them made headings. */
export const DATE_ENTRY_MIN = 5;

interface DateEntry {
  /** From 0. */
  line: number;
  text: string;
}

export interface DateEntryScan {
  /** Date paragraphs that are no headings yet. */
  dates: DateEntry[];
  /** Headings that are dates. */
  already: DateEntry[];
  /** Day lines that repeat the date above them. */
  repeats: DateEntry[];
}

const HEADING = /^ {0,3}#{1,6}\s+(\S.*)$/;
const CLOSING_MARKS = /(?<!#)#+$/;
const OTHER_BLOCK = /^\s*(?:[-+*]\s|\d+[.)]\s|>|!\[|```|~~~|<)/;
const EDITORS_NOTE = /^(\*?)\\?\[[^\]]+\]\1$/;

/** The dates with which a diary's entries begin, in one chapter. */
export function scanDateEntries(source: string): DateEntryScan {
  const scan: DateEntryScan = { dates: [], already: [], repeats: [] };
  /** The last date, while only notes and day lines have followed it. */
  let open: EntryDate | undefined;
  /** The date of the entry that is being read. */
  let current: EntryDate | undefined;
  for (const { line, text, isSingle } of paragraphs(withLineFeeds(source))) {
    const heading = isSingle ? HEADING.exec(text)?.[1] : undefined;
    if (heading !== undefined) {
      open = current = parseDateLine(heading.trimEnd().replace(CLOSING_MARKS, ''));
      if (current) scan.already.push({ line, text });
      continue;
    }
    if (!isSingle || OTHER_BLOCK.test(text)) {
      open = undefined;
      continue;
    }
    const entry = { line, text: text.trim() };
    if (open && EDITORS_NOTE.test(entry.text)) continue;
    const day = open || current ? parseDayLine(text) : undefined;
    if (open && day && repeatsDate(day, open)) scan.repeats.push(entry);
    else if (current && isFullDate(day) && repeatsDate(day, current)) {
      scan.repeats.push(entry);
      open = undefined;
    } else {
      open = parseDateLine(text);
      if (!open) continue;
      current = open;
      scan.dates.push(entry);
    }
  }
  return scan;
}

const isFullDate = (day: DayLine | undefined): day is EntryDate => day?.month !== undefined;

interface Paragraph {
  line: number;
  /** The first line. */
  text: string;
  /** A line of its own. One that belongs to a note or a list item is none, whatever it holds. */
  isSingle: boolean;
}

function paragraphs(source: string): Paragraph[] {
  const lines = source.split('\n');
  const found: Paragraph[] = [];
  let outer: Set<number> | undefined;
  lines.forEach((text, line) => {
    if (!text.trim() || lines[line - 1]?.trim()) return;
    const isIndented = /^\s/.test(text);
    if (isIndented) outer ??= outerLines(source);
    const isInner = isIndented && !outer?.has(line);
    found.push({ line, text, isSingle: !lines[line + 1]?.trim() && !isInner });
  });
  return found;
}

/** The text that a date paragraph gets as a heading. */
export const dateHeadingText = (text: string): string =>
  unwrap(text)
    .replace(/(?<![:;,])[:;,]+$/, '')
    .replace(/(\d)\.$/, '$1')
    .trim();

export interface DateConversion {
  /** Makes the date paragraphs headings. */
  headings?: boolean;
  removeRepeats?: boolean;
  level?: number;
}

/** A chapter with its dates made headings: the new text, the headings made and the day lines removed. */
export function convertDateEntries(
  source: string,
  { headings = true, removeRepeats = false, level = 2 }: DateConversion = {},
): { md: string; headings: number; removed: number } {
  const text = withLineFeeds(source);
  const scan = scanDateEntries(text);
  const dates = headings ? scan.dates : [];
  const repeats = removeRepeats ? scan.repeats : [];
  const lines: (string | undefined)[] = text.split('\n');
  for (const date of dates) lines[date.line] = `${'#'.repeat(level)} ${dateHeadingText(date.text)}`;
  for (const { line } of repeats) {
    lines[line] = undefined;
    if (lines[line + 1]?.trim() === '') lines[line + 1] = undefined;
  }
  const md = lines.filter((line) => line !== undefined).join('\n');
  return { md, headings: dates.length, removed: repeats.length };
}
