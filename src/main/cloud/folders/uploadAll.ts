import { readIfThere } from '../../disk.ts';
import { sha256 } from '../crypto/index.ts';
import type { Engine } from '../engine.ts';
import { isJsonPath, isText } from '../files/paths.ts';
import { type Files, hashesOf, type Scan, scanFolder } from '../files/scan.ts';
import { hasBlob, sendFiles } from '../library/blobs.ts';
import { type ListedRecord, writeRecord } from '../library/records.ts';
import { bookMoved, fileMoved, showTitle } from '../pass/gauge.ts';
import { saveBase } from '../state/mergeBases.ts';
import { undoOf } from './lineage.ts';
import { MERGED } from './mergeFile.ts';
import { notePast } from './past.ts';
import { folderState, payloadOf } from './payload.ts';
import type { Outcome } from './syncFiles.ts';
import { cannotRead, pathIn, type SyncTarget } from './target.ts';

/**
 * Sends a folder up whole, its record last: one that the cloud has no record of, or that is kept although another computer
 * has deleted it, which `tombstone` says.
 */
export async function uploadAll(
  engine: Engine,
  target: SyncTarget,
  scan: Scan,
  tombstone?: ListedRecord,
): Promise<Outcome> {
  const { key, lead, plan, label, kind, blob, known } = target;
  showTitle(engine, plan, label);
  const missing = [...scan.files].filter(([, { h }]) => !h || !hasBlob(engine, h, blob));
  const toSend = missing.map(([rel, { s: size }]) => ({
    path: pathIn(target, rel),
    size,
    compress: isText(rel),
    mustBeJson: isJsonPath(rel) && rel !== lead,
  }));
  const sent = await sendFiles(engine, toSend, blob, (size) => fileMoved(engine, size, label));
  const files: Files = new Map();
  for (const [rel, entry] of scan.files) files.set(rel, { ...entry, t: Math.round(entry.t) });
  const unsent = new Set<string>();
  for (const [at, [rel, { t }]] of missing.entries()) {
    const now = sent[at]!;
    if (typeof now === 'string') files.delete(rel);
    else {
      files.set(rel, { h: now.hash, s: now.size, t: Math.round(t) });
      engine.state.hashes.set(pathIn(target, rel), { size: now.size, mtimeMs: t, hash: now.hash });
    }
    if (now === 'unread') unsent.add(rel);
  }
  // What has gone since the scan, or cannot be read, is left out. But a folder that gets another name has lost nothing.
  const now = unsent.size ? await scanFolder(engine.scanner, target) : scan;
  if (!files.has(lead) || !now) return 'deferred';

  const next = { files, fields: await target.fields(), base: hashesOf(files) };
  const record = await writeRecord(engine, kind, key, payloadOf(engine, target, next, tombstone), tombstone);
  if (!record) return 'deferred';
  for (const rel of MERGED) {
    const bytes = files.has(rel) && (await readIfThere(pathIn(target, rel)).catch(() => null));
    if (bytes && sha256(bytes) === files.get(rel)!.h) await saveBase(engine.stateDir, key, rel, bytes);
  }
  const times = await notePast(engine.state, target, next.base, files, known.get(key)?.base ?? {});
  const undo = tombstone && undoOf(engine.state.deviceId, known.get(key), next, tombstone);
  known.set(key, { ...folderState(target, record, next, {}), times, undo });
  bookMoved(engine, plan);
  const isWaiting = (rel: string) => now.files.has(rel) || now.unread.has(rel);
  const waiting = new Set([...scan.unread, ...[...unsent].filter(isWaiting)]);
  if (waiting.size) throw cannotRead(target, waiting);
  return undefined;
}
