import type { BookDetailsForm } from '../../shared/book/bookDetails/index.ts';
import type { SeriesInfo } from '../../shared/characters/answers.ts';
import { Icon } from '../kit/Icon.tsx';
import { seriesPlace } from './seriesPlace.ts';

interface SeriesFieldProps {
  bookId: string;
  form: Pick<BookDetailsForm, 'series' | 'seriesNumber'>;
  series: readonly SeriesInfo[];
  /** Opens the Series dialog, the one place where a book's series and number are chosen. */
  onChoose: () => void;
}

export function SeriesField({ bookId, form, series, onChoose }: SeriesFieldProps) {
  const { line, remark } = seriesPlace(bookId, form, series);
  return (
    <div className="field wide">
      <span>
        Series <i>(optional)</i>
      </span>
      <button
        type="button"
        className="input series-field"
        title="Choose the series and the book’s number in it"
        onClick={onChoose}
      >
        <span className="cut">
          {line} <span className="muted">{remark}</span>
        </span>
        <Icon name="edit" size={14} />
      </button>
    </div>
  );
}
