import type { Source } from '../book/types.ts';

/**
 * Sources as they are cited in a book of this language. In one that is not English, titles stand as typed, unless a source
 * names its own language: the processor would give all of them English capitals. What it is told here is no language,
 * since for some it also turns names around.
 */
export const sourcesIn = (language: string, sources: readonly Source[]): readonly Source[] =>
  /^en\b/.test(language)
    ? sources
    : sources.map((source) => (source.language ? source : { ...source, language: 'und' }));
