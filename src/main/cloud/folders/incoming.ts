import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { readWhole } from '../../disk.ts';
import { sha1 } from '../../sha1.ts';
import type { Engine } from '../engine.ts';
import { isText } from '../files/paths.ts';
import type { Files } from '../files/scan.ts';
import { getBlob, getBlobTo } from '../library/blobs.ts';
import { mapToEnd } from '../mapToEnd.ts';
import { requireRoom } from './room.ts';
import type { SyncTarget } from './target.ts';

/** A file that is to be written here. */
export interface Incoming {
  hash: string;
  size: number;
  bytes(): Promise<Uint8Array>;
  /** Of a merged file, what the cloud has. */
  theirs?: Uint8Array;
}

const folderOf = ({ stateDir }: Engine) => join(stateDir, 'incoming');

/** Removes what was brought here for a folder that has it by now. */
export const clearIncoming = (engine: Engine): Promise<void> =>
  rm(folderOf(engine), { recursive: true, force: true }).catch(() => {});

/** Brings files here before any of them is written: texts to the memory, and pictures, of which there can be many, to the disk. */
export async function fetchFiles(
  engine: Engine,
  { blob, key, dir, label }: SyncTarget,
  rels: string[],
  there: Files,
): Promise<Map<string, Incoming>> {
  const folder = folderOf(engine);
  const pictures = rels.filter((rel) => !isText(rel));
  if (pictures.length) {
    await mkdir(folder, { recursive: true });
    const sizes = pictures.map((rel) => there.get(rel)!.s);
    for (const place of [folder, dir]) await requireRoom(place, label, sizes);
  }
  const fetched = await mapToEnd(rels, 8, async (rel, place): Promise<[string, Incoming]> => {
    const { h: hash, s: size } = there.get(rel)!;
    if (isText(rel)) {
      const bytes = await getBlob(engine, hash, blob);
      return [rel, { hash, size, bytes: async () => bytes }];
    }
    const file = join(folder, `${sha1(key)}-${place}`);
    await rm(file, { force: true });
    await getBlobTo(engine, hash, blob, size, file);
    return [rel, { hash, size, bytes: () => readWhole(file) }];
  });
  return new Map(fetched);
}
