import { textOf } from '../../../shared/book/values.ts';
import { sentenceOf } from '../../fileRefusal.ts';
import { codeOf, messageOf } from '../../libraryError.ts';
import { type DriveFile, isGone } from '../drive.ts';
import type { Engine } from '../engine.ts';
import { scanFolder } from '../files/scan.ts';
import { isDeletedHere } from '../folders/deletions.ts';
import { clearIncoming } from '../folders/incoming.ts';
import { commonWithStranger, hasStrangeWrite } from '../folders/lineage.ts';
import { syncBook } from '../folders/syncBook.ts';
import type { Outcome } from '../folders/syncFiles.ts';
import { syncSeries } from '../folders/syncSeries.ts';
import { seriesKey } from '../folders/target.ts';
import {
  bookIdsOf,
  KEYS,
  libraryGone,
  listLibrary,
  namesOf,
  RECORD_KINDS,
  type Records,
  readKeys,
  readRecords,
} from '../library/records.ts';
import { mapToEnd } from '../mapToEnd.ts';
import { requireNoOtherShelf } from '../otherShelf.ts';
import { dropBases } from '../state/syncState.ts';
import { endsPass } from '../syncError.ts';
import { collectGarbage, GC_EVERY_MS } from './cleanUp.ts';
import { syncFonts } from './fonts.ts';
import { type FolderToCount, startGauge } from './gauge.ts';
import { writePresence } from './presence.ts';
import { lookAtBook, lookAtShelf, type ShelfNow, targetsOn } from './shelfNow.ts';
import { removeSpares } from './spares.ts';
import type { SyncOptions } from './sync.ts';

/** One run over the bookshelf, or over one book or series. Gives what to tell the writer; empty when all went well. */
export async function runSync(engine: Engine, { only, exit = false }: SyncOptions): Promise<string> {
  const { state, deps } = engine;
  if (state.deleted.length || state.deletedSeries.length) await noteTakenBack(engine);
  engine.transfers.recover();
  const isFull = only === undefined && !exit;
  // For one book, or in the last seconds of the program, what was there before is not listed again.
  const before = isFull ? undefined : engine.listing;
  const all = await listLibrary(engine, before && RECORD_KINDS);
  const files = namesOf(all);
  await addOverlooked(engine, files);
  const contents = [...(before?.ids ?? [])].filter(([name]) => /^[oc]_/.test(name));
  const listed = [...files].map(([name, { id }]) => [name, id] as const);
  engine.listing = {
    ids: new Map([...contents, ...listed]),
    damaged: new Set(),
    damagedBefore: engine.listing?.damaged,
    isOld: before !== undefined,
  };
  const keys = files.get(KEYS);
  if (!keys) throw libraryGone();
  const { libraryId } = await readKeys(engine, keys);
  if (!state.libraryId && libraryId === engine.settings.libraryId) {
    // The bookshelf has got another place, or what this computer remembered of its sync was lost.
    await requireNoOtherShelf(engine, libraryId);
    state.libraryId = libraryId;
  }
  if (libraryId !== state.libraryId) throw libraryGone();
  const records = await readRecords(engine, files);

  const root = deps.library.root();
  if (state.root !== root) {
    state.books.clear();
    state.series.clear();
    await dropBases(engine.stateDir);
    state.root = root;
  }
  await settleWhoWrote(engine, records);
  const bookId = only?.startsWith(seriesKey('')) ? undefined : only;
  const shelf = (bookId !== undefined && (await lookAtBook(engine, bookId))) || (await lookAtShelf(engine));
  if (only === undefined) engine.brokenFolders = shelf.problem;
  if (isFull) await countFiles(engine, shelf, records, files.size);

  await clearIncoming(engine); // of a pass that was cut off
  const problems = [shelf.problem || engine.brokenFolders];
  const kind = { exit, full: isFull };
  const syncSome = (what: 'book' | 'series', ids: Iterable<string>, work: (id: string) => Promise<Outcome>) =>
    mapToEnd([...ids], FOLDERS, async (id) => {
      if (engine.isDisposed) return;
      const problem = await syncOne(engine, what === 'book' ? id : seriesKey(id), `${what} ${id}`, () => work(id));
      if (problem) problems.push(problem);
    });
  // A series' record says which books are in it: it comes first.
  await syncSome('series', seriesOfPass(engine, only, shelf, records), (id) =>
    syncSeries(engine, id, shelf.series.get(id), records.series.get(id), kind),
  );
  await syncSome('book', booksOfPass(engine, only, shelf, records), (id) =>
    syncBook(engine, id, shelf.books.get(id), records.books.get(id), kind),
  );

  if (only === undefined && !engine.isDisposed) engine.dirty.delete('library');
  if (isFull && !engine.isDisposed) await finishFull(engine, all, files);
  await clearIncoming(engine);
  state.lastSync = new Date().toISOString();
  await engine.save();
  if (state.conflicts.length) deps.send('cloud:conflicts', state.conflicts.length);
  return problems.findLast(Boolean) ?? '';
}

/** What is here again is not deleted. Nobody needs a connection to see that, and weeks may pass without one. */
async function noteTakenBack(engine: Engine): Promise<void> {
  const { state } = engine;
  const before = new Set([...state.deleted, ...state.deletedSeries]); // the writer may delete more meanwhile
  const { books, series, unreadable } = await lookAtShelf(engine);
  const isHere = (id: string) => books.has(id) || series.has(id) || unreadable.has(id);
  const isDeleted = (id: string) => !before.has(id) || !isHere(id);
  state.deleted = state.deleted.filter(isDeleted);
  state.deletedSeries = state.deletedSeries.filter(isDeleted);
}

