import sharp from 'sharp';
import type { LoadedPicture } from './loadPictures.ts';

/** Good enough that a photo that is only turned looks the same. The shortest coding would take several times the memory. */
const JPEG = { quality: 95, optimizeCoding: false };

/** A picture's bytes as it is looked at: word processors and many e-readers pass over a photo's note that it lies on its side. */
export async function readUpright({ isTurned, read }: LoadedPicture): Promise<Uint8Array> {
  const bytes = await read();
  if (!isTurned) return bytes;
  try {
    const turned = await sharp(bytes).autoOrient().keepIccProfile().jpeg(JPEG).toBuffer();
    return new Uint8Array(turned); // memory of sharp's cannot leave the thread with the book
  } catch {
    return bytes; // it cannot be read that far; whoever opens the document may know better
  }
}
