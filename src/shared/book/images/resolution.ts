import type { PictureResolution } from '../types.ts';
import { figureBox } from './layout.ts';

/** What print services ask for and pictures are reduced to; below `low` a picture may look soft. */
export const PICTURE_PPI = { print: 300, low: 200 } as const;
/** A picture is off the printing resolution only beyond half a ppi, since both figures are rounded for the writer. */
export const PPI_SLACK = 0.5;

/** Pixels per inch as a picture prints; 0 when it cannot be computed. */
export function effectiveDpi(width: number, height: number, rotation: number, printedInches: number): number {
  const { w } = figureBox(printedInches, width, height, rotation);
  return w > 0 ? Math.round(width / w) : 0;
}

/** How a picture's resolution is shown beside it. */
export interface PpiNote {
  text: string;
  /** The writer should look at the picture. */
  warn: boolean;
  /** The hover text. */
  tip: string;
}

type Printed = Pick<PictureResolution, 'ppi'> & Partial<Pick<PictureResolution, 'minPpi'>>;

export function ppiNote(printed: Printed | undefined, reduce: boolean): PpiNote | undefined {
  if (!printed || !(printed.ppi > 0)) return undefined;
  const highest = Math.round(printed.ppi);
  const lowest = Math.round(printed.minPpi ?? printed.ppi);
  const range = lowest === highest ? `${highest} ppi` : `${lowest}–${highest} ppi`;
  if (lowest < PICTURE_PPI.low)
    return {
      text: `${range}: soft in print`,
      warn: true,
      tip: `Below ${PICTURE_PPI.low} ppi a picture may look soft in print. A larger original, or a smaller size on the page, helps.`,
    };
  const isSharper = printed.ppi > PICTURE_PPI.print + PPI_SLACK;
  if (isSharper && reduce)
    return {
      text: `${range}, printed at ${PICTURE_PPI.print}`,
      warn: false,
      tip: `Sharper than ${PICTURE_PPI.print} ppi: the PDF has it at ${PICTURE_PPI.print} ppi (PDF settings → Pictures).`,
    };
  if (isSharper)
    return {
      text: `${range}: over ${PICTURE_PPI.print}`,
      warn: true,
      tip: `Some print services, IngramSpark among them, flag pictures sharper than ${PICTURE_PPI.print} ppi. Turn on “Reduce pictures to ${PICTURE_PPI.print} ppi” in PDF settings → Pictures.`,
    };
  return { text: range, warn: false, tip: 'Resolution where it prints in the PDF' };
}
