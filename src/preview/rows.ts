/** How the pages of a book lie on the table. */

export interface Size {
  width: number;
  height: number;
}

const ZOOM_STEPS = [0.5, 0.75, 1, 1.25, 1.5, 2, 3];

/** The zoom one step in or out. */
export function nextZoom(zoom: number, by: 1 | -1): number {
  const at = ZOOM_STEPS.findIndex((step) => step >= zoom - 0.000001);
  const next = (at < 0 ? ZOOM_STEPS.indexOf(1) : at) + by;
  return ZOOM_STEPS[Math.min(Math.max(next, 0), ZOOM_STEPS.length - 1)]!;
}

/** The pages of each row; null for an empty place. As spreads they lie as in the book: page 1 is a right-hand page. */
export function rowsOf(pages: number, isSpread: boolean): (number | null)[][] {
  const numbers = Array.from({ length: pages }, (_, at) => at + 1);
  if (!isSpread) return numbers.map((page) => [page]);
  const places = [null, ...numbers, ...(pages % 2 ? [] : [null])];
  return Array.from({ length: places.length / 2 }, (_, row) => places.slice(2 * row, 2 * row + 2));
}

/** The scale at which a row fits into the view. */
export const fitScale = (view: Size, page: Size, columns: number): number =>
  Math.max(0.1, Math.min((view.width - 48) / (columns * page.width), (view.height - 56) / page.height));

/** "Pages 2–3 of 40". */
export function placeText(row: readonly (number | null)[], count: number): string {
  const pages = row.filter((page) => page !== null);
  return pages.length > 1 ? `Pages ${pages[0]}–${pages.at(-1)} of ${count}` : `Page ${pages[0]} of ${count}`;
}
