import { mkdir } from 'node:fs/promises';
import { basename, dirname, join, relative } from 'node:path';
import { convertDateEntries as convertDates, scanDateEntries as scanDates } from '../../../shared/book/dateEntries.ts';
import { convertSceneBreaks as convertBreaks, countSceneBreaks } from '../../../shared/book/markdown/index.ts';
import { allChapters, computeLabels } from '../../../shared/book/structure/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import type {
  DateConversion,
  DateConversionOptions,
  DateEntrySummary,
  SceneBreakSummary,
} from '../../../shared/library/types.ts';
import { sentenceOf } from '../../fileRefusal.ts';
import { codeOf, LibraryError } from '../../libraryError.ts';
import { writeFileAtomic } from '../../textFile/index.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { noteOwnChapter } from '../copies/chapterCopies.ts';
import type { TextOnDisk } from '../copies/index.ts';
import { takenDown } from '../copies/uncopiedOnDisk.ts';
import type { Library } from '../index.ts';
import { _readBook, type BookRecord } from '../locate.ts';
import { uniqueTarget } from '../names.ts';
import { chapterFile } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { _changeBook } from '../record/changeBook.ts';
import { decodeOptions } from '../record/manifest.ts';
import { undisturbed } from '../trackedWrites.ts';
import { loadAllChapters, readChapterFile, replaceChapterFile } from './chapterText.ts';

/** Work over the text of all chapters of a book at once. */

const BACKUPS = '.backups';

const sum = (numbers: number[]): number => numbers.reduce((total, number) => total + number, 0);

async function labelledTexts(library: Library, id: string) {
  const { manifest, texts } = await loadAllChapters(library, id);
  const labels = computeLabels(manifest, manifest);
  const chapters = allChapters(manifest).map(({ chapter }) => ({
    id: chapter.id,
    heading: labels.get(chapter.id)?.heading ?? '',
    text: texts[chapter.id] ?? '',
  }));
  return { manifest, chapters };
}

/** Counts the scene-break lines of a book in both their written forms. */
export async function scanSceneBreaks(library: Library, id: string): Promise<SceneBreakSummary> {
  const chapters = (await labelledTexts(library, id)).chapters
    .map(({ text, ...chapter }) => ({ ...chapter, ...countSceneBreaks(text) }))
    .filter(({ escaped, standard }) => escaped || standard);
  return {
    escaped: sum(chapters.map(({ escaped }) => escaped)),
    standard: sum(chapters.map(({ standard }) => standard)),
    chapters,
  };
}

export async function _convertSceneBreaks(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  direction: 'toStandard' | 'toEscaped',
): Promise<{ converted: number; chapters: number }> {
  const book = await _readBook(shelf, token, id);
  const written = await rewriteChapters(shelf, token, book, (text) => {
    const converted = convertBreaks(text, direction);
    return converted.count ? converted : null;
  });
  return { converted: sum(written.map(({ count }) => count)), chapters: written.length };
}

/** Finds the paragraphs of a diary that are only a date, and what became of such dates before. */
export async function scanDateEntries(library: Library, id: string): Promise<DateEntrySummary> {
  const { manifest, chapters } = await labelledTexts(library, id);
  const found = chapters
    .map(({ text, ...chapter }) => ({ ...chapter, ...scanDates(text) }))
    .filter(({ dates, already, repeats }) => dates.length || already.length || repeats.length);
  return {
    dates: sum(found.map(({ dates }) => dates.length)),
    already: sum(found.map(({ already }) => already.length)),
    repeats: sum(found.map(({ repeats }) => repeats.length)),
    chapters: found.map(({ dates, already, repeats, ...chapter }) => ({
      ...chapter,
      dates: dates.length,
      already: already.length,
      repeats: repeats.map(({ text }) => text),
      sample: dates[0]?.text ?? '',
    })),
    prompt: manifest.datePrompt !== 'off',
  };
}

/** Makes date paragraphs subheadings. Each changed file is first copied, byte for byte, to a folder of this conversion. */
export async function _convertDateEntries(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  { chapterIds = [], removeRepeats = false }: DateConversionOptions = {},
): Promise<DateConversion> {
  const book = await _readBook(shelf, token, id);
  const time = new Date().toISOString().slice(0, 19).replace('T', ' ').replaceAll(':', '-');
  let backup = '';
  const backUp = async (file: string, { bytes }: TextOnDisk) => {
    backup ||= await uniqueTarget(join(book.dir, BACKUPS), `${time} before diary dates`);
    const copy = join(backup, relative(book.dir, file));
    await mkdir(dirname(copy), { recursive: true });
    await writeFileAtomic(copy, bytes);
  };
  const convert = (text: string) => {
    const converted = convertDates(text, { removeRepeats });
    return converted.headings || converted.removed ? converted : null;
  };
  const written = await rewriteChapters(shelf, token, book, convert, { chapterIds, backUp });
  return {
    headings: sum(written.map(({ headings }) => headings)),
    removed: sum(written.map(({ removed }) => removed)),
    chapters: written.length,
    backup: backup && `${BACKUPS}/${basename(backup)}`,
  };
}

/** Whether the writer wants to be offered the conversion of diary dates. */
export async function _setDatePrompt(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  on: boolean,
): Promise<{ prompt: boolean }> {
  const choose = (m: Manifest) => {
    if (on) delete m.datePrompt;
    else m.datePrompt = 'off';
    return m;
  };
  await _changeBook(shelf, token, id, choose, { touch: false });
  return { prompt: on };
}

interface RewriteOptions {
  /** All chapters when empty. */
  chapterIds?: string[];
  /** Runs before a file is written over. */
  backUp?(file: string, disk: TextOnDisk): Promise<void>;
}

/**
 * Rewrites the chapter files of a book one after the other, and gives what `change` made of each. It gives null for a
 * text that stays. Files that cannot be read are passed over.
 */
async function rewriteChapters<Change extends { md: string }>(
  shelf: Bookshelf,
  token: QueueToken,
  { dir, m }: BookRecord,
  change: (text: string) => Change | null,
  { chapterIds = [], backUp }: RewriteOptions = {},
): Promise<Change[]> {
  const written: Change[] = [];
  for (const { chapter } of allChapters(m)) {
    const file = chapterFile(dir, m, chapter.file);
    if (!file || (chapterIds.length && !chapterIds.includes(chapter.id))) continue;
    const rewriting = undisturbed(async () => {
      const disk = await readChapterFile(dir, file, decodeOptions(m)).catch(() => null);
      const changed = disk && change(disk.text);
      if (!changed) return null;
      await backUp?.(file, disk);
      await takenDown(shelf, m.id, chapter.id, changed.md, () =>
        replaceChapterFile(shelf, token, dir, file, changed.md, disk),
      );
      // Else what another program did to the text long ago would pass for a loss of today.
      noteOwnChapter(shelf, m.id, chapter.id, [dir, file], changed.md, disk.text);
      return changed;
    });
    const changed = await rewriting.catch((error) => {
      const heading = computeLabels(m, m).get(chapter.id)?.heading;
      throw new LibraryError(codeOf(error), `“${heading}” could not be changed: ${sentenceOf(error)}`);
    });
    if (!changed) continue;
    shelf.wordCache.delete(file);
    written.push(changed);
  }
  return written;
}