/**
 * Who finds writes under its own id that it did not make takes another id, and they count as another computer's. What was
 * to be deleted may be older than they are, and a choice between two texts may still wait.
 */
async function settleWhoWrote(engine: Engine, { books, series }: Records): Promise<void> {
  const { state } = engine;
  const { deviceId } = state;
  const settle = (records: Records['books'], known: typeof state.books, deleted: string[]): string[] => {
    const strange = new Map([...records].filter(([id, record]) => hasStrangeWrite(engine, known.get(id), record)));
    isStrange ||= strange.size > 0;
    for (const [id, record] of strange) {
      const folder = known.get(id);
      const base = folder && commonWithStranger(folder, record, deviceId);
      if (base) known.set(id, { ...folder, base, pastUntil: Date.parse(textOf(record.payload.updated)) || 0 });
    }
    return deleted.filter((id) => !strange.has(id));
  };
  let isStrange = false;
  state.deleted = settle(books, state.books, state.deleted);
  state.deletedSeries = settle(series, state.series, state.deletedSeries);
  if (!isStrange) return;
  await engine.takeNewId();
  engine.log('another computer has written in the name of this one, or its disk was restored: it has a new id');
}

/** A list may come late. A file that was there before counts as gone only when Drive says so itself. */
async function addOverlooked({ drive, state }: Engine, files: Map<string, DriveFile>): Promise<void> {
  const counts = (name: string, id: string) => {
    const listed = files.get(name);
    return listed !== undefined && listed.id <= id;
  };
  // Of the fonts, only a full list tells; they wait for it.
  const overlooked = [...state.records].filter(([name, { id }]) => !name.startsWith('f_') && !counts(name, id));
  await mapToEnd(overlooked, 8, async ([name, { id }]) => {
    const file = await drive.meta(id).catch((error) => {
      if (!isGone(error)) throw error;
      return null;
    });
    if (file) files.set(name, file);
    else state.records.delete(name);
  });
}

function booksOfPass({ state }: Engine, only: string | undefined, shelf: ShelfNow, records: Records): Set<string> {
  if (only?.startsWith(seriesKey(''))) return new Set();
  const ids = only === undefined ? [...shelf.books.keys(), ...records.books.keys(), ...state.deleted] : [only];
  return new Set(ids.filter((id) => !shelf.unreadable.has(id)));
}

/** A book takes its series with it. */
function seriesOfPass({ state }: Engine, only: string | undefined, shelf: ShelfNow, records: Records): Set<string> {
  const ids = () => {
    if (only === undefined) return [...shelf.series.keys(), ...records.series.keys(), ...state.deletedSeries];
    if (only.startsWith(seriesKey(''))) return [only.slice(seriesKey('').length)];
    const here = [...shelf.series].filter(([, { series }]) => series.books.some(({ id }) => id === only));
    const there = [...records.series].filter(([, record]) => bookIdsOf(record).includes(only));
    return [...here, ...there].map(([id]) => id);
  };
  return new Set(ids().filter((id) => !shelf.unreadable.has(id)));
}

/** Folders that sync at once: while one waits for its last file, the next ones begin. */
const FOLDERS = 3;

/** Syncs one folder. What is changed from now on waits again, and so does a folder that failed. Gives the problem. */
async function syncOne(engine: Engine, key: string, name: string, work: () => Promise<Outcome>): Promise<string> {
  engine.dirty.delete(key);
  try {
    if ((await work()) === 'deferred') engine.dirty.add(key);
    return '';
  } catch (error) {
    engine.dirty.add(key);
    if (endsPass(error)) throw error;
    engine.log(`${name}: ${codeOf(error) || 'error'}: ${messageOf(error)}`);
    return sentenceOf(error);
  }
}

async function countFiles(engine: Engine, shelf: ShelfNow, records: Records, cloudFiles: number): Promise<void> {
  const here = await mapToEnd(targetsOn(engine, shelf), 4, async (target): Promise<FolderToCount> => {
    const isInCloud = (target.owner === 'bookId' ? records.books : records.series).has(target.key);
    const files = (await scanFolder(engine.scanner, target, { read: isInCloud }))?.files ?? new Map();
    return { plan: target.plan, blob: target.blob, files, isDeletedHere: false };
  });
  const there: FolderToCount[] = [
    ...[...records.books]
      .filter(([id]) => !shelf.books.has(id))
      .map(([id, record]) => {
        const isDeleted = isDeletedHere(engine, { owner: 'bookId', key: id });
        return { plan: id, blob: 'o' as const, record, isDeletedHere: isDeleted };
      }),
    ...[...records.series]
      .filter(([id]) => !shelf.series.has(id))
      .map(([id, record]) => {
        const isDeleted = isDeletedHere(engine, { owner: 'seriesId', key: id });
        return { plan: seriesKey(id), blob: 'c' as const, record, isDeletedHere: isDeleted };
      }),
  ];
  const { up, down } = startGauge(engine, [...here, ...there]);
  const counts = `${shelf.books.size} books here, ${records.books.size} in the cloud, ${cloudFiles} cloud files`;
  engine.log(`sync: ${counts}; to upload ${up} files, to download ${down}`);
}

/** What a pass over everything does besides. None of it can fail the pass. */
async function finishFull(engine: Engine, all: DriveFile[], files: Map<string, DriveFile>): Promise<void> {
  engine.dirty.delete('fonts');
  await syncFonts(engine, files).catch((error) => {
    engine.dirty.add('fonts');
    console.warn('[cloud] fonts', messageOf(error));
  });
  await writePresence(engine, files).catch(() => {});
  await removeSpares(engine, all, files).catch(() => {});
  if (Date.now() - engine.state.lastGc > GC_EVERY_MS) await collectGarbage(engine).catch(() => {});
}
