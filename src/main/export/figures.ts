import { type DocPage, docTextWidth } from '../../shared/book/docPages.ts';
import { figureBox } from '../../shared/book/images/index.ts';
import type { CaptionStyle, Figure } from '../../shared/book/types.ts';
import type { LoadedPicture } from './loadPictures.ts';

/** What word processors cannot decide about pictures by themselves. */

/** A wider picture leaves no room for text beside it. */
const WIDEST_WRAPPED = 75;

/** Whether a word processor puts the text beside a picture. */
export const isWrapped = ({ wrap, width }: Pick<Figure, 'wrap' | 'width'>): boolean =>
  (wrap === 'left' || wrap === 'right') && width <= WIDEST_WRAPPED;

/** The space around a picture and its caption, and what the line that a picture stands on adds to it; in inches. */
const AROUND = 0.35;
/** How wide a letter is and how high a line, by the size of the letters: those of wide fonts, since nobody knows which. */
const LETTER = 0.6;
const LINE = 1.3;
/** A caption longer than this part of the page goes on after it. */
const LONGEST_CAPTION = 0.5;
/** A caption beside text has more lines when its picture is made smaller, so it is measured again. */
const ROUNDS = 4;

/** A picture as wide as its page has room for it, with its caption under it: word processors cut off what is higher. */
export function fittedFigure(fig: Figure, { w, h }: LoadedPicture, { size }: CaptionStyle, page: DocPage): Figure {
  const textWidth = docTextWidth(page);
  const textHeight = page.h - 2 * page.margin;
  const isBesideText = isWrapped(fig);
  let { width } = fig;
  for (let round = 0; round < ROUNDS; round++) {
    const printed = (textWidth * width) / 100;
    const lines = Math.ceil((fig.caption.length * LETTER * size) / 72 / (isBesideText ? printed : textWidth));
    const room = textHeight - AROUND - Math.min((lines * LINE * size) / 72, textHeight * LONGEST_CAPTION);
    const { boxH } = figureBox(printed, w, h, fig.rotate);
    if (boxH <= room) break;
    width *= room / boxH;
  }
  return width === fig.width ? fig : { ...fig, width, wrap: isBesideText ? fig.wrap : 'none' };
}
