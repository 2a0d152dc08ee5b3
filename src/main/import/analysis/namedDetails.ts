import { BOOK_LANGUAGES, DEFAULT_LANGUAGE } from '../../../shared/book/languages.ts';
import { SERIES_NUMBER_RE } from '../../../shared/book/series.ts';
import type { ImportMeta } from '../../../shared/import/types.ts';
import type { EpubDetails } from '../readers/epub/index.ts';

/** The details that the file itself names beside those found in its text. */
export function namedDetails(
  { language, publisher, isbn, series, seriesNumber }: EpubDetails,
  found: ImportMeta,
): ImportMeta {
  const tag = bookLanguageFor(language);
  const number = seriesNumber?.trim() ?? '';
  return {
    ...(tag && tag !== DEFAULT_LANGUAGE && { language: tag }),
    ...(publisher && !found.publisher && { publisher }),
    ...(isbn && !found.isbn && { isbn }),
    ...(series && { series, ...(SERIES_NUMBER_RE.test(number) && { seriesNumber: number }) }),
  };
}

/** The book language that is meant by a tag: itself, else the plain language, else a variant of it. */
function bookLanguageFor(language = ''): string | undefined {
  const tag = language
    .trim()
    .toLowerCase()
    .replace(/^zh-(?:tw|hk|mo)$/, 'zh-hant');
  const [base] = tag.split('-');
  const find = (fits: (id: string) => boolean) => BOOK_LANGUAGES.find(({ id }) => fits(id.toLowerCase()))?.id;
  const same = find((id) => id === tag);
  if (same || !base || base === 'en') return same;
  return find((id) => id === base) ?? find((id) => id.split('-')[0] === base);
}
