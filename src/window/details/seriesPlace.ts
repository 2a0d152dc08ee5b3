import type { BookDetailsForm } from '../../shared/book/bookDetails/index.ts';
import { seriesLineText } from '../../shared/book/series.ts';
import type { SeriesInfo } from '../../shared/characters/answers.ts';
import { nameKey } from '../../shared/characters/entry.ts';

/** Where a book stands in its series: the line that names it, and a remark beside it. */
export function seriesPlace(
  bookId: string,
  form: Pick<BookDetailsForm, 'series' | 'seriesNumber'>,
  allSeries: readonly SeriesInfo[],
): { line: string; remark: string } {
  for (const series of allSeries) {
    if (series.broken !== undefined || !series.books.some(({ id }) => id === bookId)) continue;
    const line = seriesLineText(series.name, form.seriesNumber, series.numbering);
    return { line, remark: form.seriesNumber ? '' : '(unnumbered)' };
  }
  if (!form.series) return { line: '', remark: 'Not in a series' };
  const isSetUp = allSeries.some((one) => one.broken === undefined && nameKey(one.name) === nameKey(form.series));
  return { line: form.series, remark: isSetUp ? '(not among its books yet)' : '(not set up as a series yet)' };
}
