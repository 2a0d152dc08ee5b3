import { mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { MANIFEST } from '../../../shared/book/record.ts';
import { textOf } from '../../../shared/book/values.ts';
import { isSeriesPath, SERIES_FILE } from '../../../shared/characters/set.ts';
import { allSeries, seriesRoot } from '../../characters/core/seriesFiles.ts';
import { exists, makeFolder, move, readWhole } from '../../disk.ts';
import { folderNameFor } from '../../library/index.ts';
import { hiddenBeside, removeFolder, unwatched } from '../../library/moveFolder.ts';
import { uniqueTarget } from '../../library/names.ts';
import { requireShelf } from '../../library/shelfFolder.ts';
import { sha1 } from '../../sha1.ts';
import type { Engine } from '../engine.ts';
import { isMarkdown, placeOf, syncedPath } from '../files/paths.ts';
import { type Files, hashesOf } from '../files/scan.ts';
import { ignoresCase, settleSpelling } from '../files/spelling.ts';
import { type BlobKind, getBlobTo } from '../library/blobs.ts';
import { bookIdsOf, filesOf, type ListedRecord, writesOf } from '../library/records.ts';
import { mapToEnd } from '../mapToEnd.ts';
import { bookMoved, fileMoved, showTitle } from '../pass/gauge.ts';
import { saveBase } from '../state/mergeBases.ts';
import type { FolderState, KnownHash } from '../state/syncState.ts';
import { tellSeriesChanges } from './events.ts';
import { MERGED } from './mergeFile.ts';
import { notePast } from './past.ts';
import { requireRoom } from './room.ts';
import type { Outcome } from './syncFiles.ts';
import { seriesKey } from './target.ts';

/** A folder that exists only in the cloud so far. */
interface Arrival {
  key: string;
  plan: string;
  label: string;
  blob: BlobKind;
  parent: string;
  lead: string;
  synced(rel: string): boolean;
  known: Map<string, FolderState>;
  fields: Partial<FolderState>;
  /** Whether it has come here in another way, by now. */
  isHere(): Promise<boolean>;
  /** Its folder has appeared. */
  tell(dir: string, rels: string[]): void;
}

/** Brings a book here whole. */
export function downloadBook(engine: Engine, bookId: string, record: ListedRecord): Promise<Outcome> {
  const { library, send } = engine.deps;
  const title = textOf(record.payload.title);
  const location = record.payload.location === 'archive' ? 'archive' : 'active';
  return arrive(engine, record, {
    key: bookId,
    plan: bookId,
    label: title || 'Book',
    blob: 'o',
    parent: location === 'archive' ? library.archiveRoot() : library.root(),
    lead: MANIFEST,
    synced: syncedPath,
    known: engine.state.books,
    fields: { title, location },
    isHere: async () => {
      const book = library.index.get(bookId);
      return book !== undefined && exists(join(book.dir, MANIFEST));
    },
    tell(dir) {
      library.index.set(bookId, { dir, location });
      send('library:changed', {});
    },
  });
}

export function downloadSeries(engine: Engine, seriesId: string, record: ListedRecord): Promise<Outcome> {
  const { library } = engine.deps;
  const name = textOf(record.payload.name);
  return arrive(engine, record, {
    key: seriesId,
    plan: seriesKey(seriesId),
    label: name || 'Series',
    blob: 'c',
    parent: seriesRoot(library),
    lead: SERIES_FILE,
    synced: isSeriesPath,
    known: engine.state.series,
    fields: { name, books: bookIdsOf(record) },
    isHere: async () => (await allSeries(library)).some(({ series }) => series?.id === seriesId),
    tell: (_dir, rels) => tellSeriesChanges(engine.deps, seriesId, rels),
  });
}

/**
 * Fills a hidden folder, and shows it when every file has come: nobody ever finds half a book, or chapters without their
 * record, which would be taken in as a new one.
 */
async function arrive(engine: Engine, record: ListedRecord, arrival: Arrival): Promise<Outcome> {
  const { library } = engine.deps;
  const { key, plan, label, parent, lead, known, fields } = arrival;
  showTitle(engine, plan, label);
  await requireShelf(library); // it may have been moved since the pass began, and is not begun anew in its old place
  if (parent !== library.root()) await makeFolder(parent);
  const sizes = [...filesOf(record).values()].map(({ s }) => s);
  await requireRoom(parent, label, sizes);
  const hidden = hiddenBeside(join(parent, sha1(key).slice(0, 10)), 'download');
  await removeFolder(hidden);
  try {
    await mkdir(hidden);
    const files = await filesFor(hidden, record, arrival);
    if (!files.has(lead)) return 'deferred';
    const hashes = await fill(engine, hidden, files, arrival);
    const dir = await library.serial(async () => {
      if (await arrival.isHere()) return null;
      const target = await uniqueTarget(parent, folderNameFor(label));
      await unwatched(library, () => move(hidden, target));
      arrival.tell(target, [...files.keys()]);
      return target;
    });
    if (!dir) return 'deferred';
    for (const [rel, hash] of hashes) engine.state.hashes.set(join(dir, rel), hash);
    for (const rel of MERGED)
      if (files.has(rel)) await saveBase(engine.stateDir, key, rel, await readWhole(join(dir, rel)));
    const base = hashesOf(files);
    known.set(key, {
      ...fields,
      base,
      arrived: Object.fromEntries(Object.entries(base).filter(([rel]) => isMarkdown(rel))),
      recordId: record.id,
      recordVersion: record.version,
      writes: writesOf(record),
      times: await notePast(engine.state, { key, dir }, base, new Map()),
      folder: basename(dir),
    });
    bookMoved(engine, plan);
    return undefined;
  } finally {
    if (await exists(hidden)) await removeFolder(hidden);
  }
}

/** The files of a record that the disk below a folder can hold. */
async function filesFor(hidden: string, record: ListedRecord, { synced }: Arrival): Promise<Files> {
  const files = new Map([...filesOf(record)].filter(([rel]) => synced(rel) && placeOf(hidden, rel)));
  const { leftOut } = settleSpelling([], [], files.keys());
  if (leftOut.size && (await ignoresCase(hidden))) for (const rel of leftOut) files.delete(rel);
  return files;
}

async function fill(
  engine: Engine,
  hidden: string,
  files: Files,
  { blob, label }: Arrival,
): Promise<Map<string, KnownHash>> {
  const folders = new Set([...files.keys()].map((rel) => dirname(join(hidden, rel))));
  for (const folder of folders) await makeFolder(folder);
  const hashes = await mapToEnd([...files], 8, async ([rel, { h, s }]): Promise<[string, KnownHash]> => {
    const known = await getBlobTo(engine, h, blob, s, join(hidden, rel));
    fileMoved(engine, s, label);
    return [rel, known];
  });
  return new Map(hashes);
}
