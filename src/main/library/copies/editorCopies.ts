import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { KeptTextInfo } from '../../../shared/library/types.ts';
import { extendedName } from '../../fittingName.ts';
import { messageOf } from '../../libraryError.ts';
import { within } from '../../within.ts';
import type { Library } from '../index.ts';
import { locate } from '../locate.ts';
import { folderNameFor } from '../names.ts';
import { chapterPlace, keepChapterVersion } from './chapterCopies.ts';
import { noteKeptEdits } from './keptEditsList.ts';
import { addFile, SAVED } from './versionsFolder.ts';

/** A drive that does not answer for so long takes no copy. */
const BOOK_LIMIT = 5000;
const answered = <Answer>(asked: Promise<Answer>): Promise<Answer | undefined> =>
  within(
    BOOK_LIMIT,
    asked.catch(() => undefined),
  );

/**
 * Keeps a text of the editor among its chapter's versions. Unsaved edits that the book takes no copy of go to the program's
 * own folder, so that closing the editor loses nothing. Only that path is absolute. A copy that the writer could not be told
 * of later does not count.
 */
export async function keepEditorText(
  library: Library,
  id: string,
  chapterId: string,
  text: string,
  reason: string,
  { book = '', chapter = '', from, insteadOf }: KeptTextInfo = {},
): Promise<string> {
  // Kept by its save, it takes the place of the copy before it; then this finds it there.
  if (reason === SAVED) await library.uncopied.keep(chapterPlace(id, chapterId));
  const copy = keepChapterVersion(library, id, chapterId, text, reason, from).catch(() => '');
  if (reason !== 'unsaved' || !text.trim()) return copy;
  try {
    const path = (await answered(copy)) || (await keepUnsavedOutside(library, id, chapterId, text, book));
    await noteKeptEdits(library, { bookId: id, chapterId, book, chapter, path }, insteadOf);
    return path;
  } catch (error) {
    console.error('[main] could not keep unsaved edits', messageOf(error));
    return '';
  }
}

/** Writes unsaved edits to the folder "Unsaved edits" of the per-user data, and gives their absolute path. */
async function keepUnsavedOutside(
  library: Library,
  id: string,
  chapterId: string,
  text: string,
  title = '',
): Promise<string> {
  const { userData } = library.host;
  const plain = (id: string) => id.replaceAll(/[^\w-]/g, '');
  if (!userData) throw new Error('There is no folder for it.');
  const found = await answered(locate(library, id));
  const book = found ? basename(found.dir) : title ? folderNameFor(title) : plain(id);
  const time = new Date().toISOString().replaceAll(/[:.]/g, '-');
  const folder = join(userData(), 'Unsaved edits');
  await mkdir(folder, { recursive: true });
  return join(
    folder,
    await addFile(folder, text, (n) => extendedName(`${book}--${plain(chapterId)}`, `--${[time, ...n].join('--')}.md`)),
  );
}
