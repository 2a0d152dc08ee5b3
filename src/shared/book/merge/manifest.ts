import { canon, same } from '../json.ts';
import { PCN_HISTORY } from '../pcn.ts';
import { listOf, recordsOf, textOf } from '../values.ts';
import { type Fields, mergeFields, timeOf } from './threeWay.ts';
import { chaptersMissing, mergeStructure, treeOf, withStaying } from './tree.ts';

/** The control numbers that either side issued, oldest first. None is ever lost to a merge but for its age. */
function mergeHistory(local: unknown, remote: unknown): Fields[] {
  const entries = [local, remote].flatMap(recordsOf);
  const byNumber = new Map(entries.map((entry) => [canon([entry.pcn, entry.date, entry.format]), entry]));
  const dateOf = (entry: Fields): string => textOf(entry.date);
  return [...byNumber.values()]
    .sort((a, b) => (dateOf(a) < dateOf(b) ? -1 : dateOf(a) > dateOf(b) ? 1 : 0))
    .slice(-PCN_HISTORY);
}

/** Two records that never agreed before: the newer one, with the chapters that only the older one has at its end. */
function joinRecords(newer: Fields, older: Fields): Fields {
  const copy = structuredClone(newer);
  const missing = structuredClone(chaptersMissing(treeOf(newer), treeOf(older)));
  return { ...copy, body: [...listOf(copy.body), ...missing] };
}

/**
 * Merges two versions of a book's record, as their files hold them. `stays` tells of the files of chapters that one side has
 * removed, and the other has written in: an edit beats a deletion.
 */
export function mergeManifest<M extends object>(
  base: M | null | undefined,
  local: M,
  remote: M,
  stays: (file: string) => boolean = () => false,
): M {
  if (same(local, remote)) return local;
  const [was, here, there] = [base, local, remote] as [Fields | null | undefined, Fields, Fields];
  const remoteNewer = timeOf(there.modified) > timeOf(here.modified);
  if (!was) return joinRecords(...((remoteNewer ? [there, here] : [here, there]) as [Fields, Fields])) as M;

  const [wasTree, hereTree, thereTree] = [treeOf(was), treeOf(here), treeOf(there)];
  const tree = same(hereTree, wasTree)
    ? thereTree
    : same(thereTree, wasTree)
      ? hereTree
      : mergeStructure(wasTree, hereTree, thereTree, remoteNewer);
  return {
    ...mergeFields(was, here, there, remoteNewer, ['front', 'body', 'back', 'modified', 'pcnHistory']),
    ...withStaying(withStaying(tree, hereTree, stays), thereTree, stays),
    pcnHistory: mergeHistory(here.pcnHistory, there.pcnHistory),
    modified: (remoteNewer ? there : here).modified,
  } as Fields as M;
}
