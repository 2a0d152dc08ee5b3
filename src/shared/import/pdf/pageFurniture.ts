import { NUMBER_RE, type PdfLine } from './pageLines.ts';

/** Running heads and page numbers. */

/** A line as it is compared with those of other pages: without page numbers, and with one sign for each number. */
const normal = (text: string): string =>
  text
    .replace(/^\s*[ivxlcdm]{1,7}\s+|(?<!\s)\s+[ivxlcdm]{1,7}\s*$/i, '')
    .toLowerCase()
    .replace(/\s+/g, '')
    .replace(/\d+/g, '#');

/** The heights at which at least two pages have a line. */
function sharedPlaces(lines: readonly (PdfLine | undefined)[]): number[] {
  const counts = new Map<number, number>();
  for (const line of lines) {
    if (!line) continue;
    const place = Math.round(line.y / 2) * 2;
    counts.set(place, (counts.get(place) ?? 0) + 1);
  }
  return [...counts].flatMap(([place, count]) => (count > 1 ? place : []));
}

/** The pages without their running heads and page numbers. `body` is the size of the book's type. */
export function withoutFurniture(pages: readonly (readonly PdfLine[])[], body: number): PdfLine[][] {
  const counts = new Map<string, number>();
  for (const line of pages.flatMap((page) => [page[0], page.at(-1)]))
    if (line) counts.set(normal(line.text), (counts.get(normal(line.text)) ?? 0) + 1);
  const often = Math.max(3, Math.round(pages.length * 0.2));
  const head = Math.max(...sharedPlaces(pages.map((page) => page[0])));
  const foot = Math.min(...sharedPlaces(pages.map((page) => page.at(-1))));

  const isFurniture = (line: PdfLine, place: number, neighbour = line): boolean => {
    // A number in the type of headings is that of a chapter.
    if (NUMBER_RE.test(line.text)) return line.size < body * 1.25;
    if (line.size > body * 1.15 || Math.abs(line.y - place) > 3 || line.text.length > 80) return false;
    const count = counts.get(normal(line.text)) ?? 0;
    return count >= often || (count > 1 && Math.abs(line.y - neighbour.y) > body * 1.8);
  };
  return pages.map((page) => {
    const lines = [...page];
    while (lines[0] && isFurniture(lines[0], head, lines[1])) lines.shift();
    while (lines.length && isFurniture(lines.at(-1)!, foot, lines.at(-2))) lines.pop();
    return lines;
  });
}
