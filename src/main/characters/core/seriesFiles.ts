import { basename, join } from 'node:path';
import { readJson } from '../../../shared/book/json.ts';
import { isRecord, textOf } from '../../../shared/book/values.ts';
import { normalizeSeries, SERIES_FILE, SERIES_ROOT } from '../../../shared/characters/set.ts';
import type { SeriesManifest } from '../../../shared/characters/types.ts';
import { entriesIn, isMissing, readRecord, reasonOf, retry } from '../../disk.ts';
import type { Bookshelf } from '../../library/bookshelf.ts';
import { keepOriginalBytes, noteData, originalLabel } from '../../library/copies/index.ts';
import { folderNameFor, isSameName } from '../../library/names.ts';
import { contains } from '../../library/record/contains.ts';
import { writeFileTracked } from '../../library/trackedWrites.ts';
import { codeOf, LibraryError, messageOf } from '../../libraryError.ts';
import { sha1 } from '../../sha1.ts';
import { decodeText, isPlainUtf8 } from '../../textFile/index.ts';
import { hasOwnSet } from './entryFiles.ts';
import type { Turn } from './reach.ts';

export interface SeriesFolder {
  dir: string;
  series: SeriesManifest;
}

/** A series folder whose record cannot be read now, and why. Nothing is ever written to it. */
export interface BrokenSeries {
  dir: string;
  series?: undefined;
  broken: string;
}

export const seriesRoot = (shelf: Bookshelf): string => join(shelf.root(), SERIES_ROOT);

interface StoredSeries {
  /** What the file held when the record was read from it: a change made meanwhile is never written over. */
  bytes: Uint8Array;
  /** Names the file's format when the record does not hold all that it says. */
  lost?: string;
}
const storedOf = new WeakMap<SeriesManifest, StoredSeries>();

export async function readSeriesDir(dir: string): Promise<SeriesManifest> {
  const folder = basename(dir);
  const bytes = await retry(() => readRecord(join(dir, SERIES_FILE)), 3).catch((error) => {
    if (isMissing(error) || codeOf(error) === 'TOO_LARGE') throw error;
    throw new LibraryError(
      'UNREAD',
      `series.json in "${folder}" could not be read (${reasonOf(error)}). If another program has the file open, close it and try again.`,
    );
  });
  const decoded = decodeText(bytes);
  let raw: unknown;
  try {
    raw = readJson(decoded.text);
    if (!isRecord(raw)) throw new Error('it does not describe a series');
  } catch (error) {
    throw new LibraryError('BAD_SERIES', `series.json in "${folder}" is not valid JSON: ${messageOf(error)}`);
  }
  const id = sha1(folder).slice(0, 10);
  const series = normalizeSeries(raw, { id, name: folder });
  const isWhole = isPlainUtf8(decoded) && contains(series, raw);
  storedOf.set(series, { bytes, ...(!isWhole && { lost: originalLabel(decoded) }) });
  return series;
}

const missingRecord = (folder: string) =>
  `series.json in "${folder}" is missing, but the series' characters or notes are there. Put the file back, or move the folder away if you do not need them.`;

/** Every series of the bookshelf in its folder, also those whose record cannot be read. */
export async function allSeries(shelf: Bookshelf): Promise<(SeriesFolder | BrokenSeries)[]> {
  const root = seriesRoot(shelf);
  const folders = (await entriesIn(root)).filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'));
  const read = folders.map(async ({ name }): Promise<SeriesFolder | BrokenSeries | null> => {
    const dir = join(root, name);
    try {
      return { dir, series: await readSeriesDir(dir) };
    } catch (error) {
      if (!isMissing(error)) return { dir, broken: messageOf(error) };
      // A cast without a record is no leftover: its books would seem to have nobody.
      return (await hasOwnSet(dir).catch(() => true)) ? { dir, broken: missingRecord(name) } : null;
    }
  });
  const found = (await Promise.all(read)).filter((one) => one !== null);
  const originals = Map.groupBy(found, (one) => one.series?.id ?? one.dir);
  return found.filter((one) => one === originals.get(one.series?.id ?? one.dir)!.toSorted(byOrigin)[0]);
}

/** Puts the folder that bears its series' name before a copy of it, made by hand; the one in use before the others. */
function byOrigin(a: SeriesFolder | BrokenSeries, b: SeriesFolder | BrokenSeries): number {
  const bearsName = ({ dir, series }: typeof a) => Number(isSameName(basename(dir), folderNameFor(series?.name)));
  return bearsName(b) - bearsName(a) || textOf(b.series?.modified).localeCompare(textOf(a.series?.modified));
}

export async function locateSeries(shelf: Bookshelf, id: string): Promise<SeriesFolder> {
  const all = await allSeries(shelf);
  const found = all.find(({ series }) => series?.id === id);
  if (found?.series) return found;
  checkAllRead(all);
  throw new LibraryError('NOT_FOUND', 'That series was not found on this bookshelf.');
}

/** Before a series counts as gone: fails when one cannot be read right now, for that may be the one. */
export function checkAllRead(all: (SeriesFolder | BrokenSeries)[]): void {
  const unreadable = all.find((one) => one.series === undefined);
  if (unreadable) throw new LibraryError('BAD_SERIES', unreadable.broken);
}

/** A record from before sharing was a choice shares when its folder holds a cast. */
export const sharesCharacters = async (dir: string, { sharedCharacters }: SeriesManifest): Promise<boolean> =>
  typeof sharedCharacters === 'boolean' ? sharedCharacters : hasOwnSet(dir);

/** Stores a series' record, stamped and with its sharing settled; fails when another program changed it meanwhile. */
export async function writeSeriesFile({ shelf }: Turn, dir: string, series: SeriesManifest): Promise<void> {
  if (typeof series.sharedCharacters !== 'boolean') series.sharedCharacters = await sharesCharacters(dir, series);
  series.modified = new Date().toISOString();
  const stored = storedOf.get(series);
  if (stored?.lost !== undefined && !(await keepOriginalBytes(dir, SERIES_FILE, stored.bytes, stored.lost)))
    throw new LibraryError(
      'IO',
      'A copy of series.json as it was could not be kept in the .versions folder, so it was not changed.',
    );
  const bytes = Buffer.from(`${JSON.stringify(series, null, 2)}\n`);
  await writeFileTracked(shelf, join(dir, SERIES_FILE), bytes, { read: stored?.bytes ?? null });
  storedOf.set(series, { bytes });
  const dirIn = async (library: Bookshelf) => (await locateSeries(library, series.id)).dir;
  noteData(shelf, series.id, SERIES_FILE, bytes, { before: stored?.bytes ?? null, dirIn });
}
