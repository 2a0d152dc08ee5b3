export interface ImageSize {
  type: 'png' | 'jpeg' | 'gif' | 'unknown';
  /** Pixels; 0 when they cannot be read. */
  width: number;
  height: number;
}

type ByteAt = (at: number) => number;

const bigEndian16 = (byte: ByteAt, at: number): number => byte(at) * 0x100 + byte(at + 1);
const littleEndian16 = (byte: ByteAt, at: number): number => byte(at + 1) * 0x100 + byte(at);

/** The pixel size in a picture file's own header, as every program that shows the picture reads it. */
export function imageSize(bytes: Uint8Array): ImageSize {
  const byte: ByteAt = (at) => bytes[at] ?? 0;
  if (byte(0) === 0x89 && byte(1) === 0x50) {
    const number = (at: number) => bigEndian16(byte, at) * 0x10000 + bigEndian16(byte, at + 2);
    return { type: 'png', width: number(16), height: number(20) };
  }
  if (isJpeg(bytes)) return { type: 'jpeg', ...jpegSize(byte, bytes.length) };
  if (byte(0) === 0x47 && byte(1) === 0x49 && byte(2) === 0x46) return { type: 'gif', ...gifSize(byte, bytes.length) };
  return { type: 'unknown', width: 0, height: 0 };
}

const isJpeg = (bytes: Uint8Array): boolean => bytes[0] === 0xff && bytes[1] === 0xd8;

/** The size in the header, or that of the first frame where it reaches further. */
function gifSize(byte: ByteAt, length: number): { width: number; height: number } {
  const number = (at: number) => littleEndian16(byte, at);
  const colors = byte(10);
  let at = 13 + (colors & 0x80 ? 3 * 2 ** ((colors & 7) + 1) : 0);
  while (at < length && byte(at) === 0x21) {
    at += 2;
    while (byte(at)) at += byte(at) + 1;
    at++;
  }
  const hasFrame = byte(at) === 0x2c;
  const reach = (start: number, size: number) => (hasFrame ? number(at + start) + number(at + size) : 0);
  return { width: Math.max(number(6), reach(1, 5)), height: Math.max(number(8), reach(3, 7)) };
}

/** Whether a marker has no length behind it, or is none: any number of 0xff may stand before one. */
const isAlone = (marker: number): boolean => marker < 2 || marker === 0xff || (marker >= 0xd0 && marker <= 0xd7);

function jpegSize(byte: ByteAt, length: number): { width: number; height: number } {
  let at = 2;
  while (at < length - 9) {
    const marker = byte(at + 1);
    if (byte(at) !== 0xff || isAlone(marker)) {
      at++;
      continue;
    }
    const isFrame = marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;
    if (isFrame) return { width: bigEndian16(byte, at + 7), height: bigEndian16(byte, at + 5) };
    at += 2 + bigEndian16(byte, at + 2);
  }
  return { width: 0, height: 0 };
}

/** A JPEG's EXIF orientation as stored: 1 upright, 2 to 8 mirrored or turned. Upright when it cannot be read. */
export function jpegOrientation(bytes: Uint8Array): number {
  if (!isJpeg(bytes)) return 1;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    for (let at = 2; at + 4 <= bytes.length && bytes[at] === 0xff; at += 2 + view.getUint16(at + 2)) {
      const marker = bytes[at + 1];
      const isPictureData = marker === 0xda || marker === 0xd9;
      if (isPictureData) return 1;
      const isExif = marker === 0xe1 && view.getUint32(at + 4) === 0x45786966 && view.getUint16(at + 8) === 0;
      if (isExif) return orientationInTiff(view, at + 10);
    }
  } catch {
    // Cut short: a read past the end of the file.
  }
  return 1;
}

const ORIENTATION_TAG = 0x0112;

function orientationInTiff(view: DataView, start: number): number {
  const isLittleEndian = view.getUint16(start) === 0x4949;
  const directory = start + view.getUint32(start + 4, isLittleEndian);
  const count = view.getUint16(directory, isLittleEndian);
  for (let entry = directory + 2; entry < directory + 2 + count * 12; entry += 12)
    if (view.getUint16(entry, isLittleEndian) === ORIENTATION_TAG)
      return view.getUint16(entry + 8, isLittleEndian) || 1;
  return 1;
}
