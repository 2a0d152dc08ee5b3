import { imageSize } from '../../../shared/book/images/index.ts';
import { readWhole } from '../../disk.ts';
import { isWholeJpeg } from './printImages/jpegFrame.ts';
import { withoutPlace } from './withoutPlace.ts';

/** The bytes of a picture's file as a book gets them. A JPEG that was cut short would print in half, so it counts as damaged. */
export async function readPicture(file: string): Promise<Buffer> {
  const bytes = await readWhole(file);
  if (imageSize(bytes).type === 'jpeg' && !isWholeJpeg(bytes)) throw new Error('The picture ends too early.');
  return withoutPlace(bytes);
}
