import type { Engine } from '../engine.ts';
import { getBlob } from '../library/blobs.ts';
import { readBase } from '../state/mergeBases.ts';
import type { Hashes } from '../state/syncState.ts';
import { endsPass } from '../syncError.ts';
import { recordIn } from './mergeFile.ts';
import type { SyncTarget } from './target.ts';

/**
 * What a data file said when both sides agreed last. When it was not kept here, because a pass was cut off, the cloud still
 * has it. Merged without it, what one side has removed would come back.
 */
export async function lastCommon(
  engine: Engine,
  { key, blob }: SyncTarget,
  rel: string,
  base: Hashes,
): Promise<Record<string, unknown> | undefined> {
  const hash = base[rel];
  if (!hash) return undefined;
  const inCloud = () =>
    getBlob(engine, hash, blob).catch((error) => {
      if (endsPass(error)) throw error;
      return undefined;
    });
  return recordIn((await readBase(engine.stateDir, key, rel, hash)) ?? (await inCloud()));
}
