import type { Manifest } from '../../shared/book/types.ts';
import type { BookSummary } from '../../shared/library/types.ts';
import { LibraryError } from '../libraryError.ts';
import type { BookLocation, Bookshelf } from './bookshelf.ts';

/** A book's card on the bookshelf. */
export async function summary(
  _shelf: Bookshelf,
  _m: Manifest,
  _dir: string,
  _location: BookLocation['location'],
): Promise<BookSummary> {
  throw new LibraryError('NOT_BUILT', 'The figures of a book are not built yet.');
}
