import { same } from '../../../shared/book/merge/index.ts';
import { reasonOf } from '../../disk.ts';
import type { QueueToken } from '../../library/queue.ts';
import type { Engine } from '../engine.ts';
import { isMarkdown } from '../files/paths.ts';
import { hashesOf, scanFolder } from '../files/scan.ts';
import { filesOf, isTombstone, type ListedRecord, type RecordKind, writeRecord } from '../library/records.ts';
import type { FolderState } from '../state/syncState.ts';
import { commonBase, isUnanswered, nextWrites } from './lineage.ts';
import type { Outcome, PassKind } from './syncFiles.ts';
import { nameInLog, type SyncTarget } from './target.ts';
import { uploadAll } from './uploadAll.ts';

/**
 * Another computer has deleted a book or series that is here. Unless it was changed here since, it goes to the recycle bin;
 * else it is sent up again.
 */
export async function followDeletion(
  engine: Engine,
  target: SyncTarget,
  tombstone: ListedRecord,
  remove: (token: QueueToken) => Promise<void>,
): Promise<Outcome> {
  const { known, key } = target;
  const base = commonBase(known.get(key), tombstone, engine.state.deviceId);
  const scan = await scanFolder(engine.scanner, target);
  if (!scan || scan.unread.size) return 'deferred';
  if (!known.has(key) || !same(hashesOf(scan.files), base)) return uploadAll(engine, target, scan, tombstone);
  const isRemoved = await engine.deps.library
    .serial(async (token) => {
      const now = await scanFolder(engine.scanner, target); // a save may have come in between
      if (!now || !same(hashesOf(now.files), base)) return false;
      await remove(token);
      return true;
    })
    .catch((error) => {
      // It is in use, say. To forget it now would bring it back on every computer.
      engine.log(`${nameInLog(target)}: deleted elsewhere, and still here (${reasonOf(error)})`);
      return false;
    });
  if (!isRemoved) return 'deferred';
  forget(engine, target);
  return undefined;
}

/** A book or series that is not on this bookshelf. */
export interface Absent {
  key: string;
  owner: SyncTarget['owner'];
  kind: RecordKind;
  known: Map<string, FolderState>;
}

/** Decides what becomes of it: `arrive` brings it here when it belongs here. */
export async function syncAbsent(
  engine: Engine,
  absent: Absent,
  record: ListedRecord | undefined,
  kind: PassKind,
  arrive: (record: ListedRecord) => Promise<Outcome>,
): Promise<Outcome> {
  if (record && isTombstone(record)) {
    forget(engine, absent);
    return undefined;
  }
  if (isDeletedHere(engine, absent)) {
    const told = await tellDeletion(engine, absent, record);
    if (told !== 'changed') return told;
  }
  if (!record) return undefined;
  return kind.exit ? 'deferred' : arrive(record);
}

const listOfDeleted = ({ owner }: Pick<Absent, 'owner'>) => (owner === 'bookId' ? 'deleted' : 'deletedSeries');

export const isDeletedHere = ({ state }: Engine, absent: Pick<Absent, 'owner' | 'key'>): boolean =>
  state[listOfDeleted(absent)].includes(absent.key);

/** Of a folder that both sides have given up nothing is known any more but its earlier texts: it may come back. */
function forget({ state }: Engine, { owner, key, known }: Pick<Absent, 'owner' | 'key' | 'known'>): void {
  known.delete(key);
  const list = listOfDeleted({ owner });
  state[list] = state[list].filter((id) => id !== key);
  state.conflicts = state.conflicts.filter((conflict) => conflict[owner] !== key);
}

/**
 * Tells the other computers that something was deleted here. "changed" when one of them has written texts since, which
 * this one has never seen: then it comes back instead.
 */
async function tellDeletion(
  engine: Engine,
  absent: Absent,
  record: ListedRecord | undefined,
): Promise<Outcome | 'changed'> {
  const { key, owner, kind, known } = absent;
  const folder = known.get(key);
  if (record && !isTombstone(record)) {
    const hasNewTexts = [...filesOf(record)].some(([rel, { h }]) => isMarkdown(rel) && folder?.base[rel] !== h);
    const isKnown = folder?.recordVersion === record.version || isUnanswered(engine, folder, record);
    // The other version of a text that waits for the writer's choice was never here.
    const isAsked = engine.state.conflicts.some(
      (one) => one[owner] === key && one.remoteHash === filesOf(record).get(one.rel)?.h,
    );
    if (isAsked || (!isKnown && hasNewTexts)) {
      forget(engine, absent);
      return 'changed';
    }
    const nameField = owner === 'bookId' ? 'title' : 'name';
    const payload = {
      v: 1,
      [owner]: key,
      deleted: true,
      deletedAt: new Date().toISOString(),
      [nameField]: record.payload[nameField] ?? folder?.[nameField] ?? '',
      device: engine.deviceName,
      writes: nextWrites(engine.state.deviceId, folder, record),
    };
    if (!(await writeRecord(engine, kind, key, payload, record))) return 'deferred';
  }
  forget(engine, absent);
  return undefined;
}
