import { basename } from 'node:path';
import { same } from '../../../shared/book/merge/index.ts';
import { readIfThere } from '../../disk.ts';
import { sha256 } from '../crypto/index.ts';
import type { Engine } from '../engine.ts';
import { isJsonPath, isMarkdown, isText } from '../files/paths.ts';
import { type Files, hashesOf, type Scan, scanFolder } from '../files/scan.ts';
import { hasBlob, putBlob, sendFiles } from '../library/blobs.ts';
import { filesOf, type ListedRecord, writeRecord, writesOf } from '../library/records.ts';
import { saveBase } from '../state/mergeBases.ts';
import type { CachedRecord, FolderState, Hashes, Replaced } from '../state/syncState.ts';
import { type Comparison, compareFolder } from './compare.ts';
import { settleConflicts } from './conflicts.ts';
import { fetchFiles, type Incoming } from './incoming.ts';
import { lastWriteOf, undoOf } from './lineage.ts';
import { type Applied, applyLocally } from './localWrites.ts';
import { MERGED, timeOf } from './mergeFile.ts';
import { leadIn, notePast } from './past.ts';
import { type FolderNow, folderState, payloadOf } from './payload.ts';
import { cannotRead, nameInLog, pathIn, type SyncTarget } from './target.ts';

export interface PassKind {
  /** The program ends or the bookshelf is left: only what changed here goes up. */
  exit?: boolean;
  /** Everything is looked at, not one book alone. */
  full?: boolean;
}

/** "deferred" when a folder has to wait for a later pass. */
export type Outcome = 'deferred' | undefined;

/**
 * Brings a folder and its record up to date in both directions. What one side changed goes to the other, an edit beats a
 * deletion, and a text that both changed waits for the writer. What changes here meanwhile is never written over.
 */
export async function syncFiles(
  engine: Engine,
  target: SyncTarget,
  record: ListedRecord,
  { exit = false, full = false }: PassKind,
): Promise<Outcome> {
  const scan = await scanFolder(engine.scanner, target);
  if (!scan) return 'deferred';
  const compared = await compareFolder(engine, target, record, scan);
  const { plan, there, renames } = compared;
  if (exit && [plan.download, plan.deleteLocal, plan.conflicts, renames, moved(compared)].some(({ length }) => length))
    return 'deferred';

  const { merged, skipped, open } = await settleConflicts(engine, target, record, scan, compared);
  if (skipped.has(target.lead)) return 'deferred';
  const incoming = new Map([...(await fetchFiles(engine, target, plan.download, there)), ...merged]);
  const applied = await applyHere(engine, target, scan, compared, incoming);
  if (!applied) return 'deferred';
  for (const rel of applied.skipped) skipped.add(rel);
  const before = target.known.get(target.key);
  if (applied.changed.length && !skipped.has(target.lead))
    await noteArrived(engine, target, record, scan, compared, { incoming, kept: new Set([...skipped, ...open]) });
  for (const rel of await sendChanges(engine, target, scan, compared, { merged, skipped, full })) skipped.add(rel);

  const finish = (isDone: boolean): Outcome => (isDone && !skipped.size && !scan.unread.size ? undefined : 'deferred');
  if (skipped.has(target.lead)) {
    engine.log(`${nameInLog(target)}: ${target.lead} changed during the sync; compared again next time`);
    return finish(false);
  }
  if (skipped.size)
    engine.log(`${nameInLog(target)}: ${skipped.size} file(s) changed during the sync; compared again next time`);
  const next = await nextRecord(target, scan, compared, { incoming, skipped, open });
  const written = await updateRecord(engine, target, record, next);
  const { deviceId } = engine.state;
  const isNew = written !== null && written !== record;
  const undo = isNew ? undoOf(deviceId, before, next, record, compared.retitled) : undefined;
  const isOpen = (rel: string) => open.has(rel) || !compared.takesPart(rel);
  if (written) await remember(engine, target, written, next, { before, incoming, isOpen, undo, scan });
  if (written && scan.unread.size) throw cannotRead(target, scan.unread);
  return finish(written !== null);
}

/** Chapter files here that get the name of a title that was given elsewhere. */
const moved = ({ retitled }: Comparison): [from: string, to: string][] =>
  retitled.filter(({ by }) => by === 'there').map(({ from, to }) => [from, to]);

