/**
 * A picture's pixels, row after row from the top. As decoded, a pixel is four bytes, blue, green, red and alpha; once
 * converted it is one of gray, or three of red, green and blue.
 */
export interface PicturePixels {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
  /** Absent on decoded pixels. */
  readonly channels?: 1 | 3;
}

export type ConvertedPixels = PicturePixels & { readonly channels: 1 | 3 };

/** How bright the eye sees each channel (Rec. 709). */
const [RED, GREEN, BLUE] = [0.2126, 0.7152, 0.0722];

// Photographs have millions of pixels. A byte array drops what is behind the point, so adding a half rounds, in half the
// time that `Math.round` takes.

/** The picture in gray. What is transparent shows white paper. */
export function toGray({ width, height, data }: PicturePixels): ConvertedPixels {
  const gray = new Uint8Array(width * height);
  for (let at = 0, from = 0; at < gray.length; at++, from += 4) {
    const alpha = data[from + 3]!;
    const luminance = RED * data[from + 2]! + GREEN * data[from + 1]! + BLUE * data[from]!;
    gray[at] = (luminance * alpha + 255 * (255 - alpha)) / 255 + 0.5;
  }
  return { width, height, data: gray, channels: 1 };
}

/** The picture in red, green and blue. What is transparent shows white paper. */
export function toRgb({ width, height, data }: PicturePixels): ConvertedPixels {
  const rgb = new Uint8Array(width * height * 3);
  for (let at = 0, from = 0; at < rgb.length; at += 3, from += 4) {
    const alpha = data[from + 3]!;
    const paper = 255 * (255 - alpha);
    rgb[at] = (data[from + 2]! * alpha + paper) / 255 + 0.5;
    rgb[at + 1] = (data[from + 1]! * alpha + paper) / 255 + 0.5;
    rgb[at + 2] = (data[from]! * alpha + paper) / 255 + 0.5;
  }
  return { width, height, data: rgb, channels: 3 };
}
