import type { PortraitFormat } from '../../shared/characters/portraits.ts';
import { LibraryError } from '../libraryError.ts';
import { pictureKind } from '../pictureKind.ts';

/** A picture ready to be kept as a portrait. */
export interface FittedPicture {
  data: Uint8Array;
  ext: PortraitFormat;
  mime: string;
  /** In pixels; 0 for a picture that is kept as it came. */
  width: number;
  height: number;
}

const MAX_SIDE = 1024;
const QUALITY = 88;
const MAX_KEPT_AS_IS = 3 * 1024 * 1024;

/** Makes a picture upright, small and opaque. */
export async function fitPortrait(bytes: Uint8Array): Promise<FittedPicture> {
  const kind = pictureKind(bytes);
  const fitted = kind && (await fit(bytes).catch(() => undefined));
  if (fitted) return { ...fitted, ext: 'jpg', mime: 'image/jpeg' };
  if (kind === 'webp' && bytes.length <= MAX_KEPT_AS_IS)
    return { data: bytes, ext: 'webp', mime: 'image/webp', width: 0, height: 0 };
  throw new LibraryError('BAD_PICTURE', 'Marrowleaf can’t read that picture. Use a PNG or JPEG file.');
}

async function fit(bytes: Uint8Array) {
  const { default: sharp } = await import('sharp'); // most starts of the program need none
  const { data, info } = await sharp(bytes, { failOn: 'error' })
    .autoOrient()
    .resize({ width: MAX_SIDE, height: MAX_SIDE, fit: 'inside', withoutEnlargement: true })
    .flatten({ background: 'white' })
    .toColourspace('srgb')
    .jpeg({
      quality: QUALITY,
      chromaSubsampling: '4:4:4', // or the edges of colours blur
      quantisationTable: 3, // closer to the picture than the standard's own, for a twentieth more bytes
    })
    .toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height };
}
