import { buffer } from 'node:stream/consumers';
import { fromBufferPromise } from 'yauzl';
import type { Pieces } from '../../../src/main/export/packed.ts';

/** The files of an archive by their names. */
export async function unzipped(data: Pieces): Promise<Map<string, Buffer>> {
  const files = new Map<string, Buffer>();
  const zip = await fromBufferPromise(Buffer.concat(data));
  for await (const entry of zip.eachEntry())
    files.set(entry.fileName, await buffer(await zip.openReadStreamPromise(entry)));
  return files;
}
