import { type FilePlan, planFiles } from '../../../shared/book/merge/index.ts';
import { listedName } from '../../library/paths.ts';
import type { Engine } from '../engine.ts';
import { isMarkdown, placeOf } from '../files/paths.ts';
import { type Files, hashesOf, type Scan } from '../files/scan.ts';
import { ignoresCase, settleSpelling } from '../files/spelling.ts';
import { filesOf, type ListedRecord } from '../library/records.ts';
import type { Hashes } from '../state/syncState.ts';
import { commonBase } from './lineage.ts';
import { commonStill } from './past.ts';
import { findRetitled, type Retitled } from './retitled.ts';
import { nameInLog, pathIn, type SyncTarget } from './target.ts';

/** A folder and its record side by side. */
export interface Comparison {
  /** What both had in common, also of paths that take no part. */
  base: Hashes;
  /** Every file of the record. */
  there: Files;
  /** Whether this computer has a say in a path. In all others the record stays as it is. */
  takesPart(rel: string): boolean;
  renames: [from: string, to: string][];
  /** Chapters that have a new title, and their file a new name. */
  retitled: Retitled[];
  plan: FilePlan;
}

/** Compares a folder with its record. The scan takes over names that changed elsewhere. */
export async function compareFolder(
  engine: Engine,
  target: SyncTarget,
  record: ListedRecord,
  scan: Scan,
): Promise<Comparison> {
  const { dir, lead, synced, known, key } = target;
  const there = filesOf(record);
  // A record without its lead says nothing of the files that it lacks.
  const agreed = there.has(lead) ? commonBase(known.get(key), record, engine.state.deviceId) : {};
  const base = { ...(await commonStill(engine, target, agreed, scan.files)) };
  const inPlace = (rel: string) => synced(rel) && placeOf(dir, rel) !== null && scan.isKnown(rel);
  const { renames, leftOut } = await spellingOf(target, base, scan, [...there.keys()].filter(inPlace));
  const rename = (files: Files, from: string, to: string, was = from) => {
    files.set(to, files.get(from)!);
    files.delete(from);
    if (Object.hasOwn(base, was)) base[to] = base[was]!;
    delete base[was];
  };
  for (const [from, to] of renames) rename(scan.files, from, to);
  const takesPart = (rel: string) => inPlace(rel) && !leftOut.has(rel);
  const found = await findRetitled(engine, target, base, scan.files, there);
  const retitled = found.filter(({ from, to }) => takesPart(from) && takesPart(to));
  for (const { was, from, to, by } of retitled) rename(by === 'here' ? there : scan.files, from, to, was);
  const part = (hashes: Hashes) => Object.fromEntries(Object.entries(hashes).filter(([rel]) => takesPart(rel)));
  const plan = planFiles(part(base), part(hashesOf(scan.files)), part(hashesOf(there)));
  await keepLost(engine, target, plan, there, scan);
  return { base, there, takesPart, renames, retitled, plan };
}

async function spellingOf(target: SyncTarget, base: Hashes, { files }: Scan, there: string[]) {
  const settled = settleSpelling(Object.keys(base), files.keys(), there);
  const matters = settled.renames.length > 0 || settled.leftOut.size > 0;
  const isHeldApart = !matters || !(await ignoresCase(pathIn(target, target.lead)));
  return isHeldApart ? { renames: [], leftOut: new Set<string>() } : settled;
}

/**
 * A text that is gone here, but that the lead still lists, was lost: another program has deleted it. It comes back from
 * the cloud, and is not deleted there.
 */
async function keepLost(engine: Engine, target: SyncTarget, plan: FilePlan, there: Files, scan: Scan): Promise<void> {
  const gone = plan.deleteRemote.filter(isMarkdown);
  if (!gone.length) return;
  const listed = await target.listed();
  const here = new Set([...scan.files.keys()].map(listedName));
  const lost = gone.filter((rel) => listed.has(listedName(rel)) && !here.has(listedName(rel)));
  if (!lost.length) return;
  plan.deleteRemote = plan.deleteRemote.filter((rel) => !lost.includes(rel));
  plan.download.push(...lost);
  for (const rel of lost) plan.merged[rel] = there.get(rel)!.h;
  engine.log(`${nameInLog(target)}: a chapter file still in the book was missing here; restored from the cloud`);
}
