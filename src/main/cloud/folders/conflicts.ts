import { randomUUID } from 'node:crypto';
import type { FilePlan } from '../../../shared/book/merge/index.ts';
import { MANIFEST } from '../../../shared/book/record.ts';
import { textOf } from '../../../shared/book/values.ts';
import { readWhole } from '../../disk.ts';
import { listedName } from '../../library/paths.ts';
import { sha256 } from '../crypto/index.ts';
import type { Engine } from '../engine.ts';
import { isChapterFile, isMarkdown } from '../files/paths.ts';
import type { Files, Scan } from '../files/scan.ts';
import { getBlob } from '../library/blobs.ts';
import type { ListedRecord } from '../library/records.ts';
import type { Comparison } from './compare.ts';
import type { Incoming } from './incoming.ts';
import { lastCommon } from './lastCommon.ts';
import { type Json, MERGED, mergeFile, recordIn } from './mergeFile.ts';
import { entriesOf, type Retitled, withTitlesOf } from './retitled.ts';
import { nameInLog, pathIn, type SyncTarget } from './target.ts';

/** What becomes of the files that changed on both sides. */
export interface Settled {
  merged: Map<string, Incoming>;
  /** Data files that cannot be read here right now. */
  skipped: Set<string>;
  /** Texts, of which the writer chooses. */
  open: Set<string>;
}

/** Settles the conflicts of a comparison: its plan takes in what goes up or down. */
export async function settleConflicts(
  engine: Engine,
  target: SyncTarget,
  record: ListedRecord,
  scan: Scan,
  { plan, base, there, retitled }: Comparison,
): Promise<Settled> {
  const settled: Settled = { merged: new Map(), skipped: new Set(), open: new Set() };
  /** Whether one side has removed a chapter's text, and the other has written in it. */
  const stays = (rel: string) => rel in plan.merged && scan.files.has(rel) !== there.has(rel);
  mergeLead(target, plan, stays);
  for (const rel of plan.conflicts) {
    const [mine, theirs] = [scan.files.get(rel)!, there.get(rel)!];
    const takeMine = () => {
      plan.upload.push(rel);
      plan.merged[rel] = mine.h;
    };
    if (isMarkdown(rel)) {
      settled.open.add(rel);
      noteConflict(engine, target, record, rel, mine.h, theirs.h);
    } else if (MERGED.includes(rel)) {
      const local = recordIn(await readWhole(pathIn(target, rel)).catch(() => undefined));
      const inCloud = await getBlob(engine, theirs.h, target.blob);
      const remote = recordIn(inCloud);
      if (!local) {
        // Merged as an empty one, it would empty that data on every computer.
        settled.skipped.add(rel);
        engine.log(`${nameInLog(target)}: ${rel} cannot be read here; not merged this time`);
      } else if (!remote) {
        takeMine();
      } else {
        const before = await lastCommon(engine, target, rel, base);
        const titledBy = (side: Retitled['by']) =>
          new Set(retitled.filter(({ by }) => by === side).map(({ id }) => id));
        const versions: [Json, Json] =
          rel === MANIFEST
            ? [withTitlesOf(local, remote, titledBy('there')), withTitlesOf(remote, local, titledBy('here'))]
            : [local, remote];
        const bytes = mergeFile(rel, before, ...versions, stays);
        if (rel === MANIFEST) keepListed(recordIn(bytes)!, plan, scan.files, there);
        const hash = sha256(bytes);
        settled.merged.set(rel, { hash, size: bytes.length, bytes: async () => bytes, theirs: inCloud });
        plan.merged[rel] = hash;
      }
    } else if (theirs.t > mine.t) {
      plan.download.push(rel);
    } else {
      takeMine();
    }
  }
  return settled;
}

/** Has a book's record merged though only one side changed it, when the other still has a text that this one removed. */
function mergeLead({ lead }: SyncTarget, plan: FilePlan, stays: (rel: string) => boolean): void {
  for (const [list, others] of [
    [plan.upload, plan.download],
    [plan.download, plan.upload],
  ] as const) {
    if (lead !== MANIFEST || !list.includes(lead) || !others.some((rel) => isChapterFile(rel) && stays(rel))) continue;
    list.splice(list.indexOf(lead), 1);
    plan.conflicts.push(lead);
    return;
  }
}

/** A chapter that the merged record lists keeps its text, though one side has deleted that. */
function keepListed(m: Json, plan: FilePlan, here: Files, there: Files): void {
  const listed = new Set(entriesOf(m).map(({ file }) => listedName(textOf(file))));
  const keep = (deleted: string[], from: Files, list: string[]): string[] => {
    const kept = deleted.filter((rel) => isChapterFile(rel) && listed.has(listedName(rel)));
    for (const rel of kept) plan.merged[rel] = from.get(rel)!.h;
    list.push(...kept);
    return deleted.filter((rel) => !kept.includes(rel));
  };
  plan.deleteLocal = keep(plan.deleteLocal, here, plan.upload);
  plan.deleteRemote = keep(plan.deleteRemote, there, plan.download);
}

/** Notes that two computers changed a text. The writer is asked once for each version from elsewhere. */
function noteConflict(
  { state, deviceName }: Engine,
  { owner, key }: SyncTarget,
  { payload }: ListedRecord,
  rel: string,
  localHash: string,
  remoteHash: string,
): void {
  const isThis = (conflict: (typeof state.conflicts)[number]) => conflict[owner] === key && conflict.rel === rel;
  if (state.conflicts.some((conflict) => isThis(conflict) && conflict.remoteHash === remoteHash)) return;
  state.conflicts = [
    ...state.conflicts.filter((conflict) => !isThis(conflict)),
    {
      id: randomUUID(),
      [owner]: key,
      rel,
      remoteHash,
      localHash,
      // This computer may have written it before it was restored from a backup.
      device: payload.device === deviceName ? 'the cloud' : textOf(payload.device) || 'another computer',
      remoteTime: textOf(payload.updated),
      detected: new Date().toISOString(),
    },
  ];
}
