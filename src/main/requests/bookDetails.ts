import { seriesNumberFault } from '../../shared/book/series.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { isRecord, textOf } from '../../shared/book/values.ts';
import type { OpenedBook } from '../../shared/library/types.ts';
import type { Program } from '../app/program.ts';
import type { Library } from '../library/index.ts';
import { LibraryError } from '../libraryError.ts';

const NOTHING_DONE = { adopted: [], converted: [], unsure: [], syncCopies: [] };

/** Opens books for the editor. In each run, a book's files in a doubtful text format are told of once. */
export function bookOpener(program: Pick<Program, 'library' | 'cloud'>): (id: string) => Promise<OpenedBook> {
  const toldOf = new Set<string>();
  return async (id) => {
    const { adopted, converted, unsure, syncCopies } = await program.library.openBook(id).catch(() => NOTHING_DONE);
    const book = await program.library.getBook(id);
    // No change event comes from the program's own writes.
    if (adopted.length || converted.length) program.cloud?.markDirty(id);
    const isNews = unsure.length > 0 && !toldOf.has(id);
    if (isNews) toldOf.add(id);
    return {
      ...book,
      ...(adopted.length && { adopted: adopted.map(({ title, file }) => textOf(title) || file) }),
      ...(converted.length && { converted }),
      ...(isNews && { unsure }),
      ...(syncCopies.length && { syncCopies }),
    };
  };
}

/** Saves book details from the window. */
export async function updateDetails(
  library: Library,
  id: string,
  patch: Record<string, unknown>,
  options?: { base?: object },
): Promise<Manifest> {
  const fault = seriesNumberFault(textOf(patch.seriesNumber).trim());
  if (fault) throw new LibraryError('BAD_SERIES', fault);
  return library.updateMeta(id, patch, { base: isRecord(options?.base) ? options.base : null });
}
