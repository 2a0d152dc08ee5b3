import { searchKey } from '../../shared/book/values.ts';
import type { BookList, BookSummary, BrokenBook } from '../../shared/library/types.ts';
import { countOf } from '../app/format.ts';

export type ShelfBook = BookSummary | BrokenBook;
export type ShelfTab = 'active' | 'archived';

/**
 * The book that the writer picks up again: the readable one changed last, pinned or not. It stays in its place whatever the
 * shelves below show, or their tabs and filter would move away under the pointer.
 */
export const heroBook = (list: BookList): BookSummary | undefined => list.active.find((book) => !book.broken);

/**
 * News of the bookshelf with its books where they stand already, and new ones behind them: what another program or computer
 * changes moves no book under the mouse.
 */
export function inPlace(news: BookList, shown: BookList): BookList {
  const standing = (tab: ShelfTab) => {
    const places = new Map(shown[tab].map(({ id }, at) => [id, at]));
    const placeOf = ({ id }: ShelfBook) => places.get(id) ?? places.size;
    return news[tab].toSorted((a, b) => placeOf(a) - placeOf(b));
  };
  return { ...news, active: standing('active'), archived: standing('archived') };
}

/**
 * The books on the shelf in the order in which they stand: pinned ones first, the earliest pinned at the front. The book
 * in hand is not among them, but a filter finds it.
 */
export function standingBooks(list: BookList, tab: ShelfTab, filter = ''): ShelfBook[] {
  if (tab === 'archived') return list.archived;
  const hero = filter ? undefined : heroBook(list);
  const pinned = list.active.filter(pinnedAt).sort((a, b) => (pinnedAt(a) < pinnedAt(b) ? -1 : 1));
  return [...pinned, ...list.active.filter((book) => !pinnedAt(book))].filter((book) => book !== hero);
}

/**
 * The names of folders by which books are told apart that have one title, as after a copy made by hand; undefined for any
 * other book.
 */
export function folderNames(books: readonly ShelfBook[]): (book: ShelfBook) => string | undefined {
  const keyOf = ({ title }: ShelfBook) => searchKey(title.trim());
  const byTitle = Map.groupBy(books, keyOf);
  return (book) => (byTitle.get(keyOf(book))!.length > 1 ? book.folder : undefined);
}

/** What a book is called where its folder does not stand beside its title. */
export const nameOf = ({ title }: ShelfBook, folder?: string): string =>
  folder ? `${title}, folder ${folder}` : title;

/** Whether a book's title or author holds the filter's text. */
export function passesFilter(book: ShelfBook, filter: string): boolean {
  const author = book.broken ? '' : book.author;
  return searchKey(`${book.title} ${author ?? ''}`).includes(searchKey(filter));
}

const pinnedAt = (book: ShelfBook) => (book.broken ? '' : book.pinned);

/** Who wrote the book changed last: the writer, as far as the bookshelf knows. */
export function latestAuthor({ active: [latest] }: BookList): string {
  return (!latest?.broken && latest?.author) || '';
}

export function greetingForHour(hour: number): string {
  if (hour < 5) return 'Writing late';
  if (hour < 12) return 'Good morning';
  return hour < 18 ? 'Good afternoon' : 'Good evening';
}

/** The greeting by the first name of whoever wrote the book in hand. */
export function greeting(hour: number, author = ''): string {
  const [firstWord] = author.trim().split(/\s/, 1);
  return firstWord ? `${greetingForHour(hour)}, ${firstWord}` : greetingForHour(hour);
}

export function bookSizeText({ chapters, matterPages }: Pick<BookSummary, 'chapters' | 'matterPages'>): string {
  const matter = matterPages > 0 ? `, and ${countOf(matterPages, 'front and back matter page')}` : '';
  return `${countOf(chapters, 'chapter')} in the main text${matter}`;
}
