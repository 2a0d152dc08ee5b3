import type { PdfOptions } from '../../../shared/book/types.ts';
import { cutText } from '../../../shared/book/values.ts';
import type { Measurer } from '../text/index.ts';
import { type BookLayout, type ContentsEntry, INDEX_ID } from './assembly.ts';

/** Entries inside a part are set in by so many type sizes. */
const INDENT = 1.5;
/** The least room between an entry and its page number, and between both and the dots, in type sizes. */
const GAP = { number: 2, dots: 0.6 };
const DOT = '. ';

/** A text cut until it fits its room; a very short one is left alone. */
export function shortened(text: string, fits: (text: string) => boolean): string {
  let shown = text;
  while (shown.length > 4 && !fits(shown)) shown = `${cutText(shown, shown.length - 2).trimEnd()}…`;
  return shown;
}

/** Writes the contents onto the pages that the layout kept for them, now that every page has its number. */
export function fillContents(
  { L, tocEntries, tocPages, startPage, indexCount }: BookLayout,
  labels: readonly string[],
  o: PdfOptions,
  M: Measurer,
): void {
  const slots = tocPages.flatMap(({ page, startLine }) =>
    Array.from({ length: Math.max(0, L.lpp - startLine) }, (_, at) => ({ page, y: L.baseline(startLine + at) })),
  );
  const entries = tocEntries.filter(({ id }) => id !== INDEX_ID || indexCount > 0);
  for (const [at, { page, y }] of slots.slice(0, entries.length).entries()) {
    const entry = entries[at]!;
    const number = labels[startPage.get(entry.id) ?? -1] ?? '';
    for (const { text, x, cs } of entryTexts(entry, number, o, M, L.size, L.bw)) {
      page.ops.push({ t: 'text', font: 'R', size: L.size, text, x, y, cs });
    }
  }
}

/** An entry, the dots that lead from it, and its page number. */
function entryTexts(
  { text, level, part }: ContentsEntry,
  number: string,
  { headingCase, tocDots }: PdfOptions,
  M: Measurer,
  size: number,
  width: number,
): { text: string; x: number; cs: number }[] {
  const isUpper = part === true && headingCase === 'upper';
  const cs = isUpper ? 1 : 0;
  const indent = level * INDENT * size;
  const numberX = width - M.width('R', size, number);
  const room = numberX - indent - GAP.number * size;
  const whole = isUpper ? text.toLocaleUpperCase(M.language) : text;
  const shown = shortened(whole, (cut) => M.width('R', size, cut, cs) <= room);
  const texts = [{ text: shown, x: indent, cs }];
  if (!number) return texts;

  const dot = M.width('R', size, DOT);
  const from = indent + M.width('R', size, shown, cs) + GAP.dots * size;
  const to = numberX - GAP.dots * size;
  const dots = Math.floor((to - from) / dot);
  // Counted from the right, the dots of all lines stand in columns.
  if (tocDots && dots > 1) texts.push({ text: DOT.repeat(dots).trimEnd(), x: to - dots * dot + dot / 2, cs: 0 });
  return [...texts, { text: number, x: numberX, cs: 0 }];
}
