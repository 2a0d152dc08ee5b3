import { randomInt } from 'node:crypto';
import { listOf, recordOf } from '../../../shared/book/values.ts';
import type { Engine } from '../engine.ts';
import { hashesOf } from '../files/scan.ts';
import { filesOf, type ListedRecord, writesOf } from '../library/records.ts';
import type { FolderState, Hashes, Replaced } from '../state/syncState.ts';
import type { FolderNow } from './payload.ts';
import type { Retitled } from './retitled.ts';

/** What this computer knows of a record since it last compared or wrote it. */
export type Known = Pick<FolderState, 'recordId' | 'writes' | 'lastWrite'>;

/**
 * Whether a record has come out of the one that this computer knows. It has not when it is another file by now, or when it
 * lacks a write: two computers wrote at the same moment, and one did not see the other.
 */
export const goesOnFrom = (known: Known, record: ListedRecord): boolean =>
  known.recordId === record.id && overlookedBy(record, known).length === 0;

/** The computers of which a record lacks a write that this one knows of. */
function overlookedBy(record: ListedRecord, { writes: known }: Known): string[] {
  const writes = writesOf(record, known);
  return Object.keys(known).filter((device) => !(writes[device]! >= known[device]!));
}

/**
 * Whether a record bears a write under this computer's id that this computer did not make: its disk was restored from a
 * backup since, or another computer was set up as a copy of it.
 */
export function hasStrangeWrite(
  { state: { deviceId }, sent }: Pick<Engine, 'state' | 'sent'>,
  known: Known | undefined,
  record: ListedRecord,
): boolean {
  const number = writesOf(record)[deviceId] ?? 0;
  return number > lastWriteOf(deviceId, known) && !sent.has(record.name, number);
}

/** Whether this computer has written a record last, and never had the answer. */
export function isUnanswered(
  { state: { deviceId }, sent }: Pick<Engine, 'state' | 'sent'>,
  known: Known | undefined,
  record: ListedRecord,
): boolean {
  const number = writesOf(record)[deviceId] ?? 0;
  return record.payload.deviceId === deviceId && number > lastWriteOf(deviceId, known) && sent.has(record.name, number);
}

/** The number of this computer's last write. None is given twice, also when another computer overlooked that write. */
export const lastWriteOf = (deviceId: string, known: Known | undefined): number =>
  Math.max(known?.writes[deviceId] ?? 0, known?.lastWrite ?? 0);

/**
 * The files that a folder and its record last had in common: what differs from them has changed since. Without any in
 * common, nothing that only one side has counts as deleted on the other.
 */
export function commonBase(folder: FolderState | undefined, record: ListedRecord, deviceId: string): Hashes {
  if (folder?.recordId !== record.id) return {};
  const overlooked = overlookedBy(record, folder);
  const count = writesOf(record, folder.writes)[deviceId] ?? 0;
  if (overlooked.length) {
    // Without this computer's last write, both sides come from what that write replaced.
    const { undo } = folder;
    const isLast = overlooked.join() === deviceId && count === undo?.writes;
    return isLast ? withoutBlanks({ ...folder.base, ...undo.files, ...undo.waiting }) : {};
  }
  const last = lastWriteOf(deviceId, folder);
  if (count <= last) return { ...folder.base };
  // The answer to the last write got lost, or the program ended before it was noted; but the write came through.
  const isAsLeft = record.payload.deviceId === deviceId;
  return exceptApart(isAsLeft ? hashesOf(filesOf(record)) : folder.base, record, deviceId);
}

/**
 * What a folder and its record have in common, but for the versions that a computer had apart when it wrote last. A name that
 * is not in `base` came with a new title: it tells nothing of this folder.
 */
function exceptApart(base: Hashes, record: ListedRecord, deviceId: string): Hashes {
  const apart = Object.entries(apartIn(record)[deviceId] ?? {}).filter(([rel]) => Object.hasOwn(base, rel));
  return withoutBlanks({ ...base, ...Object.fromEntries(apart) });
}

/**
 * What a folder still has in common with a record that another computer wrote under this one's id. When that one has not
 * seen this computer's last write, the writer is asked about what it had changed.
 */
