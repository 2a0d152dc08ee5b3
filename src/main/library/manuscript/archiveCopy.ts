import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { newId } from '../../../shared/book/record.ts';
import { move, reasonOf } from '../../disk.ts';
import { LibraryError } from '../../libraryError.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { copyFolder, hiddenBeside, removeFolder } from '../moveFolder.ts';
import { folderNameFor, uniqueTarget } from '../names.ts';
import { readManifest, writeManifest } from '../record/manifest.ts';

/** A copy of a book as it was before its text is replaced. It keeps the date of the book's last change. */
export interface ArchiveCopy {
  id: string;
  dir: string;
}

export async function copyToArchive(shelf: Bookshelf, dir: string, title: string): Promise<ArchiveCopy> {
  const archive = shelf.archiveRoot();
  const folder = folderNameFor(title);
  const hidden = hiddenBeside(join(archive, folder), 'copy');
  try {
    await mkdir(archive, { recursive: true });
    await removeFolder(hidden);
    await copyFolder(dir, hidden);
    const m = await readManifest(hidden);
    Object.assign(m, { id: newId(), title, pcnLast: '', pcnHistory: [] });
    // A series lists its own books, and the bookshelf's pins are for books on it.
    delete m.seriesId;
    delete m.pinned;
    await writeManifest(shelf, hidden, m, { touch: false });
    const target = await uniqueTarget(archive, folder);
    await move(hidden, target);
    shelf.index.set(m.id, { dir: target, location: 'archive' });
    return { id: m.id, dir: target };
  } catch (error) {
    await removeFolder(hidden);
    throw new LibraryError('IO', `Could not copy the book to the Archive (${reasonOf(error)}). Nothing was changed.`);
  }
}

/** Takes the copy away again, when the text has not been replaced after all. */
export async function dropArchiveCopy(shelf: Bookshelf, { id, dir }: ArchiveCopy): Promise<void> {
  shelf.index.delete(id);
  await removeFolder(dir);
}
