import { seriesNumberFault } from '../../../shared/book/series.ts';
import { textOf } from '../../../shared/book/values.ts';
import type { SeriesPlace } from '../../../shared/characters/answers.ts';
import { nameKey } from '../../../shared/characters/entry.ts';
import type { SeriesManifest } from '../../../shared/characters/types.ts';
import { _readBook } from '../../library/locate.ts';
import { _changeBook } from '../../library/record/changeBook.ts';
import { readManifest } from '../../library/record/manifest.ts';
import { moveDictionary } from '../../library/sideFiles/index.ts';
import { LibraryError } from '../../libraryError.ts';
import { hasOwnSet } from '../core/entryFiles.ts';
import type { Turn } from '../core/reach.ts';
import { type BookSeries, changeSeries, seriesOfBook, withSeries } from '../core/scopes.ts';
import { locateSeries, sharesCharacters } from '../core/seriesFiles.ts';
import { dropPrompts } from '../promptFiles.ts';

/** A book's number in its series as it is stored; the empty text for a book without one. */
function cleanNumber(value: unknown): string {
  const number = textOf(value).trim();
  const fault = seriesNumberFault(number);
  if (fault) throw new LibraryError('BAD_NUMBER', fault);
  return number;
}

export interface AddOptions extends SeriesPlace {
  /** The book's own cast has just been merged into the series. */
  merged?: boolean;
}

/** Makes sure, before anything is written, that a book can join a series with the number it is to have there. */
export async function checkJoining(
  turn: Turn,
  bookId: string,
  seriesId: string,
  { number }: SeriesPlace,
): Promise<{ current: BookSeries | null; seriesNumber: string | undefined }> {
  const current = await seriesOfBook(turn, bookId);
  if (current && current.series.id !== seriesId)
    throw new LibraryError('IN_SERIES', 'This book is already in a series. Take it out of that series first.');
  return { current, seriesNumber: number === undefined ? undefined : cleanNumber(number) };
}

/** Puts a book into a series; for a book that is in it already, puts the book's record right. */
export async function doAddBookToSeries(
  turn: Turn,
  bookId: string,
  seriesId: string,
  { merged = false, ...place }: AddOptions = {},
): Promise<SeriesManifest> {
  const { current, seriesNumber } = await checkJoining(turn, bookId, seriesId, place);
  const found = current ?? (await locateSeries(turn.shelf, seriesId));
  const { dir } = await turn.locate(bookId);
  const isShared = await sharesCharacters(found.dir, found.series);
  const hasOwn = isShared && (await hasOwnSet(dir));
  if (!current && hasOwn && !merged)
    throw new LibraryError(
      'NEEDS_MERGE',
      'This book has its own characters or notes, which have to be merged into the series.',
    );
  const series = current ? current.series : await listBook(turn, found.dir, bookId, dir, place.position);

  await changeLink(turn, bookId, { seriesId: series.id, series: series.name, seriesNumber });
  if (isShared && !hasOwn) await dropPrompts(dir);
  if (series.sharedDictionary) await moveDictionary(turn.shelf, turn.token, dir, found.dir);
  return series;
}

type BookLink = { seriesId: string | undefined; series: string; seriesNumber: string | undefined };

/** Puts a book's side of the link right, and writes its record only when something in it differs. */
async function changeLink({ shelf, token }: Turn, bookId: string, { seriesId, series, seriesNumber }: BookLink) {
  const { m } = await _readBook(shelf, token, bookId);
  const number = seriesNumber ?? textOf(m.seriesNumber);
  const isRight =
    textOf(m.seriesId) === (seriesId ?? '') && textOf(m.series) === series && textOf(m.seriesNumber) === number;
  if (isRight) return;
  await _changeBook(shelf, token, bookId, (record) => ({
    ...withSeries(record, seriesId),
    series,
    seriesNumber: number,
  }));
}

/** Adds a book to a series' list. A title that comes back is no former title any more. */
async function listBook(turn: Turn, seriesDir: string, bookId: string, bookDir: string, position?: number) {
  const title = textOf((await readManifest(bookDir)).title);
  return changeSeries(turn, seriesDir, (series) => {
    const { length } = series.books;
    const place = Number.isInteger(position) ? Math.min(Math.max(position!, 0), length) : length;
    series.books = series.books.toSpliced(place, 0, { id: bookId, title });
    series.formerTitles = series.formerTitles.filter((former) => nameKey(former) !== nameKey(title));
  });
}

export async function doSetBookNumber(turn: Turn, bookId: string, value: string): Promise<{ number: string }> {
  const found = await seriesOfBook(turn, bookId);
  if (!found) throw new LibraryError('NOT_IN_SERIES', 'This book is not in a series.');
  const number = cleanNumber(value);
  if (number !== textOf(found.manifest.seriesNumber))
    await _changeBook(turn.shelf, turn.token, bookId, (m) => ({ ...m, seriesNumber: number }));
  return { number };
}

/**
 * Takes a book out of its series, or of the one named. Its titles stay known to the series, so that the sections about it
 * stay valid. Null when no series lists the book. The series' list changes last: while it names the book, a removal that
 * was cut short can be asked for again.
 */
export async function doRemoveBookFromSeries(
  turn: Turn,
  bookId: string,
  seriesId = '',
): Promise<SeriesManifest | null> {
  const found = seriesId
    ? await locateSeries(turn.shelf, seriesId)
    : await seriesOfBook(turn, bookId).catch((error) => {
        if (error.code === 'NOT_FOUND') return null;
        throw error;
      });
  const listed = found?.series.books.find(({ id }) => id === bookId);
  if (!found || !listed) return null;
  const book = await turn.locate(bookId).catch(() => null);
  const live = book
    ? await readManifest(book.dir).then(
        (m) => textOf(m.title),
        () => '',
      )
    : '';
  // Two computers may have put it into two series: its record is about the other one then.
  const current = seriesId && book ? await seriesOfBook(turn, bookId).catch(() => null) : null;
  if (book && (!current || current.series.id === found.series.id)) {
    if (found.series.sharedDictionary) await moveDictionary(turn.shelf, turn.token, book.dir, found.dir);
    await changeLink(turn, bookId, { seriesId: undefined, series: '', seriesNumber: '' });
  }
  return changeSeries(turn, found.dir, (record) => {
    record.books = record.books.filter(({ id }) => id !== bookId);
    for (const title of [listed.title, live])
      if (title && !record.formerTitles.some((former) => nameKey(former) === nameKey(title)))
        record.formerTitles = [...record.formerTitles, title];
  });
}
