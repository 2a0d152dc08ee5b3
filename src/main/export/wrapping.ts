import type { Figure } from '../../shared/book/types.ts';

/** A wider picture leaves no room for text beside it. */
const WIDEST_WRAPPED = 75;

/** Whether a word processor puts the text beside a picture. */
export const isWrapped = ({ wrap, width }: Pick<Figure, 'wrap' | 'width'>): boolean =>
  (wrap === 'left' || wrap === 'right') && width <= WIDEST_WRAPPED;
