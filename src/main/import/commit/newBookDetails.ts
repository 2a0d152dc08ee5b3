import { isBookLanguage } from '../../../shared/book/languages.ts';
import { isValidPcn } from '../../../shared/book/pcn.ts';
import { SERIES_NUMBER_RE } from '../../../shared/book/series.ts';
import { cutText, recordOf, textOf } from '../../../shared/book/values.ts';

const MAX_SERIES = 200;

/** What the book's record takes of the details that the writer left in the review. */
export function newBookDetails(meta: unknown): Record<string, unknown> {
  const details = recordOf(meta);
  const [isbn, lccn, edition, publisher, series, seriesNumber] = [
    'isbn',
    'lccn',
    'edition',
    'publisher',
    'series',
    'seriesNumber',
  ].map((key) => textOf(details[key]).trim());
  return {
    ...(lccn && { lccn }),
    ...(edition && { edition }),
    ...(publisher && { publisher }),
    ...(isbn && { isbns: [{ type: '', value: isbn }] }),
    ...(isValidPcn(details.pcn) && { pcnLast: details.pcn }),
    ...(isBookLanguage(details.language) && { language: details.language }),
    ...(series && { series: cutText(series, MAX_SERIES) }),
    ...(series && SERIES_NUMBER_RE.test(seriesNumber ?? '') && { seriesNumber }),
  };
}
