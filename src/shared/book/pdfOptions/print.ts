import { PICTURE_PPI, PPI_SLACK } from '../images/resolution.ts';
import type { PdfOptions, PdfOutput, PictureAdjustment, PictureResolution } from '../types.ts';
import { clamp, isRecord, numberOr } from '../values.ts';
import { PICTURE_BORDER } from './defaults.ts';

export { PICTURE_PPI };

/** How far one brightness or contrast setting goes to either side. */
export const PICTURE_RANGE = 50;

type PictureOptions = Pick<PdfOptions, 'output' | 'pictures'>;

/** The strict printing types, which carry no draft marks, notes or cover page. */
export const isPdfX = ({ output }: Pick<PdfOptions, 'output'>): boolean => output === 'x1a' || output === 'x3';

export const pictureMode = ({ output, pictures }: PictureOptions): 'gray' | 'color' =>
  output === 'x1a' || pictures.mode === 'gray' ? 'gray' : 'color';

export const reducesPictures = ({ pictures }: PictureOptions): boolean => pictures.reduce !== false;
export const upscalesPictures = ({ pictures }: PictureOptions): boolean => pictures.upscale === true;

/** Whether a picture prints below the resolution that print services ask for, somewhere in the book. */
export const belowPrintPpi = ({ minPpi }: Pick<PictureResolution, 'minPpi'>): boolean =>
  minPpi > 0 && minPpi < PICTURE_PPI.print - PPI_SLACK;

export interface ResolutionSummary {
  count: number;
  /** Pictures sharper than needed, and the highest of their resolutions. */
  over: number;
  maxPpi: number;
  below: number;
  /** Pictures that may look soft, and the lowest of their resolutions. */
  under: number;
  minPpi: number;
}

export function resolutionSummary(list: readonly PictureResolution[] | null | undefined): ResolutionSummary {
  const entries = Array.isArray(list) ? list : [];
  const over = entries.map(({ ppi }) => ppi).filter((ppi) => ppi > PICTURE_PPI.print + PPI_SLACK);
  const under = entries.map(({ minPpi }) => minPpi).filter((ppi) => ppi < PICTURE_PPI.low);
  return {
    count: entries.length,
    over: over.length,
    maxPpi: over.length ? Math.round(Math.max(...over)) : 0,
    below: entries.filter(belowPrintPpi).length,
    under: under.length,
    minPpi: under.length ? Math.round(Math.min(...under)) : 0,
  };
}

/** How one picture is prepared for printing in black and white: the book's settings with its own on top. */
export function pictureSettings({ pictures }: Partial<PictureOptions>, src: string): PictureAdjustment {
  const own = isRecord(pictures?.each) && isRecord(pictures.each[src]) ? pictures.each[src] : {};
  const sum = (key: 'brightness' | 'contrast'): number =>
    clamp(numberOr(pictures?.[key], 0) + numberOr(own[key], 0), -2 * PICTURE_RANGE, 2 * PICTURE_RANGE);
  return {
    auto: (own.auto ?? pictures?.auto) !== false,
    brightness: sum('brightness'),
    contrast: sum('contrast'),
  };
}

const HEX_COLOR = /^#[0-9a-f]{6}$/;

/** The line around each picture, `px` in pixels of 1/96 inch and `width` in points; null for none. */
export function pictureBorder({
  pictures,
}: Partial<PictureOptions>): { px: number; width: number; color: string } | null {
  const border = pictures?.border;
  if (!isRecord(border) || border.on !== true) return null;
  const stored = numberOr(border.width, 0);
  const px = stored > 0 ? clamp(stored, PICTURE_BORDER.min, PICTURE_BORDER.max) : PICTURE_BORDER.width;
  const color = String(border.color).toLowerCase();
  return { px, width: px * 0.75, color: HEX_COLOR.test(color) ? color : PICTURE_BORDER.color };
}

/** A border's colour as the PDF type can draw it. Black is the ink of the text; the others are inks or channels. */
export function borderInk<Ink>(color: string, output: PdfOutput, black: Ink): Ink | number[] {
  const channels = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) / 255);
  const [r = 0, g = 0, b = 0] = channels;
  const brightest = Math.max(r, g, b);
  if (brightest === 0) return black;
  if (output === 'x1a') return [0, 0, 0, Math.round((1 - (0.2126 * r + 0.7152 * g + 0.0722 * b)) * 100)];
  if (output === 'x3') {
    const inks = channels.map((channel) => Math.round(((brightest - channel) / brightest) * 100));
    return [...inks, Math.round((1 - brightest) * 100)];
  }
  return channels.map((channel) => Math.round(channel * 255));
}
