import { readWhole } from '../../disk.ts';
import { LibraryError } from '../../libraryError.ts';
import { decodeSmall } from '../../pictureCodec.ts';
import {
  applyCurve,
  type ConvertedPixels,
  type PictureTone,
  pngFile,
  toGray,
  toneCurve,
  toRgb,
} from './printImages/index.ts';

/** Small enough to follow a slider. */
const WIDTH = 360;

/** A small copy of a picture in colour, and as it prints in black and white, each as the address of a PNG. */
export async function picturePreview(
  file: string | null,
  tone?: PictureTone | null,
): Promise<{ before: string; after: string }> {
  try {
    const pixels = await decodeSmall(await readWhole(file ?? ''), WIDTH);
    const gray = toGray(pixels);
    return { before: address(toRgb(pixels)), after: address(applyCurve(gray, toneCurve(gray, tone ?? {}))) };
  } catch {
    throw new LibraryError('BAD_IMAGE', 'This picture could not be read.');
  }
}

const address = (img: ConvertedPixels): string =>
  `data:image/png;base64,${Buffer.from(pngFile(img)).toString('base64')}`;
