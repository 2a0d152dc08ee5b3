import { romanToNumber, toRoman } from '../../book/numerals.ts';
import { NUMBER_RE, type PdfLine } from './pageLines.ts';

/** Running heads and page numbers. */

/** A line as it is compared with those of other pages: without page numbers, and with one sign for each number. */
const normal = (text: string): string =>
  text
    .replace(/^\s*[ivxlcdm]{1,7}\s+|(?<!\s)\s+[ivxlcdm]{1,7}\s*$/i, '')
    .toLowerCase()
    .replace(/\s+/g, '')
    .replace(/\d+/g, '#');

const countsOf = <Value>(values: readonly Value[]): Map<Value, number> => {
  const counts = new Map<Value, number>();
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1);
  return counts;
};

/** The heights at which at least two pages have a line. */
const sharedPlaces = (lines: readonly (PdfLine | undefined)[]): number[] =>
  [...countsOf(lines.flatMap((line) => (line ? Math.round(line.y / 2) * 2 : [])))].flatMap(([place, count]) =>
    count > 1 ? place : [],
  );

/** The numbers in a line, of which one may be that of its page. */
const numbersIn = (text: string): number[] => (text.match(/\d+/g) ?? []).map(Number);

/** By how much the numbers printed on the pages differ from the places of the pages in the file. */
function usualShift(pages: readonly (readonly PdfLine[])[]): number | undefined {
  const shifts = pages.flatMap((page, at) =>
    [...new Set([page[0], page.at(-1)])].flatMap((line) => numbersIn(line?.text ?? '').map((number) => number - at)),
  );
  const [[shift, often] = [0, 0]] = [...countsOf(shifts)].sort(([, a], [, b]) => b - a);
  return often >= 3 ? shift : undefined;
}

/** "Mild" and "vivid" have the letters of a numeral, but are words. */
function isPageNumber(text: string): boolean {
  const number = NUMBER_RE.exec(text)?.[1];
  return number !== undefined && (/\d/.test(number) || toRoman(romanToNumber(number) ?? 0) === number.toLowerCase());
}

/** The number that a line is, in digits or capitals: pages before the first chapter are counted in small letters. */
const numberOf = ({ text }: PdfLine): number | null =>
  /^\d{1,3}$/.test(text) ? Number(text) : text === text.toUpperCase() ? romanToNumber(text) : null;

/** Numbers at the tops of pages that count up from 1, but not with the pages: those of chapters without other titles. */
function chapterNumbers(pages: readonly (readonly PdfLine[])[], shift = NaN): ReadonlySet<PdfLine> {
  const found: { line: PdfLine; number: number; shift: number }[] = [];
  for (const [at, page] of pages.entries()) {
    const numbered = [page.at(-1), page[0], page[1]].find((line) => numbersIn(line?.text ?? '').includes(at + shift));
    for (const line of page.slice(0, 2)) {
      const number = numberOf(line);
      const goesOn = number === 1 || number === (found.at(-1)?.number ?? 0) + 1;
      if (number !== null && goesOn && line !== numbered) found.push({ line, number, shift: number - at });
    }
  }
  const shifts = new Set(found.map((one) => one.shift));
  return new Set(found.length >= 3 && shifts.size > found.length / 2 ? found.map(({ line }) => line) : []);
}

/** Running heads come again on one of so many pages before or after. The same title can stand over chapters far apart. */
const NEAR = 4;

/** "Chapter", perhaps with its number and title: at the top of a page, it can be a heading in the type of the text. */
const CHAPTER = /^\s*(?:chapter|part|book)(?=\s|$)/i;

/** The pages without their running heads and page numbers. `body` is the size of the book's type. */
export function withoutFurniture(pages: readonly (readonly PdfLine[])[], body: number): PdfLine[][] {
  const [first, last] = [0, -1].map((place) => pages.map((page) => page.at(place)?.text ?? '')) as [string[], string[]];
  const same = countsOf([...first, ...last]);
  const [heads, feet] = [first.map(normal), last.map(normal)];
  const counts = countsOf([...heads, ...feet]);
  const shift = usualShift(pages);
  const chapters = chapterNumbers(pages, shift);
  const often = Math.max(3, Math.round(pages.length * 0.2));
  const head = Math.max(...sharedPlaces(pages.map((page) => page[0])));
  const foot = Math.min(...sharedPlaces(pages.map((page) => page.at(-1))));

  const isFurniture = (at: number, line: PdfLine, isHead: boolean, neighbour?: PdfLine): boolean => {
    if (chapters.has(line)) return false;
    // A number in the type of headings is that of a chapter, too.
    if (isPageNumber(line.text)) return line.size < body * 1.25;
    const hasPageNumber = shift !== undefined && numbersIn(line.text).includes(at + shift);
    const isLong = line.text.length > (hasPageNumber ? 160 : 80);
    if (line.size > body * 1.15 || Math.abs(line.y - (isHead ? head : foot)) > 3 || isLong) return false;
    if (CHAPTER.test(line.text)) {
      const words = line.text.split(' ').length;
      // A running head comes again, or has a page number beside that of the chapter.
      if (words === 1 || (same.get(line.text) === 1 && (words === 2 || !hasPageNumber))) return false;
    }
    const text = normal(line.text);
    const near = (isHead ? heads : feet).slice(Math.max(0, at - NEAR), at + NEAR + 1);
    const comesAgain = near.some((other, i) => other === text && i !== Math.min(at, NEAR));
    const isApart = neighbour !== undefined && Math.abs(line.y - neighbour.y) > body * 1.8;
    // A running foot names the chapter, so it can be the only one of its words.
    if (hasPageNumber && (isApart || !neighbour)) return true;
    return comesAgain && (isApart || (counts.get(text) ?? 0) >= often);
  };
  return pages.map((page, at) => {
    const lines = [...page];
    while (lines[0] && isFurniture(at, lines[0], true, lines[1])) lines.shift();
    while (lines.length && isFurniture(at, lines.at(-1)!, false, lines.at(-2))) lines.pop();
    return lines;
  });
}
