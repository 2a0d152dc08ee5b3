import { type Stats, stat } from 'node:fs';
import { dirname } from 'node:path';
import { promisify } from 'node:util';
import { mdWordCount } from '../../../shared/book/markdown/index.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import type { ChapterEntry, Manifest } from '../../../shared/book/types.ts';
import { reach } from '../../inTime.ts';
import { type DecodeOptions, isPlainUtf8, readTextFile } from '../../textFile/index.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { chapterFile } from '../paths.ts';
import { decodeOptions } from '../record/manifest.ts';
import { keptCounts } from './keptCounts.ts';

export interface ChapterWords {
  words: number;
  mtimeMs: number;
  missing?: true;
}

/** In bytes: the longest novels fit in one file of it. Counting the words of more would keep the bookshelf waiting. */
const LARGEST = 8 * 1024 * 1024;

const MISSING: ChapterWords = { words: 0, mtimeMs: 0, missing: true };

const statusOf = promisify(stat);

/**
 * The word count of a chapter's file. One that has not changed since it was counted is not read again; one that is
 * missing or cannot be read counts none.
 */
async function countFile(
  shelf: Bookshelf,
  path: string,
  status: Promise<Stats>,
  options: DecodeOptions,
): Promise<ChapterWords> {
  try {
    const { mtimeMs, size } = await status;
    if (size > LARGEST) return { words: 0, mtimeMs };
    const known = shelf.wordCache.get(path) ?? (await keptCounts(shelf)).get(path);
    if (known?.mtimeMs === mtimeMs && known.size === size) {
      shelf.wordCache.set(path, known);
      return { words: known.words, mtimeMs };
    }
    const decoded = await readTextFile(path, options);
    const words = mdWordCount(decoded.text);
    shelf.wordCache.set(path, { mtimeMs, size, words, utf8: isPlainUtf8(decoded) });
    return { words, mtimeMs };
  } catch {
    return MISSING;
  }
}

/** The word counts of a book's chapters, in reading order. */
export async function countChapters(
  shelf: Bookshelf,
  dir: string,
  m: Manifest,
): Promise<{ chapter: ChapterEntry; count: ChapterWords }[]> {
  const options = decodeOptions(m);
  const chapters = allChapters(m).map(({ chapter }) => ({ chapter, path: chapterFile(dir, m, chapter.file) }));
  const dead = new Set<string>();
  const folders = new Set(chapters.flatMap(({ path }) => (path ? dirname(path) : [])));
  await Promise.all([...folders].map((folder) => reach(folder).catch(() => dead.add(folder))));
  // Asked for in one go, the status of thousands of files costs a quarter: no thread falls asleep in between.
  const asked = chapters.map(({ chapter, path }) => ({
    chapter,
    path,
    status: path && !dead.has(dirname(path)) && statusOf(path),
  }));
  return Promise.all(
    asked.map(async ({ chapter, path, status }) => ({
      chapter,
      count: path && status ? await countFile(shelf, path, status, options) : MISSING,
    })),
  );
}

export const wordsOf = (chapters: readonly { count: { words: number } }[]): number =>
  chapters.reduce((sum, { count }) => sum + count.words, 0);
