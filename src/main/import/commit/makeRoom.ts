import { textOf } from '../../../shared/book/values.ts';
import type { ImportRequest } from '../../../shared/import/types.ts';
import type { Program } from '../../app/program.ts';
import { LibraryError } from '../../libraryError.ts';

type Conflict = NonNullable<ImportRequest['conflict']>;

/** Does what the writer chose when a book has the title of the new one already. Gives the title that is free then. */
export async function makeRoom(
  { library, cloud }: Pick<Program, 'library' | 'cloud'>,
  title: string,
  { mode, newName, existingNewName }: Partial<Conflict> = {},
): Promise<string> {
  const status = await library.nameStatus(title);
  const { activeId, folder } = status;
  if (activeId === null && !status.folderTaken) return title;
  if (mode === 'renameNew') return textOf(newName).trim();
  if (mode !== 'overwrite' && mode !== 'archive' && mode !== 'renameExisting')
    throw new LibraryError('EXISTS', `A book named "${title}" already exists.`, { status });
  if (activeId === null)
    throw new LibraryError(
      'EXISTS',
      `A folder named "${folder}" exists but is not a book${mode === 'overwrite' ? '; rename it first' : ''}.`,
    );
  if (mode === 'archive') await library.archiveBook(activeId);
  else if (mode === 'renameExisting') await library.renameBook(activeId, textOf(existingNewName).trim());
  else {
    await library.deleteBook(activeId);
    cloud?.noteDeleted(activeId).catch(() => {});
  }
  return title;
}
