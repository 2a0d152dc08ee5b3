import { imageSize } from '../../shared/book/images/index.ts';
import type { PdfOptions } from '../../shared/book/types.ts';
import { readWhole } from '../disk.ts';
import { isWholeJpeg, jpegFrame } from './printImages/index.ts';

/** The bytes of a picture's file. A JPEG that was cut short would print in half, so it counts as damaged. */
export async function readPicture(file: string): Promise<Buffer> {
  const bytes = await readWhole(file);
  if (imageSize(bytes).type === 'jpeg' && !isWholeJpeg(bytes)) throw new Error('The picture ends too early.');
  return bytes;
}

/**
 * Whether the PDF writer can put a picture's file into a type of PDF as it is. PDF/A has no printing inks. In PNGs the
 * writer mistakes transparent colours for others, and a palette meant for old screens for the picture's own; interlaced
 * pixels smaller than a byte it mixes up.
 */
export function isReadyForPdf(bytes: Buffer, { output }: Pick<PdfOptions, 'output'>): boolean {
  const { type } = imageSize(bytes);
  if (type === 'jpeg') return output !== 'pdfa' || jpegFrame(bytes)?.components !== 4;
  if (type !== 'png') return false;
  const header = bytes.subarray(0, bytes.indexOf('IDAT'));
  const [bits = 0, colours, , , interlacing] = header.subarray(24);
  const hasOwnPalette = colours === 3;
  return !header.includes('tRNS') && (hasOwnPalette || !header.includes('PLTE')) && (interlacing === 0 || bits >= 8);
}
