import { basename, join } from 'node:path';
import { MANIFEST } from '../../../shared/book/record.ts';
import { textOf } from '../../../shared/book/values.ts';
import { SERIES_FILE } from '../../../shared/characters/set.ts';
import type { BookSummary, BrokenBook } from '../../../shared/library/types.ts';
import { seriesRoot } from '../../characters/core/seriesFiles.ts';
import { readWhole } from '../../disk.ts';
import type { Library } from '../../library/index.ts';
import { decodeText } from '../../textFile/index.ts';
import type { Engine } from '../engine.ts';
import { idInText } from '../folders/syncBook.ts';
import { type BookHere, bookTarget, type SeriesHere, type SyncTarget, seriesTarget } from '../folders/target.ts';

/** What a pass finds on the bookshelf. Folders whose record cannot be read now take no part, and their ids are known. */
export interface ShelfNow {
  books: Map<string, BookHere>;
  series: Map<string, SeriesHere>;
  unreadable: ReadonlySet<string>;
  /** What to tell the writer of them; empty when there are none. */
  problem: string;
}

/** The folders of a bookshelf that sync. */
export const targetsOn = (engine: Engine, { books, series }: ShelfNow): SyncTarget[] => [
  ...[...books.values()].map((book) => bookTarget(engine, book)),
  ...[...series.values()].map((one) => seriesTarget(engine, one)),
];

const idInFile = (file: string): Promise<string | undefined> =>
  readWhole(file).then(
    (bytes) => idInText(decodeText(bytes).text),
    () => undefined,
  );

const cannotSync = (what: 'book' | 'series', folder: string, reason: string) =>
  `The ${what} in the folder "${folder}" cannot be read (${reason}); it is not synced until it is fixed.`;

/** Everything on the bookshelf. */
export async function lookAtShelf(engine: Engine): Promise<ShelfNow> {
  const { library } = engine.deps;
  const found = await booksIn(engine, library);
  const { series, unreadable, problem } = await seriesIn(engine, library);
  return {
    books: found.books,
    series,
    unreadable: new Set([...found.unreadable, ...unreadable]),
    problem: problem || found.problem,
  };
}

/** One book alone, with the series. Null when it is not in its place: then everything is looked at. */
export async function lookAtBook(engine: Engine, id: string): Promise<ShelfNow | null> {
  const { library } = engine.deps;
  const known = library.index.get(id);
  const m = known && (await library.readManifest(known.dir).catch(() => null));
  if (m?.id !== id) return null;
  const { series, unreadable } = await seriesIn(engine, library);
  return { books: new Map([[id, { ...known!, id, title: textOf(m.title) }]]), series, unreadable, problem: '' };
}

async function booksIn(engine: Engine, library: Library): Promise<Omit<ShelfNow, 'series'>> {
  const { active, archived } = await library.listBooks();
  const cards = [...active, ...archived];
  const dirOf = ({ folder, location }: BookSummary | BrokenBook) =>
    join(location === 'archive' ? library.archiveRoot() : library.root(), folder);
  const books = new Map<string, BookHere>();
  for (const card of cards)
    if (!card.broken) {
      const { id, title, location } = card;
      books.set(id, { id, title, location, dir: dirOf(card) });
    }
  const unreadable = new Set<string>();
  let problem = '';
  for (const card of cards) {
    if (!card.broken) continue;
    const id = await idInFile(join(dirOf(card), MANIFEST));
    if (id !== undefined) {
      if (books.has(id)) continue;
      unreadable.add(id);
    }
    problem = cannotSync('book', card.folder, card.error || `${MANIFEST} is not valid`);
    engine.log(`book ${id ?? '(unknown)'}: ${MANIFEST} cannot be read; skipped`);
  }
  return { books, unreadable, problem };
}

async function seriesIn(engine: Engine, library: Library): Promise<Omit<ShelfNow, 'books'>> {
  // Never in the middle of a rename.
  const found = await library.serial(() => library.characters.allSeries());
  const series = new Map<string, SeriesHere>();
  for (const one of found) if (one.series && !series.has(one.series.id)) series.set(one.series.id, one);
  const unreadable = new Set<string>();
  let problem = '';
  for (const { dir, broken } of found.filter((one) => one.series === undefined)) {
    const folder = basename(dir);
    const lastHere = [...engine.state.series].find(([, known]) => known.folder === folder)?.[0];
    const id = (await idInFile(join(seriesRoot(library), folder, SERIES_FILE))) ?? lastHere;
    if (id !== undefined) unreadable.add(id);
    problem = cannotSync('series', folder, broken);
    engine.log(`series ${id ?? '(unknown)'}: ${SERIES_FILE} cannot be read; skipped`);
  }
  return { series, unreadable, problem };
}
