import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BookList, BookSummary, BrokenBook } from '../../src/shared/library/types.ts';
import { coverAddress, coverColor } from '../../src/window/shelf/cover.ts';
import {
  bookSizeText,
  folderNames,
  greeting,
  greetingForHour,
  heroBook,
  inPlace,
  passesFilter,
  standingBooks,
} from '../../src/window/shelf/shelfList.ts';

const book = (title: string, more: Partial<BookSummary> = {}) =>
  ({ id: title, title, author: '', pinned: '', location: 'active', ...more }) as BookSummary;
const broken = {
  id: 'broken:x',
  title: 'x',
  folder: 'x',
  location: 'active',
  broken: true,
  error: 'No.',
} as BrokenBook;

const list: BookList = {
  active: [
    book('River', { author: 'Ann Lee', pinned: '2026-02-02' }),
    book('Salt'),
    book('Planning', { pinned: '2026-03-03' }),
    book('Lamps', { author: 'ANNA Roe', pinned: '2026-01-01' }),
    broken,
  ],
  archived: [book('Old', { location: 'archive', pinned: '2026-01-01' }), book('Older', { location: 'archive' })],
  root: '/books',
};
const titles = (tab: 'active' | 'archived', filter = '') =>
  standingBooks(list, tab, filter)
    .filter((one) => passesFilter(one, filter))
    .map(({ title }) => title);

test('the book in hand is the readable one changed last, and the others stand with the pinned in front', () => {
  assert.equal(heroBook(list)?.title, 'River');
  assert.equal(heroBook({ ...list, active: [broken] }), undefined);
  assert.deepEqual(titles('active'), ['Lamps', 'Planning', 'Salt', 'x']);
  assert.deepEqual(titles('archived'), ['Old', 'Older']);
});

test('news of the bookshelf move no book; new ones stand behind the others', () => {
  const news = { ...list, active: [book('New'), book('Salt'), book('Lamps'), book('River')] };
  const ids = inPlace(news, list).active.map(({ id }) => id);
  assert.deepEqual(ids, ['River', 'Salt', 'Lamps', 'New']);
});

test('books with one title are told apart by their folders, on each shelf for itself', () => {
  const books = ['Tide', 'Tide - Copy', 'Salt'].map((folder) => book(folder.slice(0, 4), { folder }));
  assert.deepEqual(books.map(folderNames(books)), ['Tide', 'Tide - Copy', undefined]);
  assert.deepEqual(books.slice(1).map(folderNames(books.slice(1))), [undefined, undefined]);
});

test('the filter finds titles and authors, whatever the letter case', () => {
  assert.deepEqual(titles('active', 'ann'), ['Lamps', 'River', 'Planning']);
  assert.deepEqual(titles('active', 'SALT'), ['Salt']);
  assert.deepEqual(titles('archived', 'older'), ['Older']);
  assert.ok(passesFilter(book('Cafe\u0301 Noe\u0308l'), 'café noë'));
  assert.ok(passesFilter(book('İstanbul Işıkları'), 'istanbul ışık'));
});

test('the greeting follows the hour and the author’s first name', () => {
  const hours = [4, 5, 11, 12, 17, 18].map(greetingForHour);
  const day = ['Writing late', 'Good morning', 'Good morning', 'Good afternoon', 'Good afternoon', 'Good evening'];
  assert.deepEqual(hours, day);
  assert.equal(greeting(9, '  Edda   Farrow'), 'Good morning, Edda');
  assert.equal(greeting(9, ' '), 'Good morning');
});

test('what a book is made of', () => {
  assert.equal(bookSizeText({ chapters: 1, matterPages: 0 }), '1 chapter in the main text');
  assert.equal(
    bookSizeText({ chapters: 2, matterPages: 3 }),
    '2 chapters in the main text, and 3 front and back matter pages',
  );
  assert.equal(
    bookSizeText({ chapters: 0, matterPages: 1 }),
    '0 chapters in the main text, and 1 front and back matter page',
  );
});

test('a book keeps the colour of its generated cover', () => {
  assert.equal(coverColor('abcdef0123'), '#7a3e48');
  assert.equal(coverColor('0123456789'), '#30475e');
});

test('a cover is asked for by the book’s id, whatever another program has put into that', () => {
  const parts = new URL(coverAddress('Tide #1/a b', 7)).pathname.split('/').map(decodeURIComponent);
  assert.deepEqual(parts, ['', 'Tide #1/a b', '7']);
});
