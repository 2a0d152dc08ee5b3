import { isId } from '../ids.ts';
import { canon, same } from '../json.ts';
import { recordsOf, textOf } from '../values.ts';
import { type Fields, insertBeside, remoteLeads } from './threeWay.ts';

const SECTIONS = ['front', 'body', 'back'] as const;
type Tree = Record<(typeof SECTIONS)[number], Fields[]>;

const isPart = (entry: Fields): boolean => entry.type === 'part';
/** All of an entry but the chapters it holds. */
const fieldsOf = ({ chapters, ...fields }: Fields): Fields => fields;
/** What tells an entry from others: its id, or all it says where a program left that out. */
const keyOf = (entry: Fields): string => (isId(entry.id) ? entry.id : canon(fieldsOf(entry)));

/** The chapter tree of a record, which may come from a file that nothing has cleaned yet. */
export function treeOf(m: Fields): Tree {
  const body = recordsOf(m.body).map((entry) =>
    isPart(entry) ? { ...entry, chapters: recordsOf(entry.chapters) } : entry,
  );
  return { front: recordsOf(m.front), body, back: recordsOf(m.back) };
}

const partChapters = (entry: Fields | undefined): Fields[] | null =>
  entry && isPart(entry) ? (entry.chapters as Fields[]) : null;

interface FlatEntry {
  key: string;
  entry: Fields;
  /** The list that holds the entry, and a name for it that means the same list in another version of the tree. */
  list: Fields[];
  container: string;
}

function flat(tree: Tree): FlatEntry[] {
  const listed = (list: Fields[], container: string): FlatEntry[] =>
    list.flatMap((entry) => [
      { key: keyOf(entry), entry, list, container },
      ...listed(partChapters(entry) ?? [], `part:${keyOf(entry)}`),
    ]);
  return SECTIONS.flatMap((section) => listed(tree[section], section));
}

const byKey = (tree: Tree): Map<string, FlatEntry> => new Map(flat(tree).map((place) => [place.key, place]));

/** The chapters of a tree, in parts or not, that another one has nowhere. */
export function chaptersMissing(other: Tree, tree: Tree): Fields[] {
  const there = byKey(other);
  return flat(tree)
    .filter(({ key, entry }) => !isPart(entry) && !there.has(key))
    .map(({ entry }) => entry);
}

/**
 * Merges a chapter tree that both sides changed. One side leads: its order and its removals hold, and the other side's
 * removals, changes and additions are brought in.
 */
export function mergeStructure(base: Tree, local: Tree, remote: Tree, remoteNewer: boolean): Tree {
  const [was, here, there] = [byKey(base), byKey(local), byKey(remote)];
  const order = (tree: Tree): string[] =>
    flat(tree)
      .filter(({ key }) => was.has(key) && here.has(key) && there.has(key))
      .map(({ container, key }) => `${container} ${key}`);
  const remoteFirst = remoteLeads(order(base), order(local), order(remote), remoteNewer);
  const other = remoteFirst ? local : remote;
  const inOther = remoteFirst ? here : there;

  const result = structuredClone(remoteFirst ? remote : local);
  const unchanged = (entry: Fields, key: string): boolean => same(fieldsOf(entry), fieldsOf(was.get(key)?.entry ?? {}));

  for (const { key } of flat(base).filter((removed) => !inOther.has(removed.key))) {
    const found = byKey(result).get(key);
    if (!found || !unchanged(found.entry, key)) continue;
    found.list.splice(found.list.indexOf(found.entry), 1, ...(partChapters(found.entry) ?? []));
  }

  const kept = byKey(result);
  for (const { key, entry } of flat(other)) {
    const found = kept.get(key);
    if (!found || !was.has(key) || !unchanged(found.entry, key) || unchanged(entry, key)) continue;
    const chapters = partChapters(found.entry);
    found.list[found.list.indexOf(found.entry)] = {
      ...structuredClone(fieldsOf(entry)),
      ...(chapters && { chapters }),
    };
  }

  addNew(result, other, was);
  return result;
}

/** A tree with those chapters of another one that it lacks and whose text stays, each at its place. */
export function withStaying(tree: Tree, other: Tree, stays: (file: string) => boolean): Tree {
  const result = structuredClone(tree);
  const isLeftOut = ({ entry }: FlatEntry) => isPart(entry) || !stays(textOf(entry.file));
  addNew(result, other, new Map(flat(other).flatMap((place) => (isLeftOut(place) ? [[place.key, place]] : []))));
  return result;
}

/**
 * A record with a chapter that another one has, at the place that it has there. Its part comes back with it when all that was
 * in there is gone, too; one that was dissolved stays so.
 */
export function withChapterOf<M extends object>(m: M, other: M, file: string): M {
  const [tree, from] = [treeOf(m as Fields), treeOf(other as Fields)];
  const present = byKey(tree);
  const part = from.body.find((entry) => partChapters(entry)?.some((chapter) => chapter.file === file));
  if (part && !present.has(keyOf(part))) {
    const chapters = partChapters(part)!;
    if (chapters.some((chapter) => present.has(keyOf(chapter))))
      from.body = from.body.flatMap((entry) => (entry === part ? chapters : [entry]));
    else insertBeside(tree.body, { ...part, chapters: [] }, from.body, keyOf);
  }
  return { ...m, ...withStaying(tree, from, (name) => name === file) };
}

/** Brings in the entries of the other side that neither the base nor the result has. */
function addNew(result: Tree, other: Tree, was: ReadonlyMap<string, FlatEntry>): void {
  let present = byKey(result);
  const insert = (entry: Fields, list: Fields[], neighbours: Fields[]): void => {
    insertBeside(list, structuredClone(entry), neighbours, keyOf);
    present = byKey(result);
  };
  const bringIn = (entries: Fields[], list: Fields[]): void => {
    for (const entry of entries) {
      const isNew = !was.has(keyOf(entry)) && !present.has(keyOf(entry));
      const chapters = partChapters(entry);
      if (isNew) {
        const missing = chapters?.filter((chapter) => !present.has(keyOf(chapter)));
        insert({ ...entry, ...(missing && { chapters: missing }) }, list, entries);
      } else if (chapters) {
        bringIn(chapters, partChapters(present.get(keyOf(entry))?.entry) ?? result.body);
      }
    }
  };
  for (const section of SECTIONS) bringIn(other[section], result[section]);
}
