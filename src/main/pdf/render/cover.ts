import { basename } from 'node:path';
import { jpegOrientation } from '../../../shared/book/images/index.ts';
import { openPicture } from '../conformance.ts';
import { isReadyForPdf } from '../pictures/pictureFile.ts';
import type { DecodePicture, EncodeJpeg } from '../pictures/picturePainter.ts';
import { pngFile, toRgb } from '../pictures/printImages/index.ts';
import { readPicture } from '../pictures/readPicture.ts';
import type { Canvas } from './operations.ts';

/** Fills the current page with the cover, its middle in the middle. One that cannot be drawn leaves the page empty. */
export async function drawCover(
  { doc, run, missingImages }: Canvas,
  coverPath: string,
  decodePicture?: DecodePicture,
  encodeJpeg?: EncodeJpeg,
): Promise<void> {
  const { W, H, o } = run;
  try {
    const bytes = await readPicture(coverPath);
    let picture: Uint8Array = bytes;
    if (decodePicture && !isReadyForPdf(bytes, o)) {
      const pixels = toRgb(await decodePicture(bytes));
      picture = (await encodeJpeg?.(pixels)) ?? pngFile(pixels);
    }
    const upright = openPicture(doc, picture, jpegOrientation(bytes));
    doc.image(upright, 0, 0, { cover: [W, H], align: 'center', valign: 'center' });
  } catch {
    missingImages.add(basename(coverPath));
  }
}
