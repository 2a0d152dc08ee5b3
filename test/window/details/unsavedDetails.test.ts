import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startEditing } from '../../../src/window/details/detailsState.ts';
import { keepDetails, keptDetails } from '../../../src/window/details/unsavedDetails.ts';
import { Shelf } from './shelf.ts';

test('details come back from a closed window unless they were taken back or saved since', () => {
  const kept = new Map<string, string>();
  const localStorage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  };
  Object.defineProperty(globalThis, 'localStorage', { configurable: true, value: localStorage });
  const { book } = new Shelf({});
  const untouched = startEditing(book);
  const edited = { ...untouched, form: { ...untouched.form, subtitle: 'A novel' } };

  keepDetails(book.id, edited);
  assert.equal(keptDetails(book.id, book)?.form.subtitle, 'A novel');
  assert.equal(
    keptDetails(book.id, { ...book, subtitle: 'A novel' }),
    undefined,
    'the save had still reached the book',
  );
  keepDetails(book.id, untouched);
  assert.equal(keptDetails(book.id, book), undefined);
});
