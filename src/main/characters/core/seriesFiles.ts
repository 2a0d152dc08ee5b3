import { createHash } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { normalizeSeries, SERIES_FILE, SERIES_ROOT } from '../../../shared/characters/set.ts';
import type { SeriesManifest } from '../../../shared/characters/types.ts';
import type { Bookshelf } from '../../library/bookshelf.ts';
import { isMissing } from '../../library/disk.ts';
import { writeFileTracked } from '../../library/trackedWrites.ts';
import { LibraryError } from '../../libraryError.ts';
import { decodeText } from '../../textFile/index.ts';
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

/** What the file held when a record was read from it: a change made meanwhile is never written over. */
const bytesOf = new WeakMap<SeriesManifest, Uint8Array>();

export async function readSeriesDir(dir: string): Promise<SeriesManifest> {
  const folder = basename(dir);
  const bytes = await readFile(join(dir, SERIES_FILE));
  let raw: unknown;
  try {
    raw = JSON.parse(decodeText(bytes).text.replace(/^\uFEFF/, ''));
  } catch (error) {
    throw new LibraryError('BAD_SERIES', `series.json in "${folder}" is not valid JSON: ${(error as Error).message}`);
  }
  const id = createHash('sha1').update(folder).digest('hex').slice(0, 10);
  const series = normalizeSeries(raw, { id, name: folder });
  bytesOf.set(series, bytes);
  return series;
}

/** Every series folder of the bookshelf, also those whose record cannot be read. */
export async function allSeries(shelf: Bookshelf): Promise<(SeriesFolder | BrokenSeries)[]> {
  const root = seriesRoot(shelf);
  const entries = await readdir(root, { withFileTypes: true }).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  const folders = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'));
  const read = folders.map(async ({ name }): Promise<SeriesFolder | BrokenSeries | null> => {
    const dir = join(root, name);
    try {
      return { dir, series: await readSeriesDir(dir) };
    } catch (error) {
      return isMissing(error) ? null : { dir, broken: (error as Error).message };
    }
  });
  return (await Promise.all(read)).filter((found) => found !== null);
}

export async function locateSeries(shelf: Bookshelf, id: string): Promise<SeriesFolder> {
  const found = (await allSeries(shelf)).find(({ series }) => series?.id === id);
  if (!found?.series) throw new LibraryError('NOT_FOUND', 'That series was not found on this bookshelf.');
  return found;
}

/** A record from before sharing was a choice shares when its folder holds a cast. */
export const sharesCharacters = async (dir: string, { sharedCharacters }: SeriesManifest): Promise<boolean> =>
  typeof sharedCharacters === 'boolean' ? sharedCharacters : hasOwnSet(dir);

/** Stores a series' record, stamped and with its sharing settled; fails when another program changed it meanwhile. */
export async function writeSeriesFile({ shelf }: Turn, dir: string, series: SeriesManifest): Promise<void> {
  if (typeof series.sharedCharacters !== 'boolean') series.sharedCharacters = await sharesCharacters(dir, series);
  series.modified = new Date().toISOString();
  const content = Buffer.from(`${JSON.stringify(series, null, 2)}\n`);
  await writeFileTracked(shelf, join(dir, SERIES_FILE), content, { read: bytesOf.get(series) ?? null });
  bytesOf.set(series, content);
}
