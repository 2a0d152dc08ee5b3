import type { BookSession } from '../bookSession.ts';
import { asLines } from '../text/textMap.ts';
import type { BookChecker } from './bookSpelling.ts';

interface BookMisspellings {
  /** Every chapter that could be read, in reading order. */
  counts: readonly { id: string; count: number }[];
  /** The names of the others. */
  unread: readonly string[];
}

/** How many misspellings each chapter has on disk. */
export async function bookMisspellingCounts(session: BookSession, checker: BookChecker): Promise<BookMisspellings> {
  const { chapters, unread } = await session.novel.read();
  const counts: { id: string; count: number }[] = [];
  // One after the other, so that the writer can type on between two chapters.
  for (const { id, blocks } of chapters) {
    const found = await checker.misspelled(blocks.map(asLines), id);
    counts.push({ id, count: found.reduce((sum, { length }) => sum + length, 0) });
  }
  return { counts, unread };
}