const applyHere = (
  engine: Engine,
  target: SyncTarget,
  scan: Scan,
  compared: Comparison,
  incoming: Map<string, Incoming>,
): Promise<Applied | null> | Applied => {
  const { plan, renames } = compared;
  const retitled = moved(compared);
  const writes = new Map([...incoming].map(([rel, { bytes }]) => [rel, bytes]));
  const isNothing = ![writes.size, plan.deleteLocal.length, renames.length, retitled.length].some(Boolean);
  if (isNothing) return { changed: [], skipped: new Set() };
  return applyLocally(engine, target, scan, { renames, retitled, writes, deletions: plan.deleteLocal });
};

/** What was here before the files that came took its place. */
const replacedBy = (incoming: Map<string, Incoming>, files: Files): Hashes =>
  Object.fromEntries(Object.entries(hashesOf(files)).filter(([rel]) => incoming.has(rel)));

/**
 * What has come here is common to both sides from now on, even when this computer's own changes do not get through. Else a
 * text that is deleted elsewhere before they do would count as new here, and come back. Of the files that are `kept`,
 * nothing was taken over.
 */
async function noteArrived(
  { state, stateDir }: Engine,
  target: SyncTarget,
  record: ListedRecord,
  { files }: Scan,
  { plan, base, there, takesPart, retitled }: Comparison,
  { incoming, kept }: { incoming: Map<string, Incoming>; kept: ReadonlySet<string> },
): Promise<void> {
  const { known, key, dir } = target;
  // What was deleted there, and stays here, is new from now on.
  const own = new Set([...plan.upload.filter((rel) => there.has(rel)), ...plan.deleteRemote]);
  const isTaken = (rel: string) => takesPart(rel) && !own.has(rel) && !kept.has(rel);
  const rels = [...new Set([...Object.keys(base), ...there.keys()])];
  // The cloud does not know yet that a chapter has a new title here.
  const oldNames = new Map(retitled.filter(({ by }) => by === 'here').map(({ from, to }) => [to, from]));
  const common = rels.flatMap((rel) => {
    const hash = isTaken(rel) ? there.get(rel)?.h : base[rel];
    return hash === undefined ? [] : [[oldNames.get(rel) ?? rel, hash] as const];
  });
  for (const [rel, hash] of common) {
    const file = MERGED.includes(rel) ? incoming.get(rel) : undefined;
    const bytes = file?.theirs ?? (await file?.bytes());
    if (bytes && sha256(bytes) === hash) await saveBase(stateDir, key, rel, bytes);
  }
  const times = await notePast(state, target, Object.fromEntries(common), files, replacedBy(incoming, files));
  const before = known.get(key);
  const texts = common.filter(([rel]) => isMarkdown(rel) && incoming.has(rel) && isTaken(rel));
  known.set(key, {
    ...before,
    base: Object.fromEntries(common),
    arrived: { ...before?.arrived, ...Object.fromEntries(texts) },
    times,
    folder: basename(dir),
    recordId: record.id,
    recordVersion: record.version,
    writes: writesOf(record, before?.writes),
    lastWrite: lastWriteOf(state.deviceId, before),
    undo: undefined,
    pastUntil: undefined,
    leadTime: timeOf(await leadIn(target)),
  });
}

/**
 * Sends up what changed here, and in a full pass also what the cloud should have and lacks. Gives the files that could not
 * be sent as they were compared.
 */
async function sendChanges(
  engine: Engine,
  target: SyncTarget,
  { files }: Scan,
  { plan }: Comparison,
  { merged, skipped, full }: { merged: Map<string, Incoming>; skipped: ReadonlySet<string>; full: boolean },
): Promise<string[]> {
  const isMissing = (rel: string) => !hasBlob(engine, plan.merged[rel]!, target.blob);
  for (const [rel, { bytes }] of merged)
    if (!skipped.has(rel) && isMissing(rel)) await putBlob(engine, plan.merged[rel]!, await bytes(), target.blob);
  const isHere = (rel: string) => files.get(rel)?.h === plan.merged[rel];
  const candidates = full ? Object.keys(plan.merged).filter(isHere) : plan.upload;
  const rels = candidates.filter((rel) => !skipped.has(rel) && isMissing(rel));
  const toSend = rels.map((rel) => ({
    path: pathIn(target, rel),
    size: files.get(rel)!.s,
    compress: isText(rel),
    mustBeJson: isJsonPath(rel),
  }));
  const sent = await sendFiles(engine, toSend, target.blob);
  return rels.filter((rel, at) => {
    const now = sent[at]!;
    if (typeof now === 'object' && now.hash === plan.merged[rel]) return false;
    // Its size and time may be those of the file that it was.
    engine.state.hashes.delete(pathIn(target, rel));
    if (now === 'broken') engine.log(`${nameInLog(target)}: ${rel} is not valid JSON here; not uploaded`);
    return true;
  });
}

