import type { TestContext } from 'node:test';
import { newEntryText } from '../../../src/shared/characters/entry.ts';
import { bookshelf, type Files } from '../library/shelf.ts';

/** A person's file; the texts go into its sections. */
export function person(
  id: string,
  name: string,
  sections: Record<string, string> = {},
  aliases: string[] = [],
): string {
  let text = newEntryText({ id, name, aliases });
  for (const [heading, body] of Object.entries(sections)) {
    const own = `## ${heading}\n\nNot established`;
    text = text.includes(own)
      ? text.replace(own, () => `## ${heading}\n\n${body}`)
      : `${text}\n## ${heading}\n\n${body}\n`;
  }
  return text;
}

export const SERIES = { kind: 'series', id: 'tides' } as const;
export const bookSet = (id: string) => ({ kind: 'book', id }) as const;

/** Two books, and a series "Tides" that lists the first one and shares its cast. */
export const shelfWithSeries = (t: TestContext, files: Files = {}, series = {}) =>
  bookshelf(t, {
    'One/book.json': { id: 'one', title: 'One', seriesId: 'tides', series: 'Tides', seriesNumber: '1' },
    'Two/book.json': { id: 'two', title: 'Two' },
    '_Series/Tides/series.json': {
      id: 'tides',
      name: 'Tides',
      books: [{ id: 'one', title: 'One' }],
      sharedCharacters: true,
      ...series,
    },
    ...files,
  });
