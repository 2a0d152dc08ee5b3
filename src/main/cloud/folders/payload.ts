import { basename } from 'node:path';
import type { Engine } from '../engine.ts';
import type { Files } from '../files/scan.ts';
import { type ListedRecord, writesOf } from '../library/records.ts';
import type { CachedRecord, FolderState, Hashes } from '../state/syncState.ts';
import { nextApart, nextTrail, nextWrites } from './lineage.ts';
import type { SyncTarget } from './target.ts';

/** What a folder's record is to say. */
export interface FolderNow {
  files: Files;
  fields: Partial<FolderState>;
  /** The files that both sides have in common from now on. */
  base: Hashes;
}

/** The content of a folder's record, which knows what it `replaces`. */
export function payloadOf(
  engine: Engine,
  { owner, key, known }: SyncTarget,
  next: FolderNow,
  replaces?: Pick<ListedRecord, 'payload'>,
): Record<string, unknown> {
  const { deviceId } = engine.state;
  const apart = nextApart(deviceId, next, replaces);
  const writes = nextWrites(deviceId, known.get(key), replaces);
  return {
    v: 1,
    [owner]: key,
    ...next.fields,
    files: Object.fromEntries(next.files),
    updated: new Date().toISOString(),
    device: engine.deviceName,
    deviceId,
    writes,
    trail: nextTrail(writes[deviceId]!, replaces),
    ...(Object.keys(apart).length && { apart }),
  };
}

export const folderState = (
  { dir, known, key }: SyncTarget,
  record: CachedRecord,
  { base, fields }: FolderNow,
  arrived: Hashes,
): FolderState => ({
  base,
  arrived,
  ...fields,
  recordId: record.id,
  recordVersion: record.version,
  writes: writesOf(record, known.get(key)?.writes),
  folder: basename(dir),
});