export function commonWithStranger(folder: FolderState, record: ListedRecord, deviceId: string): Hashes {
  const { base, undo } = folder;
  const blanks = hasOverlooked(folder, record, deviceId) ? Object.keys(undo?.files ?? {}).map((rel) => [rel, '']) : [];
  return exceptApart({ ...base, ...Object.fromEntries(blanks) }, record, deviceId);
}

function hasOverlooked(folder: FolderState, record: ListedRecord, deviceId: string): boolean {
  const trail = trailOf(record);
  if (trail.includes(lastWriteOf(deviceId, folder))) return false;
  if (trail.length && trail.length < LONGEST_TRAIL) return true;
  // It tells nothing: then all is there as it was before that write.
  const there = hashesOf(filesOf(record));
  return Object.entries(folder.undo?.files ?? {}).every(([rel, hash]) => (there[rel] ?? '') === hash);
}

/** How many of the writes that a record has come out of it names. */
const LONGEST_TRAIL = 50;

/** The numbers of those writes, the latest last; none in a record of an older version. */
const trailOf = ({ payload }: Pick<ListedRecord, 'payload'>): unknown[] => listOf(payload.trail);

export const nextTrail = (write: number, replaces: Pick<ListedRecord, 'payload'> | undefined): unknown[] =>
  [...(replaces ? trailOf(replaces) : []), write].slice(-LONGEST_TRAIL);

/**
 * By computer, the files that it had in another version than the record when it wrote last, with what both had come from;
 * empty for nothing. A computer that has forgotten its write learns from them what still waits for the writer's choice.
 */
const apartIn = ({ payload }: Pick<ListedRecord, 'payload'>) => recordOf(payload.apart) as Record<string, Hashes>;

/** What a record says of versions apart when this computer writes it, with `base` in common, in the place of another. */
export function nextApart(
  deviceId: string,
  { files, base }: Pick<FolderNow, 'files' | 'base'>,
  replaces: Pick<ListedRecord, 'payload'> | undefined,
): Record<string, Hashes> {
  const { [deviceId]: _, ...others } = replaces ? apartIn(replaces) : {};
  const apart = [...files].filter(([rel, { h }]) => base[rel] !== h).map(([rel]) => [rel, base[rel] ?? '']);
  return apart.length ? { ...others, [deviceId]: Object.fromEntries(apart) } : others;
}

const withoutBlanks = (hashes: Hashes): Hashes => Object.fromEntries(Object.entries(hashes).filter(([, hash]) => hash));

/**
 * What takes the files that both sides have in common back to the record that this computer has replaced. There, chapters
 * that were `retitled` here have their old names.
 */
export function undoOf(
  deviceId: string,
  known: Known | undefined,
  { base, files }: FolderNow,
  replaced: ListedRecord,
  retitled: readonly Retitled[] = [],
): Replaced {
  const before = hashesOf(filesOf(replaced));
  const undo = Object.entries(base)
    .filter(([rel, hash]) => files.get(rel)?.h === hash && before[rel] !== hash)
    .map(([rel]) => [rel, before[rel] ?? '']);
  const removed = Object.entries(before).filter(([rel]) => !files.has(rel));
  const waiting = retitled.filter(({ by, to }) => by === 'here' && files.get(to)?.h !== base[to]);
  const newNames = waiting.map(({ to }) => [to, '']);
  return {
    writes: writesOf(replaced, known?.writes)[deviceId] ?? 0,
    files: Object.fromEntries([...undo, ...removed, ...newNames]),
    waiting: Object.fromEntries(waiting.map(({ from, to }) => [from, base[to] ?? ''])),
  };
}

/**
 * The counts for a record that this computer writes, knowing what it had `known` and what it `replaces`. Writes are counted
 * in random steps, so that a number is the mark of one write.
 */
export function nextWrites(
  deviceId: string,
  known: Known | undefined,
  replaces: Pick<ListedRecord, 'payload'> | undefined,
): Record<string, number> {
  const [here, there] = [known?.writes ?? {}, replaces ? writesOf(replaces) : {}];
  const devices = new Set([...Object.keys(here), ...Object.keys(there), deviceId]);
  const seen = [...devices].map((device) => [device, Math.max(here[device] ?? 0, there[device] ?? 0)]);
  const next = Math.max(lastWriteOf(deviceId, known), there[deviceId] ?? 0) + randomInt(1, 2 ** 32);
  return { ...Object.fromEntries(seen), [deviceId]: next };
}
