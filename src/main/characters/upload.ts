import { mdWordCount } from '../../shared/book/markdown/index.ts';
import { allChapters, computeLabels } from '../../shared/book/structure/index.ts';
import { textOf, withLineFeeds } from '../../shared/book/values.ts';
import type { AiUploadRequest, SavedUpload } from '../../shared/characters/answers.ts';
import { slugFor } from '../../shared/characters/entry.ts';
import { webPrompt } from '../../shared/characters/prompts/index.ts';
import { bundleText } from '../../shared/characters/reply/index.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import type { Library } from '../library/index.ts';
import { folderNameFor } from '../library/names.ts';
import { LibraryError } from '../libraryError.ts';
import { readAll } from './casts.ts';
import { outside } from './core/reach.ts';
import { type ResolvedSet, resolve } from './core/scopes.ts';
import { promptContext } from './promptFiles.ts';

/** One chapter as an AI gets it. */
interface AiChapter {
  id: string;
  heading: string;
  md: string;
  words: number;
}

export interface AiBook {
  set: ResolvedSet;
  book: { id: string; title: string; author: string };
  chapters: AiChapter[];
}

/** A picture alone on its line; text behind it makes it a line like any other. */
const PICTURE_LINE = /^!\[[^\]\n]*\]\([^()\n]*(?:\([^()\n]*\)[^()\n]*)*\)[ \t]*$/gm;

const withoutPictures = (md: string) =>
  md
    .replaceAll('\r\n', '\n')
    .replace(PICTURE_LINE, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();

/** A book's chapters as an AI gets them. It fails when one cannot be read: no AI is to take a part for the whole. */
export async function aiBook(library: Library, scope: SetScope, bookId: string): Promise<AiBook> {
  const set = await resolve(outside(library), scope);
  if (!set.bookList.some(({ id, present }) => id === bookId && present))
    throw new LibraryError('NOT_FOUND', 'That book is not on this computer.');
  const { manifest, texts, unread } = await library.loadAllChapters(bookId);
  const labels = computeLabels(manifest);
  const chapters = allChapters(manifest).map(({ chapter }): AiChapter => {
    const failed = unread.find(({ id }) => id === chapter.id);
    if (failed)
      throw new LibraryError(
        'UNREAD',
        `The chapter “${textOf(chapter.title) || chapter.file}” could not be read (${failed.error}), so the book can’t be sent whole.`,
      );
    const md = withoutPictures(texts[chapter.id] ?? '');
    return { id: chapter.id, heading: labels.get(chapter.id)?.heading ?? 'Untitled', md, words: mdWordCount(md) };
  });
  const title = textOf(manifest.title) || set.name;
  return { set, book: { id: bookId, title, author: textOf(manifest.author) }, chapters };
}

/** The chapters from which the writer chooses the first and the last one. */
export async function aiChapters(library: Library, scope: SetScope, bookId: string) {
  const { chapters } = await aiBook(library, scope, bookId);
  return chapters.map(({ id, heading, words }) => ({ id, heading, words }));
}

/** The file that the writer attaches in a chat AI, and what they paste beside it. */
export interface AiUpload extends Omit<SavedUpload, 'file'> {
  text: string;
}

export async function aiUpload(
  library: Library,
  scope: SetScope,
  { job = 'generate', bookId, from, to, upload }: Omit<AiUploadRequest, 'filePath'> & { upload?: string },
): Promise<AiUpload> {
  const { book, chapters } = await aiBook(library, scope, bookId);
  const { chosen, range } = chooseChapters(chapters, from, to);
  const { set, context } = await promptContext(outside(library), scope);
  const entries = await readAll(set);
  const name = upload || `${folderNameFor(book.title)} - for AI.txt`;
  const database = entries.length
    ? `CHARACTER ENTRIES ALREADY IN THE DATABASE: ${entries.length}\n\n${bundleText(
        entries.map(({ id, text }) => ({ rel: `characters/${id}.md`, text: withLineFeeds(text) })),
      )}\n`
    : '';
  const author = book.author ? `, BY ${book.author}` : '';
  const part = range === 'all' ? '' : ` (${range})`;
  const manuscript = chosen.map(({ heading, md }) => `# ${heading}\n\n${md}\n`).join('\n');
  return {
    upload: name,
    text: `${database}THE MANUSCRIPT OF ${book.title}${author}${part}\n\n${manuscript}`,
    prompt: webPrompt(context, {
      job,
      book: book.title,
      chapters: range,
      upload: name,
      entries: entries.length,
      zip: `${slugFor(set.name)}-characters.zip`,
    }),
    words: chosen.reduce((sum, { words }) => sum + words, 0),
    entries: entries.length,
  };
}

/** The chapters of a range that have text, and how the range is called. */
function chooseChapters(chapters: AiChapter[], from?: string, to?: string): { chosen: AiChapter[]; range: string } {
  const placeOf = (id: string) => chapters.findIndex((chapter) => chapter.id === id);
  const first = from ? placeOf(from) : 0;
  const last = to ? placeOf(to) : chapters.length - 1;
  if (first < 0 || (last < first && chapters.length))
    throw new LibraryError('BAD_RANGE', 'The last chapter must come after the first. Choose them again.');
  const chosen = chapters.slice(first, last + 1).filter(({ md }) => md);
  if (!chosen.length) throw new LibraryError('EMPTY', 'These chapters have no text yet.');
  const [start, end] = [chapters[first]!.heading, chapters[last]!.heading];
  if (first === 0 && last === chapters.length - 1) return { chosen, range: 'all' };
  return { chosen, range: first === last ? `only ${start}` : `from ${start} to ${end}` };
}
