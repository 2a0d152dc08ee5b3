import { newId } from '../../../shared/book/record.ts';
import { textOf } from '../../../shared/book/values.ts';
import { makeFolder, reasonOf } from '../../disk.ts';
import { LibraryError } from '../../libraryError.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { _tellCast } from '../lifecycle.ts';
import { appearWhole, copyBook, removeFolder } from '../moveFolder.ts';
import { folderNameFor, uniqueTarget } from '../names.ts';
import type { QueueToken } from '../queue.ts';
import { readManifest, writeManifest } from '../record/manifest.ts';

/** A copy of a book as it was before its text is replaced. It keeps the date of the book's last change. */
export interface ArchiveCopy {
  id: string;
  dir: string;
}

export async function copyToArchive(
  shelf: Bookshelf,
  token: QueueToken,
  dir: string,
  title: string,
): Promise<ArchiveCopy> {
  const archive = shelf.archiveRoot();
  try {
    await makeFolder(archive);
    const target = await uniqueTarget(archive, folderNameFor(title));
    let oldTitle = '';
    const id = await appearWhole(target, 'copy', async (hidden) => {
      await copyBook(dir, hidden);
      const m = await readManifest(hidden);
      oldTitle = textOf(m.title);
      Object.assign(m, { id: newId(), title, pcnLast: '', pcnHistory: [] });
      // A series lists its own books, and the bookshelf's pins are for books on it.
      delete m.seriesId;
      delete m.pinned;
      await writeManifest(shelf, hidden, m, { touch: false });
      return m.id;
    });
    shelf.index.set(id, { dir: target, location: 'archive' });
    await _tellCast(shelf, token, id, oldTitle, title);
    return { id, dir: target };
  } catch (error) {
    throw new LibraryError('IO', `Could not copy the book to the Archive (${reasonOf(error)}). Nothing was changed.`);
  }
}

/** Takes the copy away again, when the text has not been replaced after all. */
export async function dropArchiveCopy(shelf: Bookshelf, { id, dir }: ArchiveCopy): Promise<void> {
  shelf.index.delete(id);
  await removeFolder(dir);
}
