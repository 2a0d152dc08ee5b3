import { basename, join } from 'node:path';
import { readJson } from '../../../shared/book/json.ts';
import { isRecord, textOf } from '../../../shared/book/values.ts';
import type { SeriesInfo, SuggestedSeries } from '../../../shared/characters/answers.ts';
import { nameKey } from '../../../shared/characters/entry.ts';
import { SERIES_SPELLING } from '../../../shared/characters/set.ts';
import { readRecord } from '../../disk.ts';
import { listBooks } from '../../library/bookCards.ts';
import type { Library } from '../../library/index.ts';
import { readManifest } from '../../library/record/manifest.ts';
import { decodeText } from '../../textFile/index.ts';
import { characterIds, hasNotes } from '../core/entryFiles.ts';
import { outside, type Reach } from '../core/reach.ts';
import { liveBooks, seriesOfBook } from '../core/scopes.ts';
import { allSeries, type SeriesFolder, sharesCharacters } from '../core/seriesFiles.ts';

/** The number of words in a series' shared dictionary; none when it cannot be read. */
async function seriesWords(dir: string): Promise<number> {
  try {
    const stored = readJson(decodeText(await readRecord(join(dir, SERIES_SPELLING))).text);
    return isRecord(stored) && Array.isArray(stored.dictionary) ? stored.dictionary.length : 0;
  } catch {
    return 0;
  }
}

async function seriesInfo(reach: Reach, { dir, series }: SeriesFolder): Promise<SeriesInfo> {
  const sharedCharacters = await sharesCharacters(dir, series);
  return {
    ...series,
    sharedCharacters,
    folder: basename(dir),
    books: await liveBooks(reach, series, { own: sharedCharacters }),
    shared: {
      characters: (await characterIds(dir)).length,
      notes: await hasNotes(dir).catch(() => true), // what cannot be read now would be deleted, too
      words: await seriesWords(dir),
    },
  };
}

/** Every series of the bookshelf with its books as they are now. */
export async function listSeries(library: Library): Promise<SeriesInfo[]> {
  const infos: SeriesInfo[] = [];
  for (const found of await allSeries(library))
    infos.push(
      found.series ? await seriesInfo(outside(library), found) : { folder: basename(found.dir), broken: found.broken },
    );
  return infos;
}

/** Series names that writers typed on books which no series lists yet. */
export async function suggestedSeries(library: Library): Promise<SuggestedSeries[]> {
  const all = await allSeries(library);
  const series = all.flatMap((found) => found.series ?? []);
  const isAllRead = series.length === all.length;
  const listed = new Set(series.flatMap(({ books }) => books.map(({ id }) => id)));
  const names = new Set(series.map(({ name }) => nameKey(name)));
  const groups = new Map<string, SuggestedSeries>();
  for (const book of (await listBooks(library)).active) {
    if (book.broken || listed.has(book.id)) continue;
    const m = await readManifest((await outside(library).locate(book.id)).dir).catch(() => null);
    const name = textOf(m?.series).trim();
    const key = nameKey(name);
    if (!m || !name || names.has(key) || (m.seriesId && !isAllRead)) continue; // it may be in the one that is not read
    const group = groups.get(key) ?? { name, books: [] };
    group.books.push({ id: book.id, title: textOf(m.title), number: textOf(m.seriesNumber) });
    groups.set(key, group);
  }
  return [...groups.values()];
}

/** The series whose shared dictionary a book uses, or null when it has its own. */
export async function sharedDictionaryOf(
  reach: Reach,
  bookId: string,
): Promise<{ dir: string; id: string; name: string } | null> {
  const found = await seriesOfBook(reach, bookId).catch(() => null);
  return found?.series.sharedDictionary ? { dir: found.dir, id: found.series.id, name: found.series.name } : null;
}
