import { textOf } from '../../../shared/book/values.ts';
import type { ImportRequest } from '../../../shared/import/types.ts';
import type { Library } from '../../library/index.ts';
import type { Predecessor } from '../../library/lifecycle.ts';
import { LibraryError } from '../../libraryError.ts';

type Conflict = NonNullable<ImportRequest['conflict']>;

interface Room {
  title: string;
  predecessor?: Predecessor;
}

/** The title of the new book, and what the writer chose to do with a book that has it already. */
export async function roomFor(
  library: Library,
  title: string,
  { mode, newName, existingNewName }: Partial<Conflict> = {},
): Promise<Room> {
  const status = await library.nameStatus(title);
  const { activeId: id, folder } = status;
  if (id === null && !status.folderTaken) return { title };
  if (mode === 'renameNew') return { title: textOf(newName).trim() };
  if (mode !== 'overwrite' && mode !== 'archive' && mode !== 'renameExisting')
    throw new LibraryError('EXISTS', `A book named "${title}" already exists.`, { status });
  if (id === null)
    throw new LibraryError(
      'EXISTS',
      `A folder named "${folder}" exists but is not a book${mode === 'overwrite' ? '; rename it first' : ''}.`,
    );
  const goesTo = {
    overwrite: 'bin',
    archive: 'archive',
    renameExisting: { title: textOf(existingNewName).trim() },
  } as const;
  return { title, predecessor: { id, goesTo: goesTo[mode] } };
}
