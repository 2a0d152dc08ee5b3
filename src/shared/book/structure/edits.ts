import type { BodyEntry, ChapterEntry, PartEntry, Section, Structure } from '../types.ts';
import { findItem, SECTIONS } from './tree.ts';

// Edits work on a deep copy and return it. One that cannot be made returns the very record it was given.

/** The tree as one list with the borders of sections and parts in it, on which moving by a step is a swap. */
type FlatEntry =
  { t: 'sec'; sec: Section } | { t: 'ch'; item: ChapterEntry } | { t: 'open' | 'close'; item: PartEntry };

function flatten(m: Structure): FlatEntry[] {
  const chapter = (item: ChapterEntry): FlatEntry => ({ t: 'ch', item });
  return [
    { t: 'sec', sec: 'front' },
    ...m.front.map(chapter),
    { t: 'sec', sec: 'body' },
    ...m.body.flatMap((item): FlatEntry[] =>
      item.type === 'part'
        ? [{ t: 'open', item }, ...item.chapters.map(chapter), { t: 'close', item }]
        : [chapter(item)],
    ),
    { t: 'sec', sec: 'back' },
    ...m.back.map(chapter),
  ];
}

function unflatten<M extends Structure>(entries: FlatEntry[], base: M): M {
  const sections: Structure = { front: [], body: [], back: [] };
  let section: Section = 'front';
  let part: PartEntry | null = null;
  for (const entry of entries) {
    if (entry.t === 'sec') {
      section = entry.sec;
      part = null;
    } else if (entry.t === 'open') {
      part = { ...entry.item, chapters: [] };
      sections.body.push(part);
    } else if (entry.t === 'close') {
      part = null;
    } else {
      (part && section === 'body' ? part.chapters : sections[section]).push(entry.item);
    }
  }
  return { ...base, ...sections };
}

/**
 * Moves an entry one step towards the start or the end of the book. A chapter crosses every border on its way, into
 * and out of parts and sections. A part moves as a whole past whole parts, and stays in the body.
 */
export function moveItem<M extends Structure>(m: M, id: string, direction: 'up' | 'down'): M {
  const copy = structuredClone(m);
  const flat = flatten(copy);
  const at = flat.findIndex((entry) => (entry.t === 'ch' || entry.t === 'open') && entry.item.id === id);
  const moved = flat[at];
  if (!moved) return m;

  const movesPart = moved.t === 'open';
  const blockAt = (place: number): [from: number, to: number] => {
    const entry = flat[place];
    if (!movesPart || !entry || entry.t === 'sec') return [place, place];
    const belongs = (other: FlatEntry): boolean => other.t !== 'sec' && other.item === entry.item;
    return [flat.findIndex(belongs), flat.findLastIndex(belongs)];
  };
  const [from, to] = blockAt(at);
  const next = direction === 'up' ? from - 1 : to + 1;
  const passed = flat[next];
  if (!passed || next === 0 || (movesPart && passed.t === 'sec')) return m;

  const [passedFrom, passedTo] = blockAt(next);
  const first = Math.min(from, passedFrom);
  const second = Math.max(from, passedFrom);
  const after = Math.max(to, passedTo) + 1;
  const swapped = [...flat.slice(second, after), ...flat.slice(first, second)];
  return unflatten([...flat.slice(0, first), ...swapped, ...flat.slice(after)], copy);
}

/** Moves a chapter to the end of a section, or to the end of a part of the body. */
export function moveToContainer<M extends Structure>(m: M, id: string, section: Section, partId?: string | null): M {
  const copy = structuredClone(m);
  const found = findItem(copy, id);
  if (found?.item.type !== 'chapter' || !SECTIONS.includes(section)) return m;
  const target =
    section === 'body' && partId
      ? copy.body.filter((entry) => entry.type === 'part').find((part) => part.id === partId)?.chapters
      : copy[section];
  if (!target) return m;
  found.container.splice(found.index, 1);
  target.push(found.item);
  return copy;
}

export interface InsertOptions {
  section?: Section;
  /** The entry beside which, or the part into which, the new one goes; without it, the end of the section. */
  anchorId?: string | null;
  where?: 'before' | 'after' | 'into';
}

function placeFor(m: Structure, entry: BodyEntry, options: InsertOptions): { list: BodyEntry[]; at: number } {
  const endOf = (list: BodyEntry[]) => ({ list, at: list.length });
  const { section = 'body', anchorId, where = 'after' } = options;
  const anchor = anchorId ? findItem(m, anchorId) : null;
  if (!anchor) return endOf(m[entry.type === 'part' || !SECTIONS.includes(section) ? 'body' : section]);

  const step = where === 'before' ? 0 : 1;
  if (entry.type === 'chapter') {
    if (where === 'into' && anchor.item.type === 'part') return endOf(anchor.item.chapters);
    return { list: anchor.container, at: anchor.index + step };
  }
  if (anchor.section === 'front') return { list: m.body, at: 0 };
  if (anchor.section === 'back') return endOf(m.body);
  return { list: m.body, at: m.body.indexOf(anchor.part ?? anchor.item) + step };
}

/** Adds a complete new entry. Parts always go to the body and never into one another. */
export function insertItem<M extends Structure>(m: M, entry: BodyEntry, options: InsertOptions = {}): M {
  const copy = structuredClone(m);
  const { list, at } = placeFor(copy, entry, options);
  list.splice(at, 0, entry);
  return copy;
}

/**
 * Takes an entry out. A part leaves its chapters in its place, unless they go with it: all of them, or those that `going`
 * names. `removed` lists the chapters that left the book, whose files are the caller's to dispose of.
 */
export function removeItem<M extends Structure>(
  m: M,
  id: string,
  keepChapters = true,
  going?: readonly string[],
): { manifest: M; removed: ChapterEntry[] } {
  const copy = structuredClone(m);
  const found = findItem(copy, id);
  if (!found) return { manifest: m, removed: [] };
  const { item, container, index } = found;
  const chapters = item.type === 'part' ? item.chapters : [item];
  const stays = ({ id }: ChapterEntry) => item.type === 'part' && (keepChapters || going?.includes(id) === false);
  container.splice(index, 1, ...chapters.filter(stays));
  return { manifest: copy, removed: chapters.filter((chapter) => !stays(chapter)) };
}

/** Sets fields of an entry; a field given as undefined is taken off it. */
export function updateItem<M extends Structure>(
  m: M,
  id: string,
  patch: Partial<ChapterEntry> | Partial<PartEntry>,
): M {
  const copy = structuredClone(m);
  const found = findItem(copy, id);
  if (!found) return m;
  const fields = Object.entries({ ...found.item, ...patch }).filter(([, value]) => value !== undefined);
  found.container[found.index] = Object.fromEntries(fields) as unknown as BodyEntry;
  return copy;
}
