import { PICTURE_PPI, PPI_SLACK } from '../../../../shared/book/images/resolution.ts';
import { PT } from '../../text/index.ts';
import type { ConvertedPixels } from './pixels.ts';

/** The resolution that pictures are brought to for print, in pixels per inch. */
export const PRINT_PPI = PICTURE_PPI.print;

export interface PixelSize {
  readonly width: number;
  readonly height: number;
}

/** Pixels per inch where a picture of a size prints so many points wide and high. */
export const effectivePpi = ({ width, height }: PixelSize, wPt: number, hPt: number): number =>
  Math.min(width / (wPt / PT), height / (hPt / PT));

/**
 * The size in pixels that a picture is printed in: never sharper than `limit`, never softer than `raise` pixels per
 * inch. 0 turns either off.
 */
export function printSize(size: PixelSize, wPt: number, hPt: number, limit: number = PRINT_PPI, raise = 0): PixelSize {
  const ppi = effectivePpi(size, wPt, hPt);
  const { width, height } = size;
  if (limit && ppi > limit + PPI_SLACK) {
    const factor = limit / ppi;
    return { width: Math.round(width * factor), height: Math.round(height * factor) };
  }
  if (raise && ppi > 0 && ppi < raise - PPI_SLACK) {
    const factor = raise / ppi;
    // Rounded up, so that both directions reach the resolution; less a hair, so that a whole number stays one.
    const raised = (pixels: number) => Math.ceil(pixels * factor - 1e-6);
    return { width: raised(width), height: raised(height) };
  }
  return { width, height };
}

/** The picture in a smaller size, each pixel the average of the area it stands for. */
export function downsample(img: ConvertedPixels, toWidth: number, toHeight: number): ConvertedPixels {
  const width = Math.max(1, Math.round(toWidth));
  const height = Math.max(1, Math.round(toHeight));
  if (width >= img.width || height >= img.height) return img;
  const { channels, data } = img;
  const columns = areas(width, img.width);
  const rows = areas(height, img.height);
  const result = new Uint8Array(width * height * channels);
  const sums = new Float64Array(width * channels);
  for (let y = 0; y < height; y++) {
    const [top, bottom] = [rows[2 * y]!, rows[2 * y + 1]!];
    sums.fill(0);
    for (let row = top; row < bottom; row++) {
      const start = row * img.width;
      for (let x = 0, to = 0; x < width; x++) {
        const first = (start + columns[2 * x]!) * channels;
        const end = (start + columns[2 * x + 1]!) * channels;
        for (let channel = 0; channel < channels; channel++, to++) {
          let sum = 0;
          for (let at = first + channel; at < end; at += channels) sum += data[at]!;
          sums[to]! += sum;
        }
      }
    }
    for (let at = 0; at < sums.length; at++) {
      const x = Math.floor(at / channels);
      const count = (columns[2 * x + 1]! - columns[2 * x]!) * (bottom - top);
      result[y * sums.length + at] = Math.round(sums[at]! / count);
    }
  }
  return { width, height, data: result, channels };
}

/** For each of `n` pixels, the first of `size` ones that it stands for and the one after the last. */
function areas(n: number, size: number): Uint32Array {
  const step = size / n;
  const ends = new Uint32Array(2 * n);
  for (let at = 0; at < n; at++) {
    const first = Math.floor(at * step);
    ends[2 * at] = first;
    ends[2 * at + 1] = Math.max(first + 1, Math.floor((at + 1) * step));
  }
  return ends;
}

/** For each pixel along an enlarged side the four that it is made of, and how much of each. */
interface CubicTaps {
  readonly at: Uint32Array;
  readonly weights: Float32Array;
}

/** How a side of `size` pixels becomes one of `n`, by a Catmull-Rom curve through its pixels. */
export function cubicTaps(n: number, size: number): CubicTaps {
  const at = new Uint32Array(4 * n);
  const weights = new Float32Array(4 * n);
  for (let pixel = 0; pixel < n; pixel++) {
    const place = ((pixel + 0.5) * size) / n - 0.5;
    const first = Math.floor(place);
    const t = place - first;
    for (let tap = 0; tap < 4; tap++) at[4 * pixel + tap] = Math.min(size - 1, Math.max(0, first - 1 + tap));
    weights.set(
      [
        (-(t ** 3) + 2 * t ** 2 - t) / 2,
        (3 * t ** 3 - 5 * t ** 2 + 2) / 2,
        (-3 * t ** 3 + 4 * t ** 2 + t) / 2,
        (t ** 3 - t ** 2) / 2,
      ],
      4 * pixel,
    );
  }
  return { at, weights };
}

/** The picture in a larger size, without blocks or jagged edges. */
export function upsample(img: ConvertedPixels, toWidth: number, toHeight: number): ConvertedPixels {
  const width = Math.max(1, Math.round(toWidth));
  const height = Math.max(1, Math.round(toHeight));
  if (width <= img.width && height <= img.height) return img;
  const { channels } = img;
  const wide = widened(img, width);
  const { at, weights } = cubicTaps(height, img.height);
  const row = width * channels;
  const result = new Uint8ClampedArray(row * height);
  for (let y = 0; y < height; y++) {
    const [a, b, c, d] = [0, 1, 2, 3].map((tap) => at[4 * y + tap]! * row) as [number, number, number, number];
    const [wa, wb, wc, wd] = weights.subarray(4 * y, 4 * y + 4) as unknown as [number, number, number, number];
    for (let x = 0; x < row; x++) {
      const value = wide[a + x]! * wa + wide[b + x]! * wb + wide[c + x]! * wc + wide[d + x]! * wd;
      result[y * row + x] = Math.round(value);
    }
  }
  return { width, height, data: new Uint8Array(result.buffer), channels };
}

/** The picture enlarged across only, neither rounded nor held to a byte's range. */
function widened({ width: size, height, data, channels }: ConvertedPixels, width: number): Float32Array {
  const { at, weights } = cubicTaps(width, size);
  const wide = new Float32Array(width * height * channels);
  let to = 0;
  for (let start = 0; start < data.length; start += size * channels) {
    for (let tap = 0; tap < at.length; tap += 4) {
      for (let channel = 0; channel < channels; channel++) {
        const from = start + channel;
        wide[to++] =
          data[from + at[tap]! * channels]! * weights[tap]! +
          data[from + at[tap + 1]! * channels]! * weights[tap + 1]! +
          data[from + at[tap + 2]! * channels]! * weights[tap + 2]! +
          data[from + at[tap + 3]! * channels]! * weights[tap + 3]!;
      }
    }
  }
  return wide;
}

/** The picture brought to a size. */
export function resample(img: ConvertedPixels, { width, height }: PixelSize): ConvertedPixels {
  if (width < img.width) return downsample(img, width, height);
  return width > img.width || height > img.height ? upsample(img, width, height) : img;
}
