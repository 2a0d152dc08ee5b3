import { imageSize } from '../../../shared/book/images/index.ts';
import type { PdfOptions } from '../../../shared/book/types.ts';
import { jpegFrame } from './printImages/index.ts';

/** Whether a JPEG's red, green and blue are other ones than sRGB, as many phones and cameras store them. */
function hasOwnColours(bytes: Buffer): boolean {
  const start = bytes.indexOf('ICC_PROFILE');
  if (start < 0 || jpegFrame(bytes)?.components !== 3) return false;
  const profile = bytes.subarray(start, start + bytes.readUInt16BE(start - 2));
  return !profile.includes('sRGB') && !profile.includes('s\0R\0G\0B');
}

/**
 * Whether the PDF writer can put a picture's file into a type of PDF as it is. PDF/A has no printing inks. The writer
 * drops colour profiles. In PNGs it mistakes transparent colours for others, and a palette meant for old screens for the
 * picture's own; interlaced pixels smaller than a byte it mixes up.
 */
export function isReadyForPdf(bytes: Buffer, { output }: Pick<PdfOptions, 'output'>): boolean {
  const { type } = imageSize(bytes);
  if (type === 'jpeg') return !hasOwnColours(bytes) && (output !== 'pdfa' || jpegFrame(bytes)?.components !== 4);
  if (type !== 'png') return false;
  const header = bytes.subarray(0, bytes.indexOf('IDAT'));
  const [bits = 0, colours, , , interlacing] = header.subarray(24);
  const hasOwnPalette = colours === 3;
  const isMisread = ['iCCP', 'tRNS', ...(hasOwnPalette ? [] : ['PLTE'])].some((part) => header.includes(part));
  return !isMisread && (interlacing === 0 || bits >= 8);
}
