import { allChapters } from '../../../shared/book/structure/index.ts';
import { isMadeFor } from '../../library/names.ts';
import { normalizeManifest } from '../../library/record/manifest.ts';
import type { Engine } from '../engine.ts';
import { isChapterFile } from '../files/paths.ts';
import type { Files } from '../files/scan.ts';
import type { Hashes } from '../state/syncState.ts';
import { lastCommon } from './lastCommon.ts';
import type { SyncTarget } from './target.ts';

/** A chapter's file that has the name of a new title on one side alone. */
export interface Retitled {
  from: string;
  to: string;
  /** The side that has the new name. */
  by: 'here' | 'there';
}

/**
 * The chapters that got a new title, and their file a new name, on one side since both agreed. What the other side writes
 * meanwhile under the old name belongs into that chapter, and does not make another one.
 */
export async function findRetitled(
  engine: Engine,
  target: SyncTarget,
  base: Hashes,
  here: Files,
  there: Files,
): Promise<Retitled[]> {
  const { lead, dir, owner } = target;
  if (owner !== 'bookId') return [];
  const newNames = (files: Files, others: Files) =>
    [...files.keys()].filter((rel) => isChapterFile(rel) && !Object.hasOwn(base, rel) && !others.has(rel));
  const [newHere, newThere] = [newNames(here, there), newNames(there, here)];
  if (!newHere.length && !newThere.length) return [];
  const before = await lastCommon(engine, target, lead, base);
  if (!before) return [];
  return allChapters(normalizeManifest(before, dir)).flatMap(({ chapter: { id, file: from } }): Retitled[] => {
    if (!Object.hasOwn(base, from) || here.has(from) === there.has(from)) return [];
    const by = here.has(from) ? 'there' : 'here';
    const to = (by === 'here' ? newHere : newThere).find((rel) => isMadeFor(rel, id));
    return to === undefined ? [] : [{ from, to, by }];
  });
}
