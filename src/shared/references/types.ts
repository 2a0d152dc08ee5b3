import type { ChapterRef } from '../book/markdown/index.ts';
import type { ReferenceFormatId, Source } from '../book/types.ts';

/** The texts of one reference format in one locale, from which a citation engine is made. */
export interface CslStyle {
  /** The whole style file, and the whole locale file. */
  style: string;
  locale: string;
  /** The locale: "en-US" or "en-GB". */
  lang: string;
  format: ReferenceFormatId;
}

/** A citation in the text as it prints. Its HTML holds only the processor's own tags and can be shown as it is. */
export interface FormattedCitation {
  /** Empty when the citation prints nothing, as one without author and page does in MLA. */
  text: string;
  html: string;
  /** A superscript number. */
  sup: boolean;
}

/**
 * The formatted citations of a chapter. Null stands for a citation of which no source is in the book's list. In a note
 * format, `cites` has the HTML of the notes.
 */
export interface ChapterCitations<Cite = FormattedCitation> {
  /** For each citation in the text, in text order. */
  cites: (Cite | null)[];
  /** For each note of the chapter, the HTML of the citations inside it. */
  notes: (string | null)[][];
}

/** A chapter among those that its citations are formatted with. */
export interface CitationContext {
  before: readonly (readonly ChapterRef[])[];
  refs: readonly ChapterRef[];
  after: readonly (readonly ChapterRef[])[];
}

/** How the notes of a chapter are numbered in a note format. */
export interface NoteStart {
  /** Notes and citations form one series. */
  shared?: boolean;
  /** How many notes, and how many notes of citations, stand before the chapter in its series. */
  noteStart?: number;
  citeStart?: number;
}

/** A citation on its own, as a preview shows it: null when none of its sources is known. */
export interface OneCitation {
  citation: string | null;
  /** Its entries in the list of sources. */
  entries: string[];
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
