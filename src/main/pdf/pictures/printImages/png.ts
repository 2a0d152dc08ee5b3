import { crc32, deflateSync } from 'node:zlib';
import type { ConvertedPixels } from './pixels.ts';

/** Filters that foretell each byte of a row from bytes left of it and above it. `left` is one pixel away. */
type Filter = (left: number, up: number, upLeft: number) => number;

/** The neighbour nearest to what left, above and upper left foretell together. */
const paeth: Filter = (left, up, upLeft) => {
  const guess = left + up - upLeft;
  const [a, b, c] = [Math.abs(guess - left), Math.abs(guess - up), Math.abs(guess - upLeft)];
  if (a <= b && a <= c) return left;
  return b <= c ? up : upLeft;
};

/** By their number in the file format; the average is left out, since it hardly ever wins. */
const FILTERS: [type: number, filter: Filter][] = [
  [0, () => 0],
  [1, (left) => left],
  [2, (_, up) => up],
  [4, paeth],
];

/** A picture's rows as PNG files and the pictures of a PDF store them, compressed. */
export function encodeRows({ width, height, channels, data }: ConvertedPixels): Uint8Array {
  const length = width * channels;
  const rows = new Uint8Array((length + 1) * height);
  const above = new Uint8Array(length);
  const tried = new Uint8Array(length);
  for (let y = 0; y < height; y++) {
    const row = data.subarray(y * length, (y + 1) * length);
    let lowest = Number.POSITIVE_INFINITY;
    for (const [type, filter] of FILTERS) {
      const score = filterRow(row, above, channels, filter, tried);
      if (score >= lowest) continue;
      lowest = score;
      rows[y * (length + 1)] = type;
      rows.set(tried, y * (length + 1) + 1);
    }
    above.set(row);
  }
  return deflateSync(rows, { level: 9 });
}

/** Filters a row; the result says how far its bytes are from nothing, the less the better it compresses. */
function filterRow(row: Uint8Array, above: Uint8Array, channels: number, filter: Filter, result: Uint8Array): number {
  let score = 0;
  for (let at = 0; at < row.length; at++) {
    const isFirst = at < channels;
    const left = isFirst ? 0 : row[at - channels]!;
    const upLeft = isFirst ? 0 : above[at - channels]!;
    const value = (row[at]! - filter(left, above[at]!, upLeft)) & 0xff;
    result[at] = value;
    score += value < 128 ? value : 256 - value;
  }
  return score;
}

const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];

/** A picture as a PNG file. */
export function pngFile(img: ConvertedPixels): Uint8Array {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(img.width, 0);
  header.writeUInt32BE(img.height, 4);
  header.set([8, img.channels === 1 ? 0 : 2, 0, 0, 0], 8);
  return Buffer.concat([
    Buffer.from(SIGNATURE),
    chunk('IHDR', header),
    chunk('IDAT', encodeRows(img)),
    chunk('IEND', new Uint8Array()),
  ]);
}

function chunk(type: string, data: Uint8Array): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  const sum = Buffer.alloc(4);
  sum.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, sum]);
}
