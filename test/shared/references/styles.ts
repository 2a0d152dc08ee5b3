import { readFileSync } from 'node:fs';
import { cslLocale, formatOf } from '../../../src/shared/book/references/index.ts';
import type { ReferenceFormatId } from '../../../src/shared/book/types.ts';
import { makeEngine } from '../../../src/shared/references/citationEngine.ts';

const read = (path: string) => readFileSync(`build/csl/${path}`, 'utf8');

/** The texts of a reference format. */
export const styleOf = (format: ReferenceFormatId, language = 'en-US') => {
  const lang = cslLocale(language);
  return {
    format,
    lang,
    style: read(`styles/${formatOf(format).style}.csl`),
    locale: read(`locales/locales-${lang}.xml`),
  };
};

export const engineOf = (format: ReferenceFormatId, language?: string) => {
  const { format: _, ...texts } = styleOf(format, language);
  return makeEngine(texts);
};
