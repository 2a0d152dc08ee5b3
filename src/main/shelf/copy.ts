import { isAbsolute, join, resolve } from 'node:path';
import type { LibraryCopy } from '../../shared/settings/types.ts';
import { exists, listFolder } from '../disk.ts';
import { sentenceOf } from '../fileRefusal.ts';
import { ARCHIVE } from '../library/index.ts';
import { appearWhole, copyBook } from '../library/moveFolder.ts';
import { LibraryError } from '../libraryError.ts';
import { samePath } from '../settings/paths.ts';
import { isBook, isInside } from './inspect.ts';

/** Copies the books of one bookshelf, and its archive, into another. What is there already stays as it is. */
export async function copyLibrary(from: string, to: string): Promise<LibraryCopy> {
  if (!from || !to || !isAbsolute(from) || !isAbsolute(to))
    throw new LibraryError('BAD_PATH', 'Choose folders with their full paths.');
  const [source, target] = [resolve(from), resolve(to)];
  if (samePath(source, target) || isInside(source, target) || isInside(target, source))
    throw new LibraryError('BAD_PATH', 'One of these folders is inside the other.');
  const result: LibraryCopy = { copied: 0, archive: false, skipped: [], failed: [] };
  for (const entry of await listFolder(source)) {
    const { name } = entry;
    const isArchive = entry.isDirectory() && name === ARCHIVE;
    if (!isArchive && !(await isBook(source, entry))) continue;
    if (await exists(join(target, name))) {
      result.skipped.push(name);
      continue;
    }
    try {
      await appearWhole(join(target, name), 'copy', (hidden) => copyBook(join(source, name), hidden));
      if (isArchive) result.archive = true;
      else result.copied++;
    } catch (error) {
      result.failed.push({ name, message: sentenceOf(error) });
    }
  }
  return result;
}
