import type { Sharp } from 'sharp';
import type { DecodedPicture, PictureCodec, Pixels } from './library/host.ts';
import { LibraryError } from './libraryError.ts';

/** Kept to the finest colour detail: a cover has coloured letters. */
const JPEG = { chromaSubsampling: '4:4:4' };

/**
 * Reads all common picture formats and writes JPEG. The decoders are loaded with the first picture: most starts of the
 * program need none.
 */
export const pictureCodec: PictureCodec = {
  async decode(bytes) {
    try {
      return await upright(await openAny(bytes));
    } catch {
      return null;
    }
  },

  async encodeJpeg({ width, height, data, channels = 3 }, quality) {
    if (!width || !height) return null;
    const { default: sharp } = await import('sharp');
    const pixels = sharp(data, { raw: { width, height, channels } });
    return pixels
      .toColourspace('srgb')
      .jpeg({ ...JPEG, quality })
      .toBuffer();
  },
};

/** The JPEG encoder of the print PDF. */
export const encodeJpeg = (pixels: Pixels): Promise<Uint8Array | null> => pictureCodec.encodeJpeg(pixels, 92);

/** Pixels as the print PDF takes them: four bytes each, blue, green, red and alpha. */
interface DecodedPixels {
  width: number;
  height: number;
  data: Uint8Array;
}

/** More pixels than a camera makes would take gigabytes in print, which needs only some of them. */
const MOST_WHOLE = 50_000_000;

/**
 * The picture decoder of the print PDF: a picture's pixels as they are stored, however the camera was held. A vast picture
 * comes smaller where it is to print in a given size, with pixels to spare.
 */
export async function decodePicture(
  bytes: Uint8Array,
  printed?: { width: number; height: number },
): Promise<DecodedPixels> {
  try {
    const picture = await openAny(bytes);
    const { width, height } = await picture.metadata();
    if (!printed || width * height <= MOST_WHOLE || width < 2 * printed.width) return await pixelsOf(picture);
    return await pixelsOf(picture.resize(2 * printed.width, 2 * printed.height, { fit: 'fill' }));
  } catch {
    throw new LibraryError('BAD_IMAGE', 'A picture in the book could not be read.');
  }
}

/** Any picture as an upright PNG. */
export const toPng = async (bytes: Uint8Array): Promise<Uint8Array> =>
  (await openAny(bytes)).autoOrient().png().toBuffer();

/** The pixels of a small upright copy of a picture, at most `width` wide. */
export const decodeSmall = async (bytes: Uint8Array, width: number): Promise<DecodedPixels> =>
  pixelsOf((await openAny(bytes)).autoOrient().resize({ width, withoutEnlargement: true }));

async function pixelsOf(picture: Sharp): Promise<DecodedPixels> {
  const pixels = picture.toColourspace('srgb').ensureAlpha().raw();
  const { data, info } = await pixels.toBuffer({ resolveWithObject: true });
  swapRedAndBlue(data);
  return { width: info.width, height: info.height, data };
}

function swapRedAndBlue(data: Uint8Array): void {
  for (let at = 0; at < data.length; at += 4) {
    const red = data[at]!;
    data[at] = data[at + 2]!;
    data[at + 2] = red;
  }
}

const isBmp = (bytes: Uint8Array) => bytes[0] === 0x42 && bytes[1] === 0x4d;

const openAny = (bytes: Uint8Array): Promise<Sharp> => (isBmp(bytes) ? openBmp(bytes) : open(bytes));

const open = async (bytes: Uint8Array): Promise<Sharp> => (await import('sharp')).default(bytes, { failOn: 'error' });

/** A picture that has to be in memory whole has no more pixels: a few kilobytes can name any size. */
const MOST_AT_ONCE = 64_000_000;
function checkSize(width: number, height: number): void {
  if (width * height > MOST_AT_ONCE) throw new LibraryError('BAD_IMAGE', 'This picture is too large to be read.');
}

async function openBmp(bytes: Uint8Array): Promise<Sharp> {
  const header = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  checkSize(header.getInt32(18, true), Math.abs(header.getInt32(22, true)));
  const [{ default: sharp }, { decode }] = await Promise.all([import('sharp'), import('@cwasm/nsbmp')]);
  const { data, width, height } = decode(bytes);
  return sharp(data, { raw: { width, height, channels: 4 } });
}

/** A picture turned the way its camera was held. */
async function upright(picture: Sharp): Promise<DecodedPicture> {
  const { autoOrient, hasAlpha, isProgressive } = await picture.metadata();
  if (isProgressive) checkSize(autoOrient.width, autoOrient.height);
  return {
    width: autoOrient.width,
    height: autoOrient.height,
    toJpeg: ({ quality, height }) =>
      picture
        .clone()
        .autoOrient()
        .resize({ height })
        .flatten({ background: 'white' })
        .jpeg({ ...JPEG, quality })
        .toBuffer(),
    fitInto: async (box) => {
      const copy = picture
        .clone()
        .autoOrient()
        .resize({ ...box, fit: 'inside', withoutEnlargement: true });
      return hasAlpha
        ? { data: await copy.png({ compressionLevel: 3 }).toBuffer(), ending: '.png' }
        : { data: await copy.jpeg({ quality: 85 }).toBuffer(), ending: '.jpg' };
    },
  };
}
