import { readIfThere } from '../../disk.ts';
import { mapParallel } from '../../library/parallel.ts';
import { sha256 } from '../crypto/index.ts';
import type { Engine } from '../engine.ts';
import { isJsonPath, isText, MERGED } from '../files/paths.ts';
import { type FileEntry, type Files, hashesOf, type Scan, scanFolder } from '../files/scan.ts';
import { hasBlob, sendFile } from '../library/blobs.ts';
import { type ListedRecord, writeRecord } from '../library/records.ts';
import { bookMoved, fileMoved, showTitle } from '../pass/gauge.ts';
import { saveBase } from '../state/mergeBases.ts';
import { folderState, payloadOf } from './payload.ts';
import type { Outcome } from './syncFiles.ts';
import { pathIn, type SyncTarget } from './target.ts';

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
  const { key, lead, plan, label, kind, known } = target;
  showTitle(engine, plan, label);
  const sent = await mapParallel([...scan.files], 8, ([rel, entry]) => sendOne(engine, target, rel, entry));
  const files: Files = new Map();
  const unsent = new Set<string>();
  for (const [at, rel] of [...scan.files.keys()].entries()) {
    const entry = sent[at]!;
    if (typeof entry === 'object') files.set(rel, entry);
    else if (entry === 'unread') unsent.add(rel);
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
  known.set(key, folderState(target, record, next, {}));
  bookMoved(engine, plan);
  const isWaiting = (rel: string) => now.files.has(rel) || now.unread.has(rel);
  return scan.unread.size || [...unsent].some(isWaiting) ? 'deferred' : undefined;
}

/** The file's entry for the record, as it was sent. */
async function sendOne(
  engine: Engine,
  target: SyncTarget,
  rel: string,
  entry: FileEntry,
): Promise<FileEntry | 'unread' | 'broken'> {
  const { blob, lead, label } = target;
  if (hasBlob(engine, entry.h, blob)) return { ...entry, t: Math.round(entry.t) };
  const sent = await sendFile(engine, {
    path: pathIn(target, rel),
    size: entry.s,
    kind: blob,
    compress: isText(rel),
    mustBeJson: isJsonPath(rel) && rel !== lead,
  });
  if (typeof sent === 'string') return sent;
  fileMoved(engine, sent.size, label);
  return { h: sent.hash, s: sent.size, t: Math.round(entry.t) };
}
