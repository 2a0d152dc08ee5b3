import type { SetScope } from '../../../shared/characters/types.ts';
import type { Library } from '../../library/index.ts';
import { sha1 } from '../../sha1.ts';
import { outside } from '../core/reach.ts';
import { type ResolvedSet, resolve } from '../core/scopes.ts';
import { aiBook } from '../upload.ts';
import type { ChapterRecord, Run } from './runFile.ts';

/** A chapter with text, as a run reads it. */
export interface RunChapter {
  id: string;
  bookId: string;
  /** The book's title. */
  book: string;
  heading: string;
  /** How facts say that they are from this chapter. */
  where: string;
  md: string;
  words: number;
  hash: string;
}

export interface RunChapters {
  set: ResolvedSet;
  /** The chosen books that are on this computer, in reading order. */
  bookIds: string[];
  chapters: RunChapter[];
}

/** What a chapter is called beside its book: the whole heading would name the book's numbered chapters twice. */
const shortHeading = (heading: string) => heading.replace(/^Chapter (\d+)\b.*$/s, 'ch. $1');

export async function runChapters(library: Library, scope: SetScope, chosen: string[]): Promise<RunChapters> {
  const set = await resolve(outside(library), scope);
  const bookIds = set.bookList.filter(({ id, present }) => present && chosen.includes(id)).map(({ id }) => id);
  const chapters: RunChapter[] = [];
  for (const bookId of bookIds) {
    const { book, chapters: all } = await aiBook(library, scope, bookId);
    for (const { id, heading, md, words } of all) {
      if (!md) continue;
      const short = shortHeading(heading);
      const where = scope.kind === 'series' ? `(${book.title}, ${short})` : `(${short})`;
      chapters.push({ id, bookId, book: book.title, heading, where, md, words, hash: sha1(md) });
    }
  }
  return { set, bookIds, chapters };
}

export const labelOf = ({ book, heading }: RunChapter): string => `${book}: ${heading}`;

/** The books of a series can share chapter ids: a book's copy has those of the original. */
const keysOf = ({ id, bookId }: RunChapter): string[] => [id, `${bookId}/${id}`];

/** What a run has noted of a chapter, whatever the chapter says by now. */
export const recordOfChapter = ({ chapters }: Run, chapter: RunChapter): ChapterRecord | undefined =>
  keysOf(chapter)
    .map((key) => chapters.get(key))
    .find((record) => record?.book === chapter.bookId);

export function noteChapter({ chapters }: Run, chapter: RunChapter, record: ChapterRecord): void {
  const [own, withBook] = keysOf(chapter) as [string, string];
  const there = chapters.get(own);
  chapters.set(!there || there.book === chapter.bookId ? own : withBook, record);
}

/** What a run has noted of a chapter as it is now. */
export function currentRecord(run: Run, chapter: RunChapter): ChapterRecord | undefined {
  const record = recordOfChapter(run, chapter);
  return record?.hash === chapter.hash ? record : undefined;
}

export function isRead(run: Run, chapter: RunChapter): boolean {
  const record = currentRecord(run, chapter);
  return record !== undefined && record.skipped === undefined;
}
