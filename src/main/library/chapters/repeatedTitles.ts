import { normalizeMd } from '../../../shared/book/markdown/index.ts';
import { allChapters, updateItem } from '../../../shared/book/structure/index.ts';
import type { ChapterEntry, Manifest } from '../../../shared/book/types.ts';
import { isBehindLink, reasonOf } from '../../disk.ts';
import { isBeingWritten } from '../../fileCalls.ts';
import { mapParallel } from '../../parallel.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { keepOriginalBytes, type TextOnDisk } from '../copies/index.ts';
import { _readBook } from '../locate.ts';
import { idInFileName, titleFromFileName } from '../names.ts';
import { chapterFile } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { _changeBook } from '../record/changeBook.ts';
import { decodeOptions } from '../record/manifest.ts';
import { noCopy, readChapterFile, replaceChapterFile } from './chapterText.ts';
import { HEADING } from './orphans.ts';

const READ_AT_ONCE = 8;

interface Repeated {
  chapter: ChapterEntry;
  path: string;
  heading: string;
  rest: string;
  disk: TextOnDisk;
}

/**
 * In a folder of Markdown files that became a book, most files begin with the title that their names gave the chapters.
 * It would be printed twice, so it leaves the text, and the title is written as it was there.
 */
export async function _dropRepeatedTitles(shelf: Bookshelf, token: QueueToken, id: string): Promise<void> {
  const { dir, m } = await _readBook(shelf, token, id);
  const chapters = allChapters(m).map(({ chapter }) => chapter);
  const named = chapters.filter(({ file, title }) => !idInFileName(file) && title === titleFromFileName(file));
  const found = await mapParallel(named, READ_AT_ONCE, async (chapter): Promise<Repeated | undefined> => {
    const path = chapterFile(dir, m, chapter.file);
    if (!path || (await isBehindLink(dir, path)) || (await isBeingWritten(path))) return undefined;
    const disk = await readChapterFile(dir, path, decodeOptions(m)).catch(() => null);
    const text = disk?.sure ? disk.text.replace(/\r\n?/g, '\n') : '';
    const [opening = '', heading = ''] = HEADING.exec(text) ?? [];
    if (!disk || !isSameTitle(heading, titleFromFileName(chapter.file))) return undefined;
    return { chapter, path, heading: heading.trim(), rest: normalizeMd(text.slice(opening.length)), disk };
  });
  const repeated = found.filter((one) => one !== undefined);
  if (!repeated.length) return;

  // The titles are safe in the record before the texts lose them.
  const retitled = (now: Manifest) =>
    repeated.reduce((book, { chapter, heading }) => updateItem(book, chapter.id, { title: heading }), now);
  await _changeBook(shelf, token, id, retitled, { isRepair: true });
  for (const { chapter, path, rest, disk } of repeated)
    try {
      if (!(await keepOriginalBytes(dir, path, disk.bytes))) throw noCopy();
      await replaceChapterFile(shelf, token, dir, path, rest, disk);
    } catch (error) {
      console.error('[library] could not take the title out of', chapter.id, reasonOf(error));
    }
}

/** File names have none of the signs that titles have. */
const isSameTitle = (a: string, b: string): boolean => {
  const [one, other] = [a, b].map((title) => title.toLowerCase().replaceAll(/[^\p{L}\p{N}\p{M}]+/gu, ''));
  return one !== '' && one === other;
};
