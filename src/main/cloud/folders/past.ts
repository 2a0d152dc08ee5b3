import { stat } from 'node:fs/promises';
import { same } from '../../../shared/book/merge/index.ts';
import { readWhole } from '../../disk.ts';
import type { Engine } from '../engine.ts';
import { isJsonPath, isMarkdown, isText, placeOf } from '../files/paths.ts';
import { type Files, hashesOf, scanFolder } from '../files/scan.ts';
import { mapToEnd } from '../mapToEnd.ts';
import { readBase } from '../state/mergeBases.ts';
import type { FolderState, Hashes, SyncState, Times } from '../state/syncState.ts';
import { type Json, recordIn, timeOf } from './mergeFile.ts';
import { pathIn, type SyncTarget } from './target.ts';

/** So many hashes of earlier texts are remembered beside those of now: weeks of writing. */
const EARLIER = 2000;
/** Enough of a hash to know a text by. */
const shortOf = (hash: string): string => hash.slice(0, 12);

const textsIn = (hashes: Hashes) => Object.entries(hashes).filter(([rel]) => isText(rel));

/** Notes that a folder had these texts. */
function noteSeen({ seen }: SyncState, key: string, now: Hashes, ...before: Hashes[]): void {
  const last = new Set(textsIn(now).map(([, hash]) => shortOf(hash)));
  const texts = before.flatMap(textsIn).map(([, hash]) => shortOf(hash));
  const earlier = [...new Set([...(seen.get(key) ?? []), ...texts])].filter((hash) => !last.has(hash));
  seen.set(key, [...earlier.slice(-EARLIER), ...last]);
}

/**
 * Notes what tells later that a folder was restored from a backup, and gives the times of its texts. `files` are those that
 * were not written since, and `before` is what was here or in common so far.
 */
export async function notePast(
  state: SyncState,
  { key, dir }: Pick<SyncTarget, 'key' | 'dir'>,
  base: Hashes,
  files: Files,
  ...before: Hashes[]
): Promise<Times> {
  noteSeen(state, key, base, ...before);
  const texts = textsIn(base).filter(([rel]) => placeOf(dir, rel));
  const times = await mapToEnd(texts, 8, async ([rel, hash]) => {
    const known = files.get(rel);
    const time = known?.h === hash ? known.t : (await stat(placeOf(dir, rel)!).catch(() => null))?.mtimeMs;
    return [rel, time ?? 0] as const;
  });
  return Object.fromEntries(times);
}

/**
 * What a folder still has in common with its record. In one that was restored from a backup, all that is not as it was at
 * the last sync counts as never compared, so that the writer is asked about texts, and nothing is deleted for what is
 * missing. On a disk that was restored as a whole, this holds for texts that had been changed or removed before the backup:
 * that was sent long ago, and may have been taken back since.
 */
export async function commonStill(engine: Engine, target: SyncTarget, base: Hashes, files: Files): Promise<Hashes> {
  const past = target.known.get(target.key);
  if (!past) return base;
  const { pastUntil = 0 } = past;
  if (await isRestored(engine, target, base, past, files))
    return Object.fromEntries(Object.entries(base).filter(([rel, hash]) => files.get(rel)?.h === hash));
  if (!pastUntil) return base;
  const here = new Set([...files.values()].map(({ h }) => h)); // also under the name of another title
  const changedAtStart = engine.changedAtStart.get(target.key);
  const isNew = (rel: string) => (files.has(rel) ? files.get(rel)!.t >= pastUntil : changedAtStart?.has(rel) === false);
  const isStill = ([rel, hash]: [string, string]) => !isMarkdown(rel) || here.has(hash) || isNew(rel);
  return Object.fromEntries(Object.entries(base).filter(isStill));
}

/** The lead as it is here now; undefined when it cannot be read. */
export const leadIn = async (target: SyncTarget): Promise<Json | undefined> =>
  recordIn(await readWhole(pathIn(target, target.lead)).catch(() => undefined));

/**
 * A text that is older than the one that was here at the last sync is no edit. Some programs give all that they restore a
 * new time. Then what is as it was tells, since who writes leaves that alone; or a text that was here before that sync; or
 * the lead, which says itself when it was changed.
 */
async function isRestored(
  engine: Engine,
  target: SyncTarget,
  base: Hashes,
  { times = {}, leadTime = 0 }: FolderState,
  files: Files,
): Promise<boolean> {
  const known = new Set(Object.values(base)); // a text that only got another name is as old as before
  const changed = [...files].filter(([, { h }]) => !known.has(h));
  const now = Date.now(); // a time that is still to come was given by a wrong clock, and tells nothing
  const isOlder = (t: number, before = 0) => t < before && before <= now;
  if (changed.some(([rel, { t }]) => isOlder(t, times[rel]))) return true;
  const isNew = ([rel, time]: [string, number]) => !files.has(rel) || Math.abs(files.get(rel)!.t - time) > 1;
  if (!changed.length || !Object.entries(times).every(isNew)) return false;
  const last = Math.max(...Object.values(times));
  const counts = (rel: string) => (isMarkdown(rel) || rel === target.lead) && Object.hasOwn(times, rel);
  const asBefore = [...files].filter(([rel, { h }]) => counts(rel) && base[rel] === h);
  if (asBefore.length && asBefore.every(([, { t }]) => t > last)) return true;
  const seen = new Set(engine.state.seen.get(target.key));
  const isEarlier = ([, { h }]: (typeof changed)[number]) => seen.has(shortOf(h));
  // Who takes back what they wrote makes an earlier text of it, too; but no earlier record of the book.
  const hasEarlier = changed.some(isEarlier);
  if (hasEarlier && changed.filter(([rel]) => isJsonPath(rel)).every(isEarlier)) return true;
  const { key, lead } = target;
  const record = await leadIn(target);
  const before = timeOf(recordIn(await readBase(engine.stateDir, key, lead, base[lead])));
  const time = timeOf(record);
  if (record && isOlder(time, Math.max(before, leadTime))) return true;
  return hasEarlier && time > 0 && time === before; // a merged record has the time of the later one, which may be this
}

/**
 * Whether a folder is not as it last synced. That it was restored is noted at once: once the writer goes on in it, nothing
 * tells any more.
 */
export async function hasChanged(engine: Engine, target: SyncTarget): Promise<boolean> {
  const { known, key } = target;
  let before = known.get(key);
  if (!before) return true;
  const scan = await scanFolder(engine.scanner, target);
  if (!scan) return false;
  if (!engine.changedAtStart.has(key)) {
    const { base, times } = before;
    const changed = Object.keys(base).filter((rel) => scan.files.get(rel)?.h !== base[rel]);
    engine.changedAtStart.set(key, new Set(changed));
    // All may have been written anew as it was. What changes from now on is the writer's work.
    const now = Object.fromEntries(Object.keys(times ?? {}).map((rel) => [rel, scan.files.get(rel)?.t ?? 0]));
    if (!changed.length && !same(now, times ?? {}) && known.get(key) === before) {
      before = { ...before, times: now };
      known.set(key, before);
      await engine.save();
    }
  }
  const base = await commonStill(engine, target, before.base, scan.files);
  if (known.get(key) !== before) return known.has(key); // a sync has changed the folder since it was listed
  if (base !== before.base) {
    known.set(key, { ...before, base, recordVersion: '' }); // whoever deletes it now has not seen what the cloud has
    await engine.save();
  }
  return !same(hashesOf(scan.files), base);
}
