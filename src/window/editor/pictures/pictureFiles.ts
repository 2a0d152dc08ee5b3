import { imageSize } from '../../../shared/book/images/index.ts';
import { Viewed } from '../../kit/viewed.ts';

/** The file sizes of pictures by their address, each asked for once in the life of the window. */
export const pictureBytesCache = new Map<string, number>();
/** Their pixels, as they are stored. */
export const picturePixelsCache = new Map<string, { width: number; height: number }>();

const addressOf = (bookId: string, path: string) =>
  `bookimg://book/${encodeURIComponent(bookId)}/${path.split('/').map(encodeURIComponent).join('/')}`;

/** How often other programs have changed a picture since the window opened. The browser still has the first one. */
class ChangedPictures extends Viewed<Readonly<Record<string, number>>> {
  note(bookId: string, path: string): void {
    const address = addressOf(bookId, path);
    this.show({ [address]: (this.getView()[address] ?? 0) + 1 });
  }
}

export const changedPictures = new ChangedPictures({});

/**
 * The address under which the window loads a picture of a book; another one after each change. A smaller copy, in pixels, has one of its own. Empty without a book or a path.
 */
export function bookImageUrl(
  bookId: string,
  path: string,
  { width, height }: { width?: number; height?: number } = {},
): string {
  if (!bookId || !path) return '';
  const address = addressOf(bookId, path);
  const change = changedPictures.getView()[address];
  const query = [width && `width=${width}`, height && `height=${height}`, change && `change=${change}`]
    .filter(Boolean)
    .join('&');
  return query ? `${address}?${query}` : address;
}

const MEGABYTE = 1024 * 1024;

export const pictureSizeText = (bytes: number): string =>
  bytes >= MEGABYTE ? `${(bytes / MEGABYTE).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / 1024))} KB`;

/** No larger picture can be stored. */
const MOST_BYTES = 60 * MEGABYTE;

function refuse(): never {
  throw new Error('This image format cannot be read. Use a PNG or JPEG file.');
}

/** A pasted, dropped or chosen picture in a format that the book can store. Fails with a sentence for the writer. */
export async function imageFileBytes(file: File): Promise<{ bytes: Uint8Array; name: string }> {
  const name = file.name || 'pasted-image';
  if (!file.type.startsWith('image/') && file.size > MOST_BYTES) refuse(); // a film, not to be read whole
  const bytes = await bytesOf(file).catch(refuse); // a folder
  // By what it holds: pictures from the web are often WebP under a name that ends in ".jpg".
  if (['png', 'jpeg'].includes(imageSize(bytes).type) || !bytes.length) return { bytes, name };
  const bitmap = await createImageBitmap(file).catch(refuse);
  const png = await toPng(bitmap).catch(() => {
    throw new Error('The image could not be converted.');
  });
  return { bytes: await bytesOf(png), name: `${name.replace(/\.[^.]*$/, '')}.png` };
}

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer());

async function toPng(bitmap: ImageBitmap): Promise<Blob> {
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0);
  return canvas.convertToBlob({ type: 'image/png' });
}
