import { useState } from 'react';
import type { SetBook } from '../../../shared/characters/answers.ts';
import { Select } from '../../kit/Field.tsx';
import { Icon } from '../../kit/Icon.tsx';
import { onSingle } from '../../kit/onSingle.ts';
import { folderNames, nameOf } from '../../shelf/shelfList.ts';
import { SeriesNumberInput } from './SeriesNumberInput.tsx';
import type { SeriesDesk, SeriesView } from './seriesDesk.ts';
import type { Series } from './seriesTexts.ts';

interface SeriesBooksProps {
  desk: SeriesDesk;
  view: SeriesView;
  selected: Series;
}

/** The books of a series in their order, and the way in for others. */
export function SeriesBooks({ desk, view, selected }: SeriesBooksProps) {
  const [toAdd, setToAdd] = useState('');
  const taken = new Set(view.series.flatMap(({ books }) => books.map(({ id }) => id)));
  const free = view.books.filter(({ id }) => !taken.has(id));
  const folderOf = folderNames(view.books);
  const { books } = selected;
  return (
    <div>
      {books.length ? (
        <ol className="in-order">
          {books.map((book, at) => (
            <BookRow key={book.id} desk={desk} book={book} isFirst={!at} isLast={at === books.length - 1} />
          ))}
        </ol>
      ) : (
        <p className="muted">No books in this series.</p>
      )}
      {free.length > 0 && (
        <div className="row">
          <Select
            aria-label="Book to add"
            value={toAdd}
            options={[
              { id: '', label: 'Add a book…' },
              ...free.map((book) => ({ id: book.id, label: nameOf(book, folderOf(book)) })),
            ]}
            onChange={setToAdd}
          />
          <button
            type="button"
            className="btn"
            disabled={!toAdd}
            onClick={() => {
              void desk.addBook(toAdd);
              setToAdd('');
            }}
          >
            Add
          </button>
        </div>
      )}
    </div>
  );
}

interface BookRowProps {
  desk: SeriesDesk;
  book: SetBook;
  isFirst: boolean;
  isLast: boolean;
}

function BookRow({ desk, book, isFirst, isLast }: BookRowProps) {
  const { id, title, present, pendingMerge } = book;
  const outOfSeries = `Take ${title} out of the series`;
  return (
    <li>
      <span className="cut" title={title}>
        {title}
      </span>
      {!present && <small className="muted"> not on this bookshelf</small>}
      {pendingMerge && (
        <button
          type="button"
          className="btn quiet small"
          title="This book still has characters of its own. Merge them into the series to share them."
          onClick={() => desk.merge(id)}
        >
          Merge characters…
        </button>
      )}
      <SeriesNumberInput book={book} onSave={(number, error) => desk.setNumber(id, number, error)} />
      <span className="move">
        <button
          type="button"
          className="icon-btn small"
          aria-label={`Move ${title} up`}
          disabled={isFirst}
          onClick={onSingle(() => void desk.move(id, -1))}
        >
          <Icon name="chevronUp" />
        </button>
        <button
          type="button"
          className="icon-btn small"
          aria-label={`Move ${title} down`}
          disabled={isLast}
          onClick={onSingle(() => void desk.move(id, 1))}
        >
          <Icon name="chevronDown" />
        </button>
        <button
          type="button"
          className="icon-btn small"
          title={outOfSeries}
          aria-label={outOfSeries}
          onClick={() => desk.takeOut(book)}
        >
          <Icon name="x" />
        </button>
      </span>
    </li>
  );
}
