import { belowPrintPpi, resolutionSummary } from '../../../shared/book/pdfOptions/index.ts';
import type { PictureResolution } from '../../../shared/book/types.ts';
import { countOf } from '../../app/format.ts';

/** What is said of how sharp pictures print. */

export interface Said {
  text: string;
  isWarning?: boolean;
}

interface Treatment {
  /** Sharper pictures are made smaller, softer ones are enlarged. */
  reduce: boolean;
  upscale: boolean;
}

/** Pictures count as sharper than that only beyond half a ppi. */
const SHARPER = 300.5;

const pictureCountText = (count: number): string => countOf(count, 'picture');

export function ppiRangeText({ ppi, minPpi }: PictureResolution): string {
  const [softest, sharpest] = [Math.round(minPpi), Math.round(ppi)];
  return softest === sharpest ? `${sharpest} ppi` : `${softest} to ${sharpest} ppi`;
}

/** The pictures of the whole book. */
export function sayOfAll(list: readonly PictureResolution[], { reduce, upscale }: Treatment): Said[] {
  if (!list.length) return [];
  const { over, maxPpi, below, under, minPpi } = resolutionSummary(list);
  const print = (count: number) => `${pictureCountText(count)} ${count === 1 ? 'prints' : 'print'}`;
  const them = (count: number) => (count === 1 ? 'it' : 'them');
  const said: Said[] = [];
  if (over && reduce)
    said.push({
      text: `${print(over)} sharper than 300 ppi (up to ${maxPpi} ppi). The PDF has ${them(over)} at 300 ppi, which is what print services ask for.`,
    });
  else if (over)
    said.push({
      isWarning: true,
      text: `${print(over)} sharper than 300 ppi (up to ${maxPpi} ppi). Some print services, IngramSpark among them, flag pictures sharper than 300 ppi as unnecessarily high resolution, and may hold the book or reduce the pictures themselves.`,
    });
  if (!over && !below) said.push({ text: 'Every picture prints at 300 ppi.' });
  if (below && !upscale)
    said.push({
      isWarning: true,
      text: `${print(below)} below 300 ppi (with a red border below). Print services’ upload checks may flag ${them(below)} as low resolution.`,
    });
  else if (below)
    said.push({
      text: `${print(below)} below 300 ppi (with a red border below). The PDF has ${them(below)} scaled up to 300 ppi.`,
    });
  if (under)
    said.push({
      isWarning: true,
      text: `${print(under)} below 200 ppi (the softest at ${minPpi} ppi) and may look soft in print. A larger original, or a smaller size on the page, helps.`,
    });
  return said;
}

/** One picture. */
export function sayOfOne(picture: PictureResolution, { reduce, upscale }: Treatment): Said {
  const prints = `Prints at ${ppiRangeText(picture)}`;
  if (reduce && picture.ppi > SHARPER) return { text: `${prints}; the PDF has it at 300 ppi.` };
  if (!belowPrintPpi(picture)) return { text: `${prints}.` };
  return upscale
    ? { text: `${prints}; the PDF has it scaled up to 300 ppi, with no more detail than before.` }
    : { text: `${prints}, below 300 ppi.`, isWarning: true };
}
