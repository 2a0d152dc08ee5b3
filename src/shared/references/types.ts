import type { Source } from '../book/types.ts';

/** The texts that the citation engine is made from: a CSL style and the locale that goes with the book's language. */
export interface CitationStyle {
  format: string;
  lang: string;
  style: string;
  locale: string;
}

export interface ReferenceCount {
  notes: number;
  /** In the text and inside notes. */
  citations: number;
}

/** Another book of the bookshelf with its sources, to take some over. */
export interface OtherSources {
  bookId: string;
  title: string;
  archived: boolean;
  sources: Source[];
}
