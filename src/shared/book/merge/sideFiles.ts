import { same } from '../json.ts';
import type { BookNotes, Source, SourcesData, StickyNote } from '../types.ts';
import { type Fields, insertBeside, keysOf, mergeFields, outlives, pick, timeOf } from './threeWay.ts';

/** The entries of a stored list by their ids; of equal ones the first counts. */
function byId<Entry extends { id: string }>(list: readonly Entry[] | undefined): Map<string, Entry> {
  const entries = new Map<string, Entry>();
  for (const entry of Array.isArray(list) ? list : []) {
    if (entry?.id && !entries.has(entry.id)) entries.set(entry.id, entry);
  }
  return entries;
}

/** Merges one source that both sides have. Without a base it is not one source: two were given the same key. */
function mergeSource(base: Source | undefined, local: Source, remote: Source): Source {
  if (same(local, remote)) return local;
  const remoteWins = timeOf(remote.modified) > timeOf(local.modified);
  if (!base) return remoteWins ? remote : local;
  const merged: Fields = mergeFields(base, local, remote, remoteWins);
  for (const key of ['used', 'modified'] as const) {
    const later = timeOf(remote[key]) > timeOf(local[key]) ? remote[key] : local[key];
    if (later) merged[key] = later;
  }
  return merged as Source;
}

/** Merges two versions of a book's sources, in the order of `local`. */
export function mergeSources(
  base: SourcesData | null | undefined,
  local: SourcesData | null | undefined,
  remote: SourcesData | null | undefined,
): SourcesData {
  const [was, here, there] = [byId(base?.sources), byId(local?.sources), byId(remote?.sources)];
  const sources = [...here].flatMap(([id, source]) => {
    const other = there.get(id);
    if (other) return [mergeSource(was.get(id), source, other)];
    return outlives(was.get(id), source) ? [source] : [];
  });
  for (const [id, source] of there) {
    if (here.has(id) || !outlives(was.get(id), source)) continue;
    insertBeside(sources, source, [...there.values()], (entry) => entry.id);
  }
  const versionOf = (data: SourcesData | null | undefined): number =>
    typeof data?.version === 'number' ? data.version : 1;
  return { ...local, version: Math.max(versionOf(local), versionOf(remote)), sources };
}

function mergeChapterNotes(base?: StickyNote[], local?: StickyNote[], remote?: StickyNote[]): StickyNote[] {
  const [was, here, there] = [byId(base), byId(local), byId(remote)];
  return [...new Set([...here.keys(), ...there.keys()])].flatMap((id) => {
    const [b, l, r] = [was.get(id), here.get(id), there.get(id)];
    if (l && r) return [pick(b, l, r, timeOf(r.updated) > timeOf(l.updated)) as StickyNote];
    const only = l ?? r;
    return only && outlives(b, only) ? [only] : [];
  });
}

/** Merges the writer's comments, chapter by chapter. A deletion loses to an edit; chapters without comments go. */
export function mergeNotes(
  base: BookNotes | null | undefined,
  local: BookNotes | null | undefined,
  remote: BookNotes | null | undefined,
): BookNotes {
  const [was, here, there] = [base ?? {}, local ?? {}, remote ?? {}];
  const chapters = [...new Set([...Object.keys(was), ...keysOf(here, there)])];
  return Object.fromEntries(
    chapters
      .map((id) => [id, mergeChapterNotes(was[id], here[id], there[id])] as const)
      .filter(([, notes]) => notes.length > 0),
  );
}
