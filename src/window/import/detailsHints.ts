import type { ImportAnalysis } from '../../shared/import/types.ts';
import type { DetailsHint } from '../details/detailsStep.ts';

type TextDetail = 'title' | 'subtitle' | 'author' | 'publisher' | 'edition' | 'lccn';

const bareIsbn = (isbn: string): string => isbn.replace(/[^\dX]/gi, '').toUpperCase();

/** What a new manuscript says of its book, for the writer to take over into the book's details. */
export function detailsHints({ title, subtitle, author, meta }: ImportAnalysis): DetailsHint[] {
  const text = (label: string, key: TextDetail, value = ''): DetailsHint => ({
    ...{ label, value },
    differs: (form) => form[key].trim() !== value.trim(),
    patch: () => ({ [key]: value }),
  });
  const isbn = meta.isbn ?? '';
  const hints: DetailsHint[] = [
    text('Title', 'title', title),
    text('Subtitle', 'subtitle', subtitle),
    text('Author', 'author', author),
    text('Publisher', 'publisher', meta.publisher),
    text('Edition', 'edition', meta.edition),
    text('LCCN', 'lccn', meta.lccn),
    {
      ...{ label: 'ISBN', value: isbn },
      differs: ({ isbns }) => isbns.every((entry) => bareIsbn(entry.value) !== bareIsbn(isbn)),
      patch: ({ isbns }) => ({ isbns: [...isbns, { type: '', custom: '', value: isbn }] }),
    },
  ];
  return hints.filter(({ value }) => value);
}
