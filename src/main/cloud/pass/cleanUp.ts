import { textOf } from '../../../shared/book/values.ts';
import type { DriveFile } from '../drive.ts';
import type { Engine } from '../engine.ts';
import { type BlobKind, blobName } from '../library/blobs.ts';
import { filesOf, isTombstone, type ListedRecord, listLibrary, namesOf, readRecord } from '../library/records.ts';
import { mapToEnd } from '../mapToEnd.ts';
import { familyHashes } from './fonts.ts';

export const GC_EVERY_MS = 86_400_000;
const DAY = 86_400_000;
/** Contents that no record lists yet may be on their way. */
const BLOB_GRACE_MS = 7 * DAY;
const TOMBSTONE_KEEP_MS = 30 * DAY;
const PRESENCE_KEEP_MS = 90 * DAY;

/**
 * Removes from the cloud library what nothing refers to any more. It goes by the records as they are now, and does nothing
 * when one of them cannot be read: that one may list anything.
 */
export async function collectGarbage(engine: Engine): Promise<void> {
  const all = await listLibrary(engine);
  const counting = namesOf(all);
  const records = new Map<string, ListedRecord>();
  const read = await mapToEnd(
    [...counting.values()].filter(({ name }) => /^[bsf]_/.test(name)),
    8,
    async (file) => {
      const record = await readRecord(engine, file);
      if (record) records.set(file.name, record);
      return record;
    },
  );
  if (read.includes(null)) return;

  const referenced = new Set<string>();
  const refer = (hashes: Iterable<string>, kind: BlobKind) => {
    for (const hash of hashes) referenced.add(blobName(engine, hash, kind));
  };
  for (const [name, record] of records) {
    if (name.startsWith('f_')) refer(familyHashes(record.payload), 'o');
    else if (!isTombstone(record))
      refer(
        [...filesOf(record).values()].map(({ h }) => h),
        name.startsWith('b_') ? 'o' : 'c',
      );
  }
  const isSpent = (file: DriveFile): boolean => {
    const { name, modifiedTime } = file;
    const age = Date.now() - (Date.parse(modifiedTime) || Date.now());
    const isSpare = counting.get(name) !== file;
    if (/^[oc]_/.test(name)) return age > BLOB_GRACE_MS && (isSpare || !referenced.has(name));
    if (/^[bsf]_/.test(name)) return isSpare ? age > BLOB_GRACE_MS : isOldTombstone(records.get(name)!);
    return name.startsWith('p_') && age > PRESENCE_KEEP_MS;
  };
  for (const { id } of all.filter(isSpent)) await engine.drive.remove(id);
  engine.state.lastGc = Date.now();
}

function isOldTombstone(record: ListedRecord): boolean {
  const deletedAt = Date.parse(textOf(record.payload.deletedAt)) || Date.now();
  return isTombstone(record) && Date.now() - deletedAt > TOMBSTONE_KEEP_MS;
}
