import { once } from 'node:events';
import type { ZipFile } from 'yazl';

/**
 * A finished archive, whole. Its pieces are collected as they come: Node's own way to a buffer copies each of them, and a
 * book's pictures are most of the time that its e-book takes.
 */
export async function packed(zip: ZipFile): Promise<Uint8Array> {
  const pieces: Uint8Array[] = [];
  zip.outputStream.on('data', (piece: Uint8Array) => pieces.push(piece));
  zip.end();
  await once(zip.outputStream, 'end');
  return Buffer.concat(pieces);
}
