import { hashesOf } from '../files/scan.ts';
import { filesOf, type ListedRecord, writesOf } from '../library/records.ts';
import type { FolderState, Hashes } from '../state/syncState.ts';
import type { FolderNow } from './payload.ts';

/** What this computer knows of a record since it last compared or wrote it. */
export type Known = Pick<FolderState, 'recordId' | 'writes'>;

/**
 * Whether a record has come out of the one that this computer knows. It has not when it is another file by now, or when it
 * lacks a write: two computers wrote at the same moment, and one did not see the other.
 */
export const goesOnFrom = (known: Known, record: ListedRecord): boolean =>
  known.recordId === record.id && overlookedBy(record, known).length === 0;

/** The computers of which a record lacks a write that this one knows of. */
function overlookedBy(record: ListedRecord, { writes: known }: Known): string[] {
  const writes = writesOf(record);
  return Object.keys(known).filter((device) => !(writes[device]! >= known[device]!));
}

/**
 * The files that a folder and its record last had in common: what differs from them has changed since. Without any in
 * common, nothing that only one side has counts as deleted on the other.
 */
export function commonBase(folder: FolderState | undefined, record: ListedRecord, deviceId: string): Hashes {
  if (folder?.recordId !== record.id) return {};
  const overlooked = overlookedBy(record, folder);
  if (overlooked.length) {
    // Without this computer's last write, both sides come from what that write replaced.
    const isLast = folder.undo && (writesOf(record)[deviceId] ?? 0) === folder.writes[deviceId]! - 1;
    const before = { ...folder.base, ...folder.undo };
    return overlooked.join() === deviceId && isLast ? withoutBlanks(before) : {};
  }
  // The answer to the last write got lost, but the write did not: the record is as this computer has left it.
  const count = writesOf(record)[deviceId];
  const isOwn = record.payload.deviceId === deviceId && count === (folder.writes[deviceId] ?? 0) + 1;
  return isOwn ? { ...hashesOf(filesOf(record)), ...apartOf(record, folder.base) } : { ...folder.base };
}

/** The files that the writer of a record had in another version, with what they had been before. */
function apartOf({ payload }: ListedRecord, base: Hashes): Record<string, string> {
  const apart = Array.isArray(payload.apart) ? payload.apart.map(String) : [];
  return Object.fromEntries(apart.map((rel) => [rel, base[rel] ?? '']));
}

const withoutBlanks = (hashes: Hashes): Hashes => Object.fromEntries(Object.entries(hashes).filter(([, hash]) => hash));

/** What takes the files that both sides have in common back to the record that this computer has replaced. */
export function undoOf({ base, files }: FolderNow, replaced: ListedRecord): Hashes {
  const before = hashesOf(filesOf(replaced));
  const undo = Object.entries(base)
    .filter(([rel, hash]) => files.get(rel)?.h === hash && before[rel] !== hash)
    .map(([rel]) => [rel, before[rel] ?? '']);
  const removed = Object.entries(before).filter(([rel]) => !files.has(rel));
  return Object.fromEntries([...undo, ...removed]);
}

/** The counts for a record that this computer writes, knowing what it had `known` and what it `replaces`. */
export function nextWrites(
  deviceId: string,
  known: Known | undefined,
  replaces: Pick<ListedRecord, 'payload'> | undefined,
): Record<string, number> {
  const [here, there] = [known?.writes ?? {}, replaces ? writesOf(replaces) : {}];
  const devices = new Set([...Object.keys(here), ...Object.keys(there), deviceId]);
  const seen = [...devices].map((device) => [device, Math.max(here[device] ?? 0, there[device] ?? 0)] as const);
  return Object.fromEntries(seen.map(([device, count]) => [device, device === deviceId ? count + 1 : count]));
}
