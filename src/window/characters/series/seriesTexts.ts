import { seriesLineText } from '../../../shared/book/series.ts';
import type { SeriesInfo } from '../../../shared/characters/answers.ts';
import { countOf } from '../../app/format.ts';

/** A series whose file can be read. */
export type Series = Extract<SeriesInfo, { broken?: undefined }>;

/** Compares books by their numbers; those without one come last. */
export const bookNumberOrder = (a: { number: string }, b: { number: string }): number => {
  const [one, other] = [a, b].map(({ number }) => Number.parseFloat(number) || Infinity) as [number, number];
  return one === other ? 0 : one - other;
};

/** How the series names a book of its own on title pages. */
export const exampleLine = ({ name, books, numbering }: Pick<Series, 'name' | 'books' | 'numbering'>): string =>
  seriesLineText(name, books.find(({ number }) => number)?.number ?? '2', numbering);

/** "a", "a and b", "a, b and c" */
const listed = (parts: readonly string[]): string =>
  parts.length > 1 ? `${parts.slice(0, -1).join(', ')} and ${parts.at(-1)}` : (parts[0] ?? '');

/** What is deleted with a series; empty when nothing is. */
export const sharedContentText = ({ shared: { characters, notes, words } }: Pick<Series, 'shared'>): string =>
  listed([
    ...(characters ? [countOf(characters, 'character')] : []),
    ...(notes ? ['its notes pages'] : []),
    ...(words ? [countOf(words, 'dictionary word')] : []),
  ]);

/** What a book loses that leaves its series. */
export function leaveSeriesMessage(
  { sharedCharacters, sharedDictionary }: Pick<Series, 'sharedCharacters' | 'sharedDictionary'>,
  title: string,
): string {
  if (!sharedCharacters && !sharedDictionary)
    return 'The book itself isn’t changed, apart from its series name and number.';
  const what = listed([...(sharedCharacters ? ['characters'] : []), ...(sharedDictionary ? ['dictionary'] : [])]);
  const own = listed([
    ...(sharedCharacters ? ['no characters'] : []),
    ...(sharedDictionary ? ['an empty spell-check dictionary'] : []),
  ]);
  return [
    `“${title}” uses the series’ shared ${what}.`,
    `Once it leaves the series, it starts with ${own} of its own.`,
    'What the shared entries say about this book stays in them.',
  ].join(' ');
}
