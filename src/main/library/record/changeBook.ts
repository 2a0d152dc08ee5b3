import type { Manifest } from '../../../shared/book/types.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { _readBook } from '../locate.ts';
import type { QueueToken } from '../queue.ts';
import { undisturbed } from '../trackedWrites.ts';
import { basedOn, type RecordWriteOptions, writeManifest } from './manifest.ts';

/**
 * Changes a book's record from a fresh reading, and again from another one when a program outside writes it at the same
 * moment. `change` gives the changed record; it may run more than once.
 */
export const _changeBook = (
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  change: (m: Manifest, dir: string) => Manifest,
  options?: RecordWriteOptions,
): Promise<Manifest> =>
  undisturbed(async () => {
    const { dir, m } = await _readBook(shelf, token, id);
    const changed = basedOn(m, change(m, dir));
    await writeManifest(shelf, dir, changed, options);
    return changed;
  });
