import { closeSync, openSync, readFileSync, readSync } from 'node:fs';
import { type ImageSize, imageSize, jpegOrientation } from '../../../shared/book/images/index.ts';

/** A picture as its file stores it, and whether it lies on its side there, as phones leave it. */
export interface StoredSize extends ImageSize {
  readonly isTurned: boolean;
}

/** A picture's size stands near its start, but for a JPEG with long metadata. */
const HEAD_BYTES = 0x40000;

/** Measures a picture's file; nothing when that cannot be done. */
export function storedSize(file: string): StoredSize | undefined {
  try {
    const head = readHead(file);
    const bytes = imageSize(head).width > 0 ? head : readFileSync(file);
    const size = imageSize(bytes);
    return size.width && size.height ? { ...size, isTurned: jpegOrientation(bytes) >= 5 } : undefined;
  } catch {
    return undefined;
  }
}

function readHead(file: string): Uint8Array {
  const bytes = Buffer.alloc(HEAD_BYTES);
  const handle = openSync(file, 'r');
  try {
    return bytes.subarray(0, readSync(handle, bytes, 0, HEAD_BYTES, 0));
  } finally {
    closeSync(handle);
  }
}
