import type { FlatDetails } from '../book/bookDetails/index.ts';
import type { Manifest } from '../book/types.ts';

/** What the import of manuscripts hands to the window and gets back. */

export type SectionKind = 'chapter' | 'front' | 'back' | 'part' | 'merge' | 'skip';

/** One section that the chapter detection found. */
export interface ImportSection {
  id: string;
  kind: SectionKind;
  title: string;
  md: string;
  /** The same text with italic paragraphs under pictures left as text. */
  mdTextCaptions?: string;
  words: number;
  preview: string;
  headingMd: string;
  warnings: string[];
  /** Why the section is set to "skip". */
  note?: string;
  number?: number | null;
  headingText?: string;
  /** Its heading has no number, as those of the other chapters have. */
  unnumbered?: true;
  /** The book prints no number above it. */
  noNumber?: true;
  numbering?: 'global' | 'independent';
}

/** Publishing details found in the manuscript. */
export interface ImportMeta {
  isbn?: string;
  lccn?: string;
  pcn?: string;
  edition?: string;
  publisher?: string;
  language?: string;
  series?: string;
  seriesNumber?: string;
}

export interface ImportPictureView {
  id: string;
  name: string;
  caption: string;
  italicCaption: boolean;
  sectionId: string;
  format: string;
  supported: boolean;
  width: number;
  height: number;
  bytes: number;
  /** A data address; empty for none. */
  thumb: string;
}

/** A piece of text as a PDF has it, in points from the lower left corner of its page. */
export interface PdfTextItem {
  s: string;
  x: number;
  y: number;
  w: number;
  /** The size of its type. */
  h: number;
}

export interface PdfPage {
  w: number;
  h: number;
  /** In the order in which the page draws them, each with the key of its font. */
  items: (PdfTextItem & { f: string })[];
  /** How many pictures it has. */
  images: number;
}

/** The words of a PDF with their places, as the window's PDF reader lists them. */
export interface PdfTextPages {
  pages: PdfPage[];
  fonts: Record<string, { name: string; bold: boolean; italic: boolean; black: boolean }>;
}

export interface PdfStats {
  pages: number;
  textPages: number;
  emptyPages: number;
  imagePages: number;
  images: number;
}

export interface ImportAnalysis {
  sourcePath: string;
  sourceName: string;
  format: string;
  title: string;
  fileTitle: string;
  author: string;
  subtitle: string;
  cover: { width: number; height: number; thumb: string } | null;
  pdf: PdfStats | null;
  meta: ImportMeta;
  sections: ImportSection[];
  warnings: string[];
  confidence: 'high' | 'medium' | 'low';
  strategy: 'chapter-headings' | 'styled-headings' | 'numbers' | 'page-breaks' | 'none';
  totalWords: number;
  images: ImportPictureView[];
  imageToken: string;
  fileModified: string;
}

export type ReviewedSection = Pick<ImportSection, 'kind' | 'title' | 'md' | 'headingMd' | 'numbering' | 'noNumber'>;

export interface ChosenPictures {
  token: string;
  keep: string[];
}

export interface ImportRequest {
  title: string;
  author: string;
  subtitle: string;
  meta: ImportMeta;
  sections: ReviewedSection[];
  images: ChosenPictures;
  useCover: boolean;
  /** What to do with a book that has the title already. */
  conflict?: {
    mode: 'overwrite' | 'archive' | 'renameExisting' | 'renameNew';
    newName?: string;
    existingNewName?: string;
  };
}

export interface ReplaceManuscriptRequest {
  sections: ReviewedSection[];
  images: ChosenPictures;
  /** The title of a copy of the book as it was, made in the Archive first; empty for none. */
  archiveTitle: string;
  patch?: Partial<FlatDetails>;
  base?: Partial<FlatDetails>;
}

export type ImportedBook = Manifest & { importedPictures: number; coverSet: boolean };
export type ReplacedBook = Manifest & { importedPictures: number; archived: string | null };

/** A conversion of a scanned PDF with AI. */
export interface ConversionView {
  id: string;
  file: string;
  name: string;
  provider: string;
  model: string;
  pages: number;
  parts: number;
  done: number;
  status: 'running' | 'stopped' | 'failed' | 'done';
  usage: { input: number; output: number };
  started: string;
  finished: string;
  /** Why it has failed; of one that is done, which pages may be blank. */
  error: string;
  /** The file with the text, also with one of which pages are missing; empty for none. */
  output: string;
}
