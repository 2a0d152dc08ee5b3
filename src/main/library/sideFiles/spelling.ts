import {
  applySpellingChange,
  cleanSpelling,
  type SpellingChange,
  spellingIsEmpty,
} from '../../../shared/book/spelling/index.ts';
import type { SpellingData } from '../../../shared/book/types.ts';
import type { Bookshelf } from '../bookshelf.ts';
import type { Library } from '../index.ts';
import { _locate, locate } from '../locate.ts';
import { SIDE_FILES } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { undisturbed } from '../trackedWrites.ts';
import { readSideFile, type SideFile, sideFileForWrite, writeSideFile } from './file.ts';

/** A book's spelling choices, and a series' dictionary that its books share: both in a file of this name. */
const FILE = SIDE_FILES.spelling;

const joined = (...lists: string[][]): string[] => cleanSpelling({ dictionary: lists.flat() }).dictionary;

/** The choices that hold for a book. Words still in its own list count until they move to the series. */
export async function getSpelling(library: Library, id: string): Promise<SpellingData> {
  const { dir } = await locate(library, id);
  const book = cleanSpelling(await readSideFile(dir, FILE));
  const series = await library.characters.sharedDictionaryOf(id);
  if (!series) return book;
  const { dictionary } = cleanSpelling(await readSideFile(series.dir, FILE, dir));
  return { ...book, dictionary: joined(dictionary, book.dictionary), shared: { id: series.id, name: series.name } };
}

export async function _updateSpelling(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  change: SpellingChange,
): Promise<SpellingData> {
  return undisturbed(async () => {
    const { dir } = await _locate(shelf, token, id);
    const book = await sideFileForWrite(dir, FILE, cleanSpelling);
    const series = await shelf.characters.sharedDictionaryOf(id, token);
    if (!series) {
      const changed = applySpellingChange(book.data, change);
      await writeChoices(shelf, token, book, changed);
      return changed;
    }
    const shared = await sideFileForWrite(series.dir, FILE, cleanSpelling, dir);
    const dictionary = [...shared.data.dictionary, ...book.data.dictionary];
    const changed = applySpellingChange({ ...book.data, dictionary }, change);
    await writeShared(shelf, token, shared, changed.dictionary);
    await writeChoices(shelf, token, book, { ...changed, dictionary: [] });
    return { ...changed, shared: { id: series.id, name: series.name } };
  });
}

/** Moves a book's own words to the dictionary of its series. Gives how many they were. */
export async function moveDictionary(
  shelf: Bookshelf,
  token: QueueToken,
  bookDir: string,
  seriesDir: string,
): Promise<number> {
  return undisturbed(async () => {
    const book = await sideFileForWrite(bookDir, FILE, cleanSpelling);
    const words = book.data.dictionary;
    if (!words.length) return 0;
    const shared = await sideFileForWrite(seriesDir, FILE, cleanSpelling, bookDir);
    await writeShared(shelf, token, shared, joined(shared.data.dictionary, words));
    await writeChoices(shelf, token, book, { ...book.data, dictionary: [] });
    return words.length;
  });
}

const sameText = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

async function writeShared(shelf: Bookshelf, token: QueueToken, file: SideFile<SpellingData>, dictionary: string[]) {
  if (sameText(dictionary, file.data.dictionary)) return;
  await writeSideFile(shelf, token, file, { v: 1, dictionary, ignoredWords: [], ignored: [] }, 1);
}

async function writeChoices(shelf: Bookshelf, token: QueueToken, file: SideFile<SpellingData>, data: SpellingData) {
  if (sameText(data, file.data)) return;
  await writeSideFile(shelf, token, file, spellingIsEmpty(data) ? null : data, 1);
}
