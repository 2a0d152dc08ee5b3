import { mkdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { newId } from '../../../shared/book/record.ts';
import { cleanNumbering } from '../../../shared/book/series.ts';
import type { SeriesNumbering } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import type { NewSeriesSettings, SeriesPageChange, SharedParts } from '../../../shared/characters/answers.ts';
import { nameKey } from '../../../shared/characters/entry.ts';
import { cleanSettings, normalizeSeries } from '../../../shared/characters/set.ts';
import type { SeriesManifest } from '../../../shared/characters/types.ts';
import { cleanSeriesPage } from '../../../shared/export/seriesPage.ts';
import { makeFolder, reasonOf } from '../../disk.ts';
import type { Bookshelf } from '../../library/bookshelf.ts';
import { _readBook } from '../../library/locate.ts';
import { appearWhole, carryKnown, hiddenBeside, moveDir, unwatched } from '../../library/moveFolder.ts';
import { folderNameFor, isSameName, uniqueTarget } from '../../library/names.ts';
import { _changeBook } from '../../library/record/changeBook.ts';
import { requireShelf } from '../../library/shelfFolder.ts';
import { moveDictionary } from '../../library/sideFiles/index.ts';
import { trashChapterFile } from '../../library/trash.ts';
import { LibraryError } from '../../libraryError.ts';
import { hasOwnSet } from '../core/entryFiles.ts';
import type { Turn } from '../core/reach.ts';
import { changeSeries, withSeries } from '../core/scopes.ts';
import { allSeries, locateSeries, seriesRoot, sharesCharacters, writeSeriesFile } from '../core/seriesFiles.ts';
import { dropPrompts } from '../promptFiles.ts';

/** The name as it is stored, when no other series has it. */
async function freeName(shelf: Bookshelf, value: unknown, ownId?: string): Promise<string> {
  const name = textOf(value).trim();
  if (!name) throw new LibraryError('NO_NAME', 'A series needs a name.');
  const others = (await allSeries(shelf)).filter(({ series }) => series && series.id !== ownId);
  if (others.some(({ series }) => nameKey(series?.name) === nameKey(name)))
    throw new LibraryError('EXISTS', `A series named "${name}" already exists.`);
  return name;
}

export async function doCreateSeries(
  turn: Turn,
  wanted: string,
  settings: NewSeriesSettings = {},
): Promise<SeriesManifest> {
  const name = await freeName(turn.shelf, wanted);
  const root = seriesRoot(turn.shelf);
  await requireShelf(turn.shelf);
  await makeFolder(root);
  const dir = await uniqueTarget(root, folderNameFor(name));
  const series = normalizeSeries({
    id: newId(),
    name,
    ...cleanSettings(settings),
    numbering: settings.numbering,
    sharedCharacters: settings.sharedCharacters === true,
    sharedDictionary: settings.sharedDictionary === true,
  });
  await appearWhole(dir, 'new', async (hidden) => {
    await mkdir(hidden);
    await writeSeriesFile(turn, hidden, series);
  });
  carryKnown(turn.shelf, hiddenBeside(dir, 'new'), dir);
  return series;
}

/** Lets a series' folder follow its name, and gives its path. */
async function moveSeriesFolder(shelf: Bookshelf, dir: string, name: string): Promise<string> {
  const wanted = folderNameFor(name);
  const current = basename(dir);
  // A number behind the name told two series apart and stays.
  if (isSameName(current, wanted) || isSameName(current.replace(/ \(\d+\)$/, ''), wanted)) return dir;
  const target = await uniqueTarget(seriesRoot(shelf), wanted);
  await moveDir(shelf, dir, target);
  return target;
}

/**
 * Renames a series, its folder, and the series line of its books. Each is written only where it differs, so a rename that
 * was cut short goes on when it is asked for again.
 */
export async function doRenameSeries(
  turn: Turn,
  id: string,
  wanted: string,
): Promise<{ series: SeriesManifest; failed: string[] }> {
  const found = await locateSeries(turn.shelf, id);
  const isNew = found.series.name !== textOf(wanted).trim();
  const name = isNew ? await freeName(turn.shelf, wanted, id) : found.series.name;
  const series = isNew
    ? await changeSeries(turn, found.dir, (record) => {
        record.name = name;
      })
    : found.series;
  await moveSeriesFolder(turn.shelf, found.dir, name);
  const failed: string[] = [];
  for (const book of series.books) {
    try {
      const { m } = await _readBook(turn.shelf, turn.token, book.id);
      if (textOf(m.series) !== name)
        await _changeBook(turn.shelf, turn.token, book.id, (record) => ({ ...record, series: name }));
    } catch {
      failed.push(book.title);
    }
  }
  return { series, failed };
}

/** Lets the folder follow a name that came from another computer. */
export async function doFollowSeriesName(turn: Turn, id: string): Promise<string> {
  const { dir, series } = await locateSeries(turn.shelf, id);
  return basename(await moveSeriesFolder(turn.shelf, dir, series.name));
}

/** Deletes a series with all it shares. Deleted on another computer, it lets go of the books that it lists here. */
export async function doDeleteSeries(turn: Turn, id: string, { fromSync = false } = {}): Promise<void> {
  const { dir, series } = await locateSeries(turn.shelf, id);
  if (series.books.length && !fromSync)
    throw new LibraryError(
      'NOT_EMPTY',
      'Take every book out of this series first: a series can be deleted only when no books are in it.',
    );
  await unwatched(turn.shelf, () => trashChapterFile(turn.shelf, seriesRoot(turn.shelf), basename(dir)));
  for (const book of series.books)
    await _changeBook(turn.shelf, turn.token, book.id, (m) => withSeries(m, undefined)).catch((error) =>
      console.error('[characters] could not take out of its series', book.id, reasonOf(error)),
    );
}

/** Turns sharing on; nothing turns it off again. */
export async function doShare(
  turn: Turn,
  id: string,
  { characters = false, dictionary = false }: SharedParts,
): Promise<{ series: SeriesManifest; books: string[] }> {
  const found = await locateSeries(turn.shelf, id);
  const withCast = characters && !(await sharesCharacters(found.dir, found.series));
  const withWords = dictionary && !found.series.sharedDictionary;
  if (!withCast && !withWords) return { series: found.series, books: [] };
  const series = await changeSeries(turn, found.dir, (record) => {
    if (withCast) record.sharedCharacters = true;
    if (withWords) record.sharedDictionary = true;
  });
  const books: string[] = [];
  for (const { id: bookId } of series.books) {
    const book = await turn.locate(bookId).catch(() => null);
    if (!book) continue; // its words move when it is back and its spelling choices change
    if (withCast && !(await hasOwnSet(book.dir))) await dropPrompts(book.dir);
    if (withWords && (await moveDictionary(turn.shelf, turn.token, book.dir, found.dir))) books.push(bookId);
  }
  return { series, books };
}

const changeById = async (turn: Turn, id: string, change: (series: SeriesManifest) => void): Promise<SeriesManifest> =>
  changeSeries(turn, (await locateSeries(turn.shelf, id)).dir, change);

export const doSetNumbering = (turn: Turn, id: string, numbering: Partial<SeriesNumbering>): Promise<SeriesManifest> =>
  changeById(turn, id, (series) => {
    series.numbering = cleanNumbering({ ...series.numbering, ...numbering });
  });

export const doSetSeriesPage = (turn: Turn, id: string, page: SeriesPageChange): Promise<SeriesManifest> =>
  changeById(turn, id, (series) => {
    series.seriesPage = cleanSeriesPage({ ...cleanSeriesPage(series.seriesPage), ...page });
  });

export const doSetBookOrder = (turn: Turn, id: string, ids: string[]): Promise<SeriesManifest> =>
  changeById(turn, id, (series) => {
    const places = new Map(ids.map((bookId, at) => [bookId, at]));
    if (ids.length !== series.books.length || series.books.some((book) => !places.has(book.id)))
      throw new LibraryError('BAD_ORDER', 'The order must list every book of the series once.');
    series.books = series.books.toSorted((a, b) => places.get(a.id)! - places.get(b.id)!);
  });
