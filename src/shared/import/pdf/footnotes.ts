import { type PdfLine, RAISED } from './pageLines.ts';

const NOTE_MARK = /^(?:[⁰¹²³⁴⁵⁶⁷⁸⁹]+|\d{1,3}(?=[\s.)])|[*†‡§]+)/;

/**
 * Where the footnotes of a page begin: lines in small type at its end, the first with a mark that stands in the text above
 * them. On a page without notes it is the end of its lines.
 */
export function notesStart(lines: readonly PdfLine[], body: number): number {
  const isSmall = ({ size }: PdfLine) => size < body * 0.92;
  const foot = lines.findLastIndex((line) => !isSmall(line)) + 1;
  if (foot === 0 || foot === lines.length) return lines.length;
  const text = lines.slice(0, foot);
  const start = lines.findIndex((line, at) => {
    const mark = at >= foot && NOTE_MARK.exec(line.text)?.[0].replace(/\d/g, (digit) => RAISED[digit]!);
    return mark && text.some((above) => above.text.includes(mark));
  });
  return start < 0 ? lines.length : start;
}
