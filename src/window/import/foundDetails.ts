import { languageLabel } from '../../shared/book/languages.ts';
import type { ImportMeta } from '../../shared/import/types.ts';

const IMPORT_META_LABELS: Record<keyof ImportMeta, string> = {
  isbn: 'ISBN',
  lccn: 'LCCN',
  pcn: 'Control number',
  edition: 'Edition',
  publisher: 'Publisher',
  language: 'Language',
  series: 'Series',
  seriesNumber: 'Number in the series',
};

/** The details found in a manuscript, in one line. */
export const foundDetailsLine = (meta: ImportMeta): string =>
  Object.entries(meta)
    .map(([key, value]) => {
      const label = IMPORT_META_LABELS[key as keyof ImportMeta] ?? key;
      return `${label}: ${key === 'language' ? languageLabel(value) : value}`;
    })
    .join(' · ');
