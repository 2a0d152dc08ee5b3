import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { MANIFEST } from '../../shared/book/record.ts';
import { allChapters, computeLabels } from '../../shared/book/structure/index.ts';
import { IDS_MADE_UP, type Manifest } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import type { BookSummary, OpenedBook } from '../../shared/library/types.ts';
import { inTime } from '../inTime.ts';
import type { BookLocation, Bookshelf } from './bookshelf.ts';
import { countChapters, wordsOf } from './chapters/wordCounts.ts';
import type { Library } from './index.ts';
import { type BookRecord, readBook } from './locate.ts';
import { pathInside } from './paths.ts';
import type { QueueToken } from './queue.ts';
import { _changeBook } from './record/changeBook.ts';
import { readMended } from './record/mendRecord.ts';
import { readAiChecks, readNotes } from './sideFiles/index.ts';
import { dayStats } from './stats.ts';

/** The cover file's time in whole milliseconds, which changes with the picture; 0 without a cover. */
async function coverRevOf(dir: string, m: Manifest): Promise<number> {
  const file = m.cover && pathInside(dir, textOf(m.cover));
  if (!file) return 0;
  return inTime(file, () => stat(file)).then(
    ({ mtimeMs }) => Math.trunc(mtimeMs),
    () => 0,
  );
}

/** When a book was changed last. Where its record has no date its chapters' times decide, or else its own. */
async function changedAt(dir: string, m: Manifest, chapterTimes: number[]): Promise<string> {
  const latest = Math.max(Date.parse(textOf(m.modified)) || 0, ...chapterTimes);
  return new Date(latest || (await stat(join(dir, MANIFEST))).mtimeMs).toISOString();
}

/** A book's card on the bookshelf. */
export async function summary(
  shelf: Bookshelf,
  m: Manifest,
  dir: string,
  location: BookLocation['location'],
): Promise<BookSummary> {
  const [chapters, coverRev, notes] = await Promise.all([
    countChapters(shelf, dir, m),
    coverRevOf(dir, m),
    readNotes(dir),
  ]);
  const words = wordsOf(chapters);
  const times = chapters.map(({ count }) => count.mtimeMs);
  const { today, lastChapter } = location === 'active' ? await dayStats(dir, words) : { today: 0, lastChapter: '' };
  const last = chapters.find(({ chapter }) => chapter.id === lastChapter)?.chapter;
  const mainText = allChapters({ body: m.body }).length;
  return {
    id: m.id,
    title: textOf(m.title),
    subtitle: textOf(m.subtitle),
    author: textOf(m.author),
    folder: basename(dir),
    location,
    words,
    chapters: mainText,
    matterPages: chapters.length - mainText,
    modified: await changedAt(dir, m, times),
    created: textOf(m.created),
    coverRev,
    todayWords: today,
    lastChapter: last
      ? { id: last.id, heading: computeLabels(m, m).get(last.id)?.heading || textOf(last.title) }
      : null,
    openNotes: Object.values(notes)
      .flat()
      .filter(({ resolved }) => !resolved).length,
    pinned: textOf(m.pinned),
  };
}

/** A book as the editor opens it. */
export function getBook(library: Library, id: string): Promise<OpenedBook> {
  const readFrom = async ({ dir, location, m: manifest }: BookRecord): Promise<OpenedBook> => {
    const [chapters, coverRev, aiChecks] = await Promise.all([
      countChapters(library, dir, manifest),
      coverRevOf(dir, manifest),
      readAiChecks(dir),
    ]);
    // Or the first look at a new book would be the bookshelf's, which its writer comes back to with the day's work done.
    if (location === 'active') await dayStats(dir, wordsOf(chapters));
    return {
      manifest,
      dir,
      location,
      words: Object.fromEntries(chapters.map(({ chapter, count }) => [chapter.id, count.words])),
      missing: chapters.filter(({ count }) => count.missing).map(({ chapter }) => chapter.id),
      coverRev,
      aiChecks,
    };
  };
  const needsMending = ({ manifest, missing }: OpenedBook) => missing.length > 0 || manifest[IDS_MADE_UP] === true;
  return readMended(library, id, () => readBook(library, id, readFrom), needsMending);
}

/** Pins a book to the front of the bookshelf, behind those pinned before, or takes the pin away. */
export async function _setPinned(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  on: boolean,
): Promise<{ pinned: string }> {
  const pinned = on ? new Date().toISOString() : '';
  await _changeBook(shelf, token, id, (m) => ({ ...m, pinned }), { touch: false });
  return { pinned };
}
