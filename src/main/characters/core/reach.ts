import type { BookLocation, Bookshelf } from '../../library/bookshelf.ts';
import type { Library } from '../../library/index.ts';
import { _locate, locate } from '../../library/locate.ts';
import type { QueueToken } from '../../library/queue.ts';

/** The bookshelf as a reading operation needs it. Finding a book may mean to scan the bookshelf and repair it. */
export interface Reach {
  shelf: Bookshelf;
  locate(bookId: string): Promise<BookLocation>;
}

/** A turn of the library's queue: what changes a cast, a series or a book's record takes one. */
export interface Turn extends Reach {
  token: QueueToken;
}

export const outside = (library: Library): Reach => ({ shelf: library, locate: (id) => locate(library, id) });

export const inside = (shelf: Bookshelf, token: QueueToken): Turn => ({
  shelf,
  token,
  locate: (id) => _locate(shelf, token, id),
});
