import { stat } from 'node:fs/promises';
import { same } from '../../../shared/book/merge/index.ts';
import type { Engine } from '../engine.ts';
import { isText, placeOf } from '../files/paths.ts';
import { type Files, hashesOf, scanFolder } from '../files/scan.ts';
import { mapToEnd } from '../mapToEnd.ts';
import type { Hashes, Times } from '../state/syncState.ts';
import type { SyncTarget } from './target.ts';

/** When each text that both sides have in common was written here. `files` are those that were not written since. */
export async function timesOf(dir: string, base: Hashes, files: Files): Promise<Times> {
  const texts = Object.entries(base).filter(([rel]) => isText(rel) && placeOf(dir, rel));
  const times = await mapToEnd(texts, 8, async ([rel, hash]) => {
    const known = files.get(rel);
    const time = known?.h === hash ? known.t : (await stat(placeOf(dir, rel)!).catch(() => null))?.mtimeMs;
    return [rel, time ?? 0] as const;
  });
  return Object.fromEntries(times);
}

/**
 * What a folder still has in common with its record. A text that is older than the one that was here at the last sync is no
 * edit: the folder was restored from a backup. Then all that is not as it was at that sync counts as never compared, so
 * that the writer is asked about texts, and nothing is deleted for what is missing.
 */
export function commonStill(base: Hashes, times: Times | undefined, files: Files): Hashes {
  const known = new Set(Object.values(base)); // a text that only got another name is as old as before
  const now = Date.now(); // a time that is still to come was given by a wrong clock, and tells nothing
  const isOlder = (t: number, before = 0) => t < before && before <= now;
  const isRestored = [...files].some(([rel, { h, t }]) => isOlder(t, times?.[rel]) && !known.has(h));
  if (!isRestored) return base;
  return Object.fromEntries(Object.entries(base).filter(([rel, hash]) => files.get(rel)?.h === hash));
}

/**
 * Whether a folder is not as it last synced. That it was restored is noted at once: once the writer goes on in it, nothing
 * tells any more.
 */
export async function hasChanged(engine: Engine, target: SyncTarget): Promise<boolean> {
  const { known, key } = target;
  const before = known.get(key);
  if (!before) return true;
  const scan = await scanFolder(engine.scanner, target);
  if (!scan) return false;
  if (known.get(key) !== before) return known.has(key); // a sync has changed the folder since it was listed
  const base = commonStill(before.base, before.times, scan.files);
  if (base !== before.base) {
    known.set(key, { ...before, base, recordVersion: '' }); // whoever deletes it now has not seen what the cloud has
    await engine.save();
  }
  return !same(hashesOf(scan.files), base);
}
