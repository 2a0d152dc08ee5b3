import { join } from 'node:path';
import { readJson } from '../../shared/book/json.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { recordOf, textOf, toNumber } from '../../shared/book/values.ts';
import { dayStamp } from '../../shared/dayStamp.ts';
import { readRecord } from '../disk.ts';
import { writeFileAtomic } from '../textFile/index.ts';
import type { Bookshelf } from './bookshelf.ts';
import { countChapters, wordsOf } from './chapters/wordCounts.ts';
import type { Library } from './index.ts';
import { locate } from './locate.ts';

/**
 * What the bookshelf's cards show of the writing: a record of this computer, made again when it is lost. So it is
 * written outside the queue without waiting for the disk, and a failure is no fault.
 */
const FILE = '.stats.json';

const readStats = async (dir: string): Promise<Record<string, unknown>> => {
  try {
    return recordOf(readJson((await readRecord(join(dir, FILE))).toString()));
  } catch {
    return {};
  }
};

const writeStats = (dir: string, stats: Record<string, unknown>): Promise<void> =>
  writeFileAtomic(join(dir, FILE), JSON.stringify(stats), { flush: false, tries: 1 }).catch(() => {});

const today = (): string => dayStamp(new Date());

/** How many words a book has grown by since its first save or the first look at it today, and its chapter last opened. */
export async function dayStats(dir: string, words: number): Promise<{ today: number; lastChapter: string }> {
  let stats = await readStats(dir);
  if (stats.day !== today()) {
    stats = { ...stats, day: today(), start: words };
    await writeStats(dir, stats);
  }
  const start = toNumber(stats.start ?? 0) || 0;
  return { today: Math.max(0, words - start), lastChapter: textOf(stats.lastChapter) };
}

/**
 * Begins a book's day with the words that it has before its first save. A book that has no count yet begins with the first
 * look at it.
 */
export async function beginDay(shelf: Bookshelf, dir: string, m: Manifest): Promise<void> {
  const day = today();
  if (shelf.daysBegun.get(dir) === day) return;
  const stats = await readStats(dir);
  if (stats.day === day) shelf.daysBegun.set(dir, day);
  else if (stats.start !== undefined) {
    const start = wordsOf(await countChapters(shelf, dir, m));
    await writeStats(dir, { ...stats, day, start });
  }
}

export async function setLastChapter(library: Library, id: string, chapterId: string): Promise<true> {
  const { dir } = await locate(library, id);
  const stats = await readStats(dir);
  if (stats.lastChapter !== chapterId) await writeStats(dir, { ...stats, lastChapter: chapterId });
  return true;
}

/** Starts today's count again, for a book whose chapters have all been replaced. */
export async function restartStats(dir: string, words: number): Promise<void> {
  const { lastChapter, ...stats } = await readStats(dir);
  await writeStats(dir, { ...stats, day: today(), start: words });
}
