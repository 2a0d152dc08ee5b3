import sharp from 'sharp';
import { jpegOrientation } from '../../shared/book/images/index.ts';
import type { LoadedPicture, Pictures } from './loadPictures.ts';

/** Good enough that a photo that is only turned looks the same. */
const QUALITY = 95;

/** The pictures as they are looked at: word processors pass over a photo's note that it lies on its side. */
export async function uprightPictures(pictures: Pictures): Promise<Pictures> {
  const upright: Pictures = new Map();
  for (const [src, picture] of pictures) upright.set(src, picture && (await turnUpright(picture)));
  return upright;
}

async function turnUpright(picture: LoadedPicture): Promise<LoadedPicture> {
  if (picture.type !== 'jpeg' || jpegOrientation(picture.buf) <= 1) return picture;
  try {
    const turned = sharp(picture.buf).rotate().keepIccProfile().jpeg({ quality: QUALITY });
    const { data, info } = await turned.toBuffer({ resolveWithObject: true });
    return { ...picture, buf: data, w: info.width, h: info.height };
  } catch {
    return picture; // it cannot be read that far; whoever opens the document may know better
  }
}
