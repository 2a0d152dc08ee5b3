import type { Figure } from '../types.ts';
import { numberOr } from '../values.ts';

export interface FigureBox {
  /** The drawn picture before turning. */
  w: number;
  h: number;
  /** The space that the turned picture takes. */
  boxW: number;
  boxH: number;
}

/** Height by width of a picture whose size could not be read. */
const UNREAD_RATIO = 0.75;

/** The size of a picture on the page: the box is as wide as the whole picture, as turned. */
export function figureBox(boxWidth: number, naturalWidth: number, naturalHeight: number, rotation = 0): FigureBox {
  const angle = ((Math.abs(rotation) % 180) * Math.PI) / 180;
  const cos = Math.abs(Math.cos(angle));
  const sin = Math.abs(Math.sin(angle));
  const ratio = naturalWidth > 0 && naturalHeight > 0 ? naturalHeight / naturalWidth : UNREAD_RATIO;
  const w = boxWidth / (cos + ratio * sin || 1);
  const h = w * ratio;
  return { w, h, boxW: boxWidth, boxH: w * sin + h * cos };
}

/** The rotation for file formats that mirror a picture before they turn it. */
export const rotationBeforeFlip = ({ rotate, flipH, flipV }: Partial<Figure>): number =>
  Boolean(flipH) !== Boolean(flipV) ? 0 - (rotate ?? 0) : (rotate ?? 0);

const wholeDegrees = (rotation: unknown): number => Math.round(numberOr(rotation, 0));

export const isQuarterTurn = (rotation: unknown): boolean => Math.abs(wholeDegrees(rotation)) % 180 === 90;

/** Which way a caption turns along with its picture: 1 reads downwards, -1 upwards, 0 not at all. */
export function captionTurn({ caption, rotate, flipH, turnCaption }: Partial<Figure>): 1 | -1 | 0 {
  if (!turnCaption || turnCaption === 'none' || !caption?.trim() || !isQuarterTurn(rotate)) return 0;
  const isClockwise = (((wholeDegrees(rotate) % 360) + 360) % 360 === 90) !== Boolean(flipH);
  return isClockwise ? 1 : -1;
}
