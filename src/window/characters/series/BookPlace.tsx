import { seriesLineText } from '../../../shared/book/series.ts';
import { Field, Select } from '../../kit/Field.tsx';
import { SeriesNumberInput } from './SeriesNumberInput.tsx';
import type { SeriesChoice, SeriesDesk, SeriesView } from './seriesDesk.ts';

interface BookPlaceProps {
  bookId: string;
  desk: SeriesDesk;
  view: SeriesView;
}

/** The series of one book, and its number there. */
export function BookPlace({ bookId, desk, view: { series, suggested, books } }: BookPlaceProps) {
  const { bookSeries } = desk;
  const listed = bookSeries?.books.find(({ id }) => id === bookId);
  const choices: { label: string; choice: SeriesChoice }[] = [
    { label: 'Not in a series', choice: { kind: 'none' } },
    ...series.map(({ id, name }) => ({ label: name, choice: { kind: 'series', id } as const })),
    ...suggested.map(({ name }) => ({
      label: `${name} (from Book details, not set up yet)`,
      choice: { kind: 'suggested', name } as const,
    })),
    { label: 'New series…', choice: { kind: 'new' } },
  ];
  return (
    <section className="of-book">
      <h3 className="book-title">{books.find(({ id }) => id === bookId)?.title ?? 'This book'}</h3>
      <Field label="Series">
        <Select
          value={String(bookSeries ? series.indexOf(bookSeries) + 1 : 0)}
          options={choices.map(({ label }, at) => ({ id: String(at), label }))}
          onChange={(at) => desk.placeBook(choices[Number(at)]!.choice)}
        />
      </Field>
      {bookSeries && listed && (
        <>
          <SeriesNumberInput
            label="Number"
            book={listed}
            onSave={(number, error) => desk.setNumber(bookId, number, error)}
          />
          <p className="caption">
            On title pages: {seriesLineText(bookSeries.name, listed.number, bookSeries.numbering)}
          </p>
        </>
      )}
    </section>
  );
}
