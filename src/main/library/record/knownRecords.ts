import { join } from 'node:path';
import { MANIFEST } from '../../../shared/book/record.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import { type BodyEntry, type ChapterEntry, IDS_MADE_UP, type Manifest } from '../../../shared/book/types.ts';
import { idInFileName } from '../names.ts';
import { listedName } from '../paths.ts';

/** What this run knows of the book in a folder, by the record that was read or stored there last. */
interface KnownRecord {
  id: string;
  /** What its file held. The record itself changes with whoever it was given to. */
  bytes: Uint8Array;
  chapters: readonly Pick<ChapterEntry, 'id' | 'file'>[];
  /** The chapters that other programs took off the record, by their files: when, and the record that had them. */
  dropped: ReadonlyMap<string, { at: number; bytes: Uint8Array }>;
}

/** By absolute path of the record. */
export const knownRecords = new Map<string, KnownRecord>();

export function noteRecord(dir: string, m: Manifest, bytes: Uint8Array, { isOwn = false } = {}): void {
  const last = knownRecord(dir);
  if (last?.id === m.id && Buffer.compare(last.bytes, bytes) === 0) return;
  const chapters = allChapters(m).map(({ chapter: { id, file } }) => ({ id, file }));
  const dropped = new Map(last?.id === m.id ? last.dropped : []);
  if (last?.id === m.id && !isOwn)
    for (const { file } of last.chapters) dropped.set(listedName(file), { at: Date.now(), bytes: last.bytes });
  for (const { file } of chapters) dropped.delete(listedName(file));
  for (const [file, { at }] of dropped) if (Date.now() - at > REMEMBERED_MS) dropped.delete(file);
  knownRecords.set(join(dir, MANIFEST), { id: m.id, bytes, chapters, dropped });
}

/** Another program takes a chapter off the record first, and moves its file away after that. */
const DROPPING_MS = 60_000;
/** A chapter whose file has stayed is back in the book long before that. */
const REMEMBERED_MS = 10 * DROPPING_MS;

/** Whether another program may still be about to move away the file of a chapter that it took off the record. */
export const isBeingDropped = (dir: string, file: string): boolean =>
  Date.now() - (knownRecord(dir)?.dropped.get(listedName(file))?.at ?? 0) < DROPPING_MS;

/** What the records held from which other programs took chapters, newest first. */
export const recordsBeforeDrops = (dir: string): Uint8Array[] =>
  [...new Set([...(knownRecord(dir)?.dropped.values() ?? [])].map(({ bytes }) => bytes))].reverse();

/** What is known of the book in a folder; undefined when nothing is. */
export const knownRecord = (dir: string): KnownRecord | undefined => knownRecords.get(join(dir, MANIFEST));

/** The folder holds no book any more. One that is put in its place later is another one. */
export const forgetRecord = (dir: string): boolean => knownRecords.delete(join(dir, MANIFEST));

/**
 * Another program may write a record anew, with ids of its own. The editor that has a chapter open and the comments on it
 * go by its id, so an entry with a new id that names the file of a known chapter is that chapter.
 */
export function withKnownIds(dir: string, m: Manifest): Manifest {
  const last = knownRecord(dir);
  if (last?.id !== m.id) return m;
  const knownIds = new Set(last.chapters.map(({ id }) => id));
  const chapters = allChapters(m).map(({ chapter }) => chapter);
  const unknown = chapters.filter(({ id }) => !knownIds.has(id));
  if (!unknown.length) return m;

  const taken = new Set(chapters.map(({ id }) => id));
  // Of several entries with one file, the first has the say.
  const idsByFile = new Map(last.chapters.toReversed().map(({ id, file }) => [listedName(file), id]));
  const ids = new Map<BodyEntry, string>();
  for (const chapter of unknown) {
    const id = [idsByFile.get(listedName(chapter.file)), idInFileName(chapter.file)].find(
      (id) => id !== undefined && knownIds.has(id) && !taken.has(id),
    );
    if (id === undefined) continue;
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
