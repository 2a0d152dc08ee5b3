import type { PdfPage } from '../types.ts';

/**
 * Each piece of text in a PDF has its letters in the order in which they are read, but the pieces of a Hebrew or Arabic
 * line follow one another from right to left.
 */

type Piece = PdfPage['items'][number];

const FROM_RIGHT = /[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}]/gu;
const LETTERS = /\p{L}/gu;
const SIGNS = /[\p{L}\p{N}]/u;

const isFromRight = ({ s }: Pick<Piece, 's'>): boolean => s.search(FROM_RIGHT) >= 0;

/** Whether most of a page is read from right to left. */
export function isPageFromRight({ items }: PdfPage): boolean {
  const count = (letter: RegExp, pieces: readonly Piece[]) =>
    pieces.reduce((sum, { s }) => sum + (s.match(letter)?.length ?? 0), 0);
  const fromRight = items.filter(isFromRight);
  return fromRight.length > 0 && 2 * count(FROM_RIGHT, fromRight) > count(LETTERS, items);
}

/** A page as it stands in a mirror: where it was read from right to left, all that is measured from the left holds. */
export const mirrored = ({ items, ...page }: PdfPage): PdfPage => ({
  ...page,
  items: items.map((piece) => ({ ...piece, x: page.w - piece.x - piece.w })),
});

/** The pieces of a line, sorted from the left, in their reading order: phrases of the other direction are turned round. */
export function inReadingOrder<T extends Piece>(pieces: readonly T[], isMirrored: boolean): T[] {
  const isOther = (piece: T) => (isMirrored ? SIGNS.test(piece.s) && !isFromRight(piece) : isFromRight(piece));
  const isOwn = (piece: T) => !isOther(piece) && piece.s.search(LETTERS) >= 0;
  const order = [...pieces];
  for (let from = 0; from < order.length; from++) {
    if (!isOther(order[from]!)) continue;
    let end = from + 1;
    for (let at = end; at < order.length && !isOwn(order[at]!); at++) if (isOther(order[at]!)) end = at + 1;
    order.splice(from, end - from, ...order.slice(from, end).reverse());
    from = end - 1;
  }
  return order;
}

/** A bracket that closes before a word or opens behind one. */
const TURNED_BRACKET = /(?<!\S)[)\]](?=\S)|(?<=\S)[([](?!\S)/;
const OTHER_BRACKET: Record<string, string> = { '(': ')', ')': '(', '[': ']', ']': '[' };

/** Many programs name the brackets of such a line as they are drawn, which is the wrong way round for its readers. */
export const hasTurnedBrackets = (text: string): boolean => TURNED_BRACKET.test(text);
export const withBracketsTurned = (text: string): string =>
  text.replace(/[()[\]]/g, (bracket) => OTHER_BRACKET[bracket]!);
