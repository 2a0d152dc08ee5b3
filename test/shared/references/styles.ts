import { readFileSync } from 'node:fs';
import { cslLocale, formatOf } from '../../../src/shared/book/references/index.ts';
import type { ReferenceFormatId } from '../../../src/shared/book/types.ts';
import { type CitationEngine, makeEngine } from '../../../src/shared/references/citationEngine.ts';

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

export const newEngine = (format: ReferenceFormatId, language?: string): CitationEngine => {
  const { style, locale, lang } = styleOf(format, language);
  return makeEngine({ style, locale, lang });
};

const engines = new Map<string, CitationEngine>();

/** The engine of a format, made once. */
export function engineOf(format: ReferenceFormatId, language = 'en-US'): CitationEngine {
  const name = `${format}|${language}`;
  const engine = engines.get(name) ?? newEngine(format, language);
  engines.set(name, engine);
  return engine;
}
