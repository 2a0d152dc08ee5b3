import { allChapters } from '../../../shared/book/structure/index.ts';
import { type BodyEntry, type ChapterEntry, IDS_MADE_UP, type Manifest } from '../../../shared/book/types.ts';
import { idInFileName } from '../names.ts';
import { listedName } from '../paths.ts';

/** What this run knows of the book in a folder, by the record that was read or stored there last. */
interface KnownRecord {
  id: string;
  /** What its file held. The record itself changes with whoever it was given to. */
  bytes: Uint8Array;
  /** The chapters' ids by their files. */
  chapterIds: ReadonlyMap<string, string>;
}

const known = new Map<string, KnownRecord>();

export function noteRecord(dir: string, m: Manifest, bytes: Uint8Array): void {
  const chapterIds = new Map(allChapters(m).map(({ chapter }) => [listedName(chapter.file), chapter.id]));
  known.set(dir, { id: m.id, bytes, chapterIds });
}

/** What the file of a book's record held when it could be read last; undefined when the folder was not that book's. */
export function lastBytes(dir: string, id: string): Uint8Array | undefined {
  const last = known.get(dir);
  return last?.id === id ? last.bytes : undefined;
}

/**
 * Another program may write a record anew, with ids of its own. The editor that has a chapter open and the comments on it
 * go by its id, so an entry with a new id that names the file of a known chapter is that chapter.
 */
export function withKnownIds(dir: string, m: Manifest): Manifest {
  const last = known.get(dir);
  if (last?.id !== m.id) return m;
  const knownIds = new Set(last.chapterIds.values());
  const chapters = allChapters(m).map(({ chapter }) => chapter);
  const taken = new Set(chapters.map(({ id }) => id));
  const ids = new Map<BodyEntry, string>();
  for (const chapter of chapters) {
    if (knownIds.has(chapter.id)) continue;
    const id = last.chapterIds.get(listedName(chapter.file)) ?? idInFileName(chapter.file);
    if (id === undefined || !knownIds.has(id) || taken.has(id)) continue;
    taken.add(id);
    ids.set(chapter, id);
  }
  if (!ids.size) return m;

  const named = (chapter: ChapterEntry) => ({ ...chapter, id: ids.get(chapter) ?? chapter.id });
  const body = m.body.map((entry) =>
    entry.type === 'part' ? { ...entry, chapters: entry.chapters.map(named) } : named(entry),
  );
  return { ...m, front: m.front.map(named), body, back: m.back.map(named), [IDS_MADE_UP]: true };
}
