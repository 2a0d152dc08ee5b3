import { join } from 'node:path';
import { MANIFEST } from '../../../shared/book/record.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import { textOf } from '../../../shared/book/values.ts';
import { isSeriesPath, SERIES_FILE } from '../../../shared/characters/set.ts';
import type { SeriesManifest } from '../../../shared/characters/types.ts';
import { readSeriesDir } from '../../characters/core/seriesFiles.ts';
import type { BookLocation } from '../../library/bookshelf.ts';
import { listedName } from '../../library/paths.ts';
import { readManifest } from '../../library/record/manifest.ts';
import type { Engine } from '../engine.ts';
import { syncedPath } from '../files/paths.ts';
import type { Scanned } from '../files/scan.ts';
import type { BlobKind } from '../library/blobs.ts';
import type { FolderState } from '../state/syncState.ts';
import { SyncError } from '../syncError.ts';
import { tellBookChanges, tellSeriesChanges } from './events.ts';

/** One folder that syncs with its record: a book's or a series'. */
export interface SyncTarget extends Scanned {
  /** The id of the book or series. */
  key: string;
  /** What the id is called in records and conflicts. */
  owner: 'bookId' | 'seriesId';
  kind: 'b' | 's';
  blob: BlobKind;
  /** Its key among what waits. */
  plan: string;
  /** Its name, for the writer. */
  label: string;
  /** What is known of it from the last time. */
  known: Map<string, FolderState>;
  /** What the record says of it beside its files. */
  fields(): Promise<Partial<FolderState>>;
  /** The texts that the lead lists, in lower case. They belong to the folder even when their files are missing. */
  listed(): Promise<Set<string>>;
  emit(changed: string[]): void;
}

export const seriesKey = (id: string): string => `series:${id}`;

/** In the log, folders have no names. */
export const nameInLog = ({ owner, key }: SyncTarget): string => `${owner === 'bookId' ? 'book' : 'series'} ${key}`;

/** A book on this bookshelf. */
export interface BookHere extends BookLocation {
  id: string;
  title: string;
}

export function bookTarget(engine: Engine, book: BookHere): SyncTarget {
  const { id, title, dir, location } = book;
  return {
    key: id,
    owner: 'bookId',
    kind: 'b',
    blob: 'o',
    plan: id,
    label: title,
    known: engine.state.books,
    dir,
    lead: MANIFEST,
    synced: syncedPath,
    fields: async () => {
      const m = await readManifest(dir).catch(() => null);
      return { title: m ? textOf(m.title) : title, location };
    },
    listed: async () => {
      const m = await readManifest(dir);
      return new Set(allChapters(m).map(({ chapter }) => listedName(chapter.file)));
    },
    emit: (changed) => tellBookChanges(engine.deps, id, dir, changed),
  };
}

export interface SeriesHere {
  dir: string;
  series: SeriesManifest;
}

export function seriesTarget(engine: Engine, { dir, series: { id, name } }: SeriesHere): SyncTarget {
  return {
    key: id,
    owner: 'seriesId',
    kind: 's',
    blob: 'c',
    plan: seriesKey(id),
    label: name,
    known: engine.state.series,
    dir,
    lead: SERIES_FILE,
    synced: isSeriesPath,
    fields: async () => {
      const now = await readSeriesDir(dir);
      return { name: now.name, books: now.books.map((book) => book.id) };
    },
    listed: async () => new Set(),
    emit: (changed) => {
      if (changed.length) tellSeriesChanges(engine.deps, id, changed);
    },
  };
}

/** Ends the sync of a folder whose other files are done: the writer has to know that some are in no cloud. */
export function cannotRead({ label }: SyncTarget, rels: Iterable<string>): SyncError {
  const [first, ...others] = rels;
  const what = others.length ? `${others.length + 1} files of “${label}”` : `“${first}” of “${label}”`;
  return new SyncError('UNREAD', `${what} cannot be read right now, and will sync once that is possible.`);
}

export const pathIn = ({ dir }: SyncTarget, rel: string): string => join(dir, rel);