async function nextRecord(
  target: SyncTarget,
  scan: Scan,
  { plan, there, base, takesPart }: Comparison,
  { incoming, skipped, open }: { incoming: Map<string, Incoming>; skipped: Set<string>; open: Set<string> },
): Promise<FolderNow> {
  const files: Files = new Map();
  for (const [rel, h] of Object.entries(plan.merged)) {
    const [here, cloud] = [scan.files.get(rel), there.get(rel)];
    if (skipped.has(rel)) {
      if (cloud) files.set(rel, cloud);
    } else if (h === cloud?.h) {
      files.set(rel, cloud);
    } else if (h === here?.h) {
      files.set(rel, { h, s: here.s, t: Math.round(here.t) });
    } else {
      files.set(rel, { h, s: incoming.get(rel)?.size ?? 0, t: Date.now() });
    }
  }
  for (const rel of skipped) if (!files.has(rel) && there.has(rel)) files.set(rel, there.get(rel)!);
  for (const [rel, entry] of there) if (!takesPart(rel)) files.set(rel, entry);

  const next: Hashes = {};
  const isOld = (rel: string) => !takesPart(rel) || skipped.has(rel) || open.has(rel);
  for (const [rel, { h }] of files) if (!isOld(rel)) next[rel] = h;
  for (const [rel, h] of Object.entries(base)) if (isOld(rel)) next[rel] = h;
  return { files, fields: await target.fields(), base: next };
}

/** Writes the record when it says anything new. Null when another computer came first. */
async function updateRecord(
  engine: Engine,
  target: SyncTarget,
  record: ListedRecord,
  next: FolderNow,
): Promise<CachedRecord | null> {
  const isSame =
    same(hashesOf(next.files), hashesOf(filesOf(record))) &&
    Object.entries(next.fields).every(([field, value]) => same(value, record.payload[field]));
  return isSame
    ? record
    : writeRecord(engine, target.kind, target.key, payloadOf(engine, target, next, record), record);
}

/** Remembers what both sides have in common now. */
async function remember(
  engine: Engine,
  target: SyncTarget,
  record: CachedRecord,
  next: FolderNow,
  {
    before,
    incoming,
    isOpen,
    undo,
    scan,
  }: {
    before?: FolderState;
    incoming: Map<string, Incoming>;
    isOpen(rel: string): boolean;
    undo?: Replaced;
    scan: Scan;
  },
): Promise<void> {
  const { state } = engine;
  const { key, owner, known } = target;
  const arrived = Object.entries(next.base).filter(
    ([rel, hash]) => isMarkdown(rel) && (incoming.has(rel) || before?.arrived[rel] === hash),
  );
  for (const rel of MERGED) {
    const hash = next.base[rel];
    if (hash === undefined || hash === before?.base[rel]) continue;
    const bytes = (await incoming.get(rel)?.bytes()) ?? (await readIfThere(pathIn(target, rel)).catch(() => null));
    if (bytes && sha256(bytes) === hash) await saveBase(engine.stateDir, key, rel, bytes);
  }
  const lastWrite = lastWriteOf(state.deviceId, known.get(key));
  const earlier = [before?.base ?? {}, replacedBy(incoming, scan.files)];
  const times = await notePast(state, target, next.base, scan.files, ...earlier);
  known.set(key, { ...folderState(target, record, next, Object.fromEntries(arrived)), times, lastWrite, undo });
  state.conflicts = state.conflicts.filter((conflict) => conflict[owner] !== key || isOpen(conflict.rel));
}
