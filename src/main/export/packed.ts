import { once } from 'node:events';
import { ZipFile } from 'yazl';

/** A finished file, in the pieces that it was made of: to join them would take its memory once more. */
export type Pieces = readonly Uint8Array[];

/** What a file of an archive holds. Pictures are read only when their turn comes. */
export type Content = string | Uint8Array | (() => Promise<Uint8Array>);

export interface PackedFile {
  name: string;
  content: Content;
  compress?: boolean;
}

/** A finished archive. Its files are packed one after the other: a book's pictures are larger than all else together. */
export async function packed(files: Iterable<PackedFile>): Promise<Pieces> {
  const zip = new ZipFile();
  const pieces: Uint8Array[] = [];
  zip.outputStream.on('data', (piece: Uint8Array) => pieces.push(piece));
  for (const { name, content, compress = true } of files) {
    const before = pieces.length;
    zip.addBuffer(bytesOf(typeof content === 'function' ? await content() : content), name, { compress });
    // A file comes as two pieces: what is told about it, and what it holds.
    while (pieces.length < before + 2) await once(zip.outputStream, 'data');
  }
  const ended = once(zip.outputStream, 'end');
  zip.end();
  await ended;
  return pieces;
}

const bytesOf = (content: string | Uint8Array): Buffer =>
  typeof content === 'string'
    ? Buffer.from(content)
    : Buffer.from(content.buffer, content.byteOffset, content.byteLength);

export const sizeOf = (pieces: Pieces): number => pieces.reduce((sum, piece) => sum + piece.length, 0);
