import { basename } from 'node:path';
import type { Manifest } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import type { SetBook, SettingsPatch } from '../../../shared/characters/answers.ts';
import { cleanSettings } from '../../../shared/characters/set.ts';
import type { SeriesManifest, SetScope, SetSettings } from '../../../shared/characters/types.ts';
import type { BookLocation } from '../../library/bookshelf.ts';
import { _changeBook } from '../../library/record/changeBook.ts';
import { decodeOptions, readManifest } from '../../library/record/manifest.ts';
import { undisturbed } from '../../library/trackedWrites.ts';
import { LibraryError } from '../../libraryError.ts';
import type { DecodeOptions } from '../../textFile/index.ts';
import { hasOwnSet } from './entryFiles.ts';
import type { Reach, Turn } from './reach.ts';
import {
  allSeries,
  checkAllRead,
  locateSeries,
  readSeriesDir,
  type SeriesFolder,
  sharesCharacters,
  writeSeriesFile,
} from './seriesFiles.ts';

/** What a scope stands for at the moment it is asked for. */
export interface ResolvedSet {
  scope: SetScope;
  dir: string;
  name: string;
  settings: SetSettings;
  /** How text files of the set are read when they are not UTF-8. */
  decode?: DecodeOptions;
  bookList: SetBook[];
  /** The titles that a book section may name, in reading order; former titles last. */
  books: string[];
}

const numberOf = ({ seriesNumber }: Manifest): string => textOf(seriesNumber);

/** A series' books as they are on this bookshelf now; `own` asks which still have a cast of their own. */
export async function liveBooks(reach: Reach, series: SeriesManifest, { own = false } = {}): Promise<SetBook[]> {
  const { index } = reach.shelf;
  const unknown = series.books.find(({ id }) => !index.has(id));
  if (unknown) await reach.locate(unknown.id).catch(() => {}); // one scan of the bookshelf serves them all
  return Promise.all(
    series.books.map(async ({ id, title }): Promise<SetBook> => {
      const away = { id, title, present: false, number: '' };
      if (!reach.shelf.index.has(id)) return away;
      try {
        const { dir, location } = await reach.locate(id);
        const m = await readManifest(dir);
        const pending = own && { pendingMerge: await hasOwnSet(dir).catch(() => true) };
        return { id, title: textOf(m.title), present: true, location, number: numberOf(m), ...pending };
      } catch {
        return away;
      }
    }),
  );
}

export interface BookSeries extends SeriesFolder {
  bookDir: string;
  manifest: Manifest;
}

/** A book's folder with its record, and the series that lists it. */
async function bookAndSeries(
  reach: Reach,
  bookId: string,
): Promise<BookLocation & { m: Manifest; found: SeriesFolder | undefined }> {
  const book = await reach.locate(bookId);
  const m = await readManifest(book.dir);
  const all = await allSeries(reach.shelf);
  const listing = all.filter((one): one is SeriesFolder => one.series?.books.some(({ id }) => id === bookId) ?? false);
  const own = listing.find(({ series }) => series.id === m.seriesId);
  const found = own ?? listing.sort((a, b) => a.series.id.localeCompare(b.series.id))[0];
  // To take the book out of a series that cannot be read right now would split its cast.
  if (!own && m.seriesId && !all.some(({ series }) => series?.id === m.seriesId)) checkAllRead(all);
  return { ...book, m, found };
}

/** The series that lists a book, or null. */
export async function seriesOfBook(reach: Reach, bookId: string): Promise<BookSeries | null> {
  const { dir, m, found } = await bookAndSeries(reach, bookId);
  return found ? { ...found, bookDir: dir, manifest: m } : null;
}

/**
 * The set that a book uses. The book's record follows `series.json`: title pages would name no series, or name it as it was
 * called before, when joining it, leaving it or renaming it was cut short.
 */
export async function doScopeForBook(turn: Turn, bookId: string): Promise<SetScope> {
  const { dir, m, found } = await bookAndSeries(turn, bookId);
  const seriesId = found?.series.id;
  const isRight = (m.seriesId || undefined) === seriesId && (!found || textOf(m.series) === found.series.name);
  if (!isRight)
    await _changeBook(
      turn.shelf,
      turn.token,
      bookId,
      (record) => ({ ...withSeries(record, seriesId), ...(found && { series: found.series.name }) }),
      { touch: false, isRepair: true },
    );
  const isShared = found && (await sharesCharacters(found.dir, found.series)) && !(await hasOwnSet(dir));
  return isShared ? { kind: 'series', id: found.series.id } : { kind: 'book', id: bookId };
}

/** A record that points at a series, or at none. */
export function withSeries(m: Manifest, seriesId: string | undefined): Manifest {
  const { seriesId: _old, ...rest } = m;
  return (seriesId ? { ...m, seriesId } : rest) as Manifest;
}

/** A series has no language of its own: its first book tells in which code page older files are. */
async function decodeOptionsOf(reach: Reach, bookList: SetBook[]): Promise<DecodeOptions | undefined> {
  const book = bookList.find(({ present }) => present);
  return book && reach.locate(book.id).then(async ({ dir }) => decodeOptions(await readManifest(dir)));
}

export async function resolve(reach: Reach, scope: SetScope | null | undefined): Promise<ResolvedSet> {
  if (scope?.kind === 'series') {
    const { dir, series } = await locateSeries(reach.shelf, scope.id);
    const bookList = await liveBooks(reach, series);
    const books = [...bookList.map(({ title }) => title), ...series.formerTitles];
    const decode = await decodeOptionsOf(reach, bookList);
    return { scope, dir, name: series.name, settings: cleanSettings(series), decode, bookList, books };
  }
  if (scope?.kind !== 'book') throw new LibraryError('BAD_SCOPE', 'That is not a book or a series.');
  const { dir, location } = await reach.locate(scope.id);
  const m = await readManifest(dir);
  const title = textOf(m.title) || basename(dir);
  return {
    scope,
    dir,
    name: title,
    settings: cleanSettings(m.characterSet),
    decode: decodeOptions(m),
    bookList: [{ id: scope.id, title, present: true, location, number: '' }],
    books: [title],
  };
}

/** Changes a series' record from a fresh reading, and again when another program writes it at the same moment. */
export const changeSeries = (
  turn: Turn,
  dir: string,
  change: (series: SeriesManifest) => void,
): Promise<SeriesManifest> =>
  undisturbed(async () => {
    const series = await readSeriesDir(dir);
    change(series);
    await writeSeriesFile(turn, dir, series);
    return series;
  });

const patched = (settings: SetSettings, { profiles, portraitStyle, ignoredNames }: SettingsPatch): SetSettings =>
  cleanSettings({
    profiles: { ...settings.profiles, ...profiles },
    portraitStyle: { ...settings.portraitStyle, ...portraitStyle },
    ignoredNames: ignoredNames ?? settings.ignoredNames,
  });

export async function doUpdateSettings(turn: Turn, scope: SetScope, patch: SettingsPatch): Promise<SetSettings> {
  if (scope.kind === 'series') {
    const { dir } = await locateSeries(turn.shelf, scope.id);
    return cleanSettings(await changeSeries(turn, dir, (series) => Object.assign(series, patched(series, patch))));
  }
  const changed = await _changeBook(
    turn.shelf,
    turn.token,
    scope.id,
    (m) => ({ ...m, characterSet: patched(cleanSettings(m.characterSet), patch) }) as Manifest,
    { touch: false },
  );
  return cleanSettings(changed.characterSet);
}
