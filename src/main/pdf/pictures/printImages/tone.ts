import { type ConvertedPixels, type PicturePixels, toGray } from './pixels.ts';
import { printSize, resample } from './resample.ts';

/** How light a picture prints. Brightness and contrast run from -100 to 100. */
export interface PictureTone {
  /** Automatic levels, and a correction for what paper does to tones. */
  readonly auto?: boolean;
  readonly brightness?: number;
  readonly contrast?: number;
}

/** The darkest tone of a corrected picture: deep shadows keep their detail at about 96 % ink. */
const PRINT_BLACK = 10 / 255;
/** Print darkens midtones; this exponent lightens them a little. */
const MIDTONE_LIFT = 0.88;

const LEVELS = 256;
/** The share of pixels at each end of the scale that automatic levels look past. */
const CLIP = 0.005;
/** A picture of fewer levels is flat on purpose. */
const FLAT = 32;
/** How far automatic levels reach, so that a dark sea or a pale sky keeps its tone. */
const DARKEST_WHITE = 208;
const LIGHTEST_BLACK = 48;

/** For each level of gray the one that prints in its place. */
export function toneCurve(
  gray: PicturePixels,
  { auto = true, brightness = 0, contrast = 0 }: PictureTone = {},
): Uint8Array {
  const [black, white] = auto ? autoLevels(gray) : [0, LEVELS - 1];
  const gamma = 2 ** (-brightness / 50);
  const slope = 1 + contrast / 100;
  const unit = (value: number) => Math.min(1, Math.max(0, value));
  return Uint8Array.from({ length: LEVELS }, (_, level) => {
    const stretched = unit((level - black) / (white - black)) ** gamma;
    const tone = unit((stretched - 0.5) * slope + 0.5);
    const printed = auto ? PRINT_BLACK + tone ** MIDTONE_LIFT * (1 - PRINT_BLACK) : tone;
    return Math.round(printed * 255);
  });
}

/** The levels that become black and white. */
function autoLevels({ data }: PicturePixels): [black: number, white: number] {
  const counts = new Uint32Array(LEVELS);
  for (const level of data) counts[level]! += 1;
  const clip = CLIP * data.length;
  const passes = () => {
    let sum = 0;
    return (count: number) => {
      sum += count;
      return sum > clip;
    };
  };
  const first = counts.findIndex(passes());
  const black = first < 0 ? LEVELS - 1 : first;
  const white = Math.max(0, counts.findLastIndex(passes()));
  if (white - black < FLAT) return [0, LEVELS - 1];
  return [Math.min(black, LIGHTEST_BLACK), Math.max(white, DARKEST_WHITE)];
}

/** The picture with each level replaced by the curve's. */
export const applyCurve = (gray: ConvertedPixels, curve: Uint8Array): ConvertedPixels => ({
  ...gray,
  data: gray.data.map((level) => curve[level]!),
});

/** A picture as it prints in black and white, so many points wide and high. */
export function grayForPrint(
  pixels: PicturePixels,
  tone: PictureTone,
  wPt?: number,
  hPt?: number,
  limit?: number,
  raise?: number,
): ConvertedPixels {
  const gray = toGray(pixels);
  const size = wPt && hPt ? printSize(gray, wPt, hPt, limit, raise) : gray;
  // Tones are read off the picture's own pixels, never off ones that enlarging made.
  const own = size.width < gray.width ? resample(gray, size) : gray;
  return resample(applyCurve(own, toneCurve(own, tone)), size);
}
