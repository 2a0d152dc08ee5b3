import { allChapters } from '../../../shared/book/structure/index.ts';
import { isRecord, listOf, textOf } from '../../../shared/book/values.ts';
import { readWhole } from '../../disk.ts';
import { idTakenIn } from '../../library/chapters/takenIds.ts';
import { isMadeFor } from '../../library/names.ts';
import { normalizeManifest } from '../../library/record/normalizeManifest.ts';
import type { Engine } from '../engine.ts';
import { isChapterFile } from '../files/paths.ts';
import type { Files } from '../files/scan.ts';
import { getBlob } from '../library/blobs.ts';
import type { Hashes } from '../state/syncState.ts';
import { lastCommon } from './lastCommon.ts';
import { type Json, recordIn, timeOf } from './mergeFile.ts';
import { pathIn, type SyncTarget } from './target.ts';

/** A chapter whose file has another name on each side, since it got a new title. */
export interface Retitled {
  id: string;
  /** What the file was called when both sides agreed. */
  was: string;
  /** Its name on the side that follows. */
  from: string;
  to: string;
  /** The side whose title stays. */
  by: 'here' | 'there';
}

/**
 * The chapters that got a new title, and their file a new name, since both agreed. What the other side writes meanwhile
 * under the old name belongs into that chapter, and does not make another one.
 */
export async function findRetitled(
  engine: Engine,
  target: SyncTarget,
  base: Hashes,
  here: Files,
  there: Files,
): Promise<Retitled[]> {
  const { lead, dir, owner, key } = target;
  if (owner !== 'bookId') return [];
  const newNames = (files: Files, others: Files) =>
    [...files.keys()].filter((rel) => isChapterFile(rel) && !Object.hasOwn(base, rel) && !others.has(rel));
  const [newHere, newThere] = [newNames(here, there), newNames(there, here)];
  if (!newHere.length && !newThere.length) return [];

  let read: ReturnType<typeof leadsOf> | undefined;
  const leads = () => {
    read ??= leadsOf(engine, target, there);
    return read;
  };
  const namesIn = (m: Json | undefined) =>
    m ? allChapters(normalizeManifest(m, dir)).map(({ chapter: { id, file } }) => [id, file] as const) : [];
  const before = await lastCommon(engine, target, lead, base);
  const known = namesIn(before);
  // Nothing may be known of the last time; or a chapter was removed by then, and has come back on both sides.
  const areBothNew = [here, there].every((files) => files.get(lead)?.h !== base[lead]);
  const others = before && !areBothNew ? [] : Object.values(await leads()).flatMap(namesIn);
  const listed = new Set((before ? known : others).flat());
  // Texts that other programs added since: both sides may have taken them in.
  const added = new Map<string, string>();
  for (const rel of [...Object.keys(base), ...newHere, ...newThere].filter(isChapterFile)) {
    const id = idTakenIn(key, rel);
    const isFirstName = !added.has(id) || !isMadeFor(rel, id);
    if (!listed.has(rel) && !listed.has(id) && isFirstName) added.set(id, rel);
  }

  /** What a chapter's file is called on a side. One that another program has named may tell so in the record alone. */
  const nameIn = async (side: 'mine' | 'theirs', id: string, was: string): Promise<string | undefined> => {
    const [files, names] = side === 'mine' ? [here, newHere] : [there, newThere];
    if (files.has(was)) return was;
    const made = names.find((rel) => isMadeFor(rel, id));
    if (made !== undefined || !names.length) return made;
    const m = (await leads())[side];
    const entry = m && entriesOf(m).find((entry) => entry.id === id);
    return names.find((rel) => rel === entry?.file);
  };

  const found: Retitled[] = [];
  const firstNames = new Map([...known, ...added]);
  for (const [id, was] of [...firstNames, ...others]) {
    const [mine, theirs] = [await nameIn('mine', id, was), await nameIn('theirs', id, was)];
    if (mine === undefined || theirs === undefined || mine === theirs || found.some((one) => one.id === id)) continue;
    const first = firstNames.get(id);
    const isByThere = mine === first || (theirs !== first && isNewerThere(await leads()));
    const [from, to] = isByThere ? [mine, theirs] : [theirs, mine];
    found.push({ id, was, from, to, by: isByThere ? 'there' : 'here' });
  }
  return found;
}

/** The lead as it is on both sides. */
async function leadsOf(engine: Engine, target: SyncTarget, there: Files) {
  const inCloud = there.get(target.lead);
  return {
    mine: recordIn(await readWhole(pathIn(target, target.lead))),
    theirs: inCloud && recordIn(await getBlob(engine, inCloud.h, target.blob)),
  };
}

/** Whether the lead was changed last on another computer. */
const isNewerThere = ({ mine, theirs }: Awaited<ReturnType<typeof leadsOf>>): boolean => timeOf(theirs) > timeOf(mine);

/** A book's record in which some chapters have the titles and files that they have in another one. */
export function withTitlesOf(m: Json, leading: Json, ids: ReadonlySet<string>): Json {
  const copy = structuredClone(m);
  const leaders = new Map(entriesOf(leading).map((entry) => [entry.id, entry]));
  for (const entry of entriesOf(copy)) {
    const leader = ids.has(textOf(entry.id)) && leaders.get(entry.id);
    if (leader) Object.assign(entry, { title: leader.title, file: leader.file });
  }
  return copy;
}

/** The entries of a record that nothing has cleaned yet, those in parts included. */
export const entriesOf = ({ front, body, back }: Json): Json[] =>
  [front, body, back]
    .flatMap(listOf)
    .filter(isRecord)
    .flatMap((entry) => [entry, ...listOf(entry.chapters).filter(isRecord)]);
