import { join } from 'node:path';
import { readJson } from '../../shared/book/json.ts';
import { recordOf, textOf, toNumber } from '../../shared/book/values.ts';
import { dayStamp } from '../../shared/dayStamp.ts';
import { readRecord } from '../disk.ts';
import { writeFileAtomic } from '../textFile/index.ts';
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

/** How many words a book has grown by since the first look at it today, on its card or its page, and its chapter last opened. */
export async function dayStats(dir: string, words: number): Promise<{ today: number; lastChapter: string }> {
  let stats = await readStats(dir);
  if (stats.day !== today()) {
    stats = { ...stats, day: today(), start: words };
    await writeStats(dir, stats);
  }
  const start = toNumber(stats.start ?? 0) || 0;
  return { today: Math.max(0, words - start), lastChapter: textOf(stats.lastChapter) };
}

export async function setLastChapter(library: Library, id: string, chapterId: string): Promise<true> {
  const { dir } = await locate(library, id);
  await writeStats(dir, { ...(await readStats(dir)), lastChapter: chapterId });
  return true;
}

/** Starts today's count again, for a book whose chapters have all been replaced. */
export async function restartStats(dir: string, words: number): Promise<void> {
  const { lastChapter, ...stats } = await readStats(dir);
  await writeStats(dir, { ...stats, day: today(), start: words });
}
