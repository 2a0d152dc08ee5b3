/**
 * A text that is kept exactly as another program stored it, so it can be a number (`"title": 1984`) or worse.
 * Read it with `textOf` of `values`.
 */
export type StoredText = string | number | boolean | object;

export interface ChapterEntry {
  type: 'chapter';
  id: string;
  title: StoredText;
  /** The Markdown file, relative to the book's folder; may be empty. */
  file: string;
  /** Only ever present as true: a prologue or an interlude of the main text, which carries no number. */
  unnumbered?: true;
  /** On pages that an export adds: whether the contents list them, whatever the book's settings say. */
  toc?: boolean;
  /** The page about the series that an export adds. */
  seriesPage?: true;
}

export interface PartEntry {
  type: 'part';
  id: string;
  title: StoredText;
  /** Whether the part's chapters continue the book's count or start again from 1 and leave that count alone. */
  numbering: 'global' | 'independent';
  chapters: ChapterEntry[];
}

export type BodyEntry = ChapterEntry | PartEntry;
export type Section = 'front' | 'body' | 'back';

/** The chapter tree: front matter, main text, back matter. Parts stand only in the body and never nest. */
export interface Structure {
  front: ChapterEntry[];
  body: BodyEntry[];
  back: ChapterEntry[];
}

/** A chapter in reading order. */
export interface ChapterPlace {
  chapter: ChapterEntry;
  section: Section;
  part: PartEntry | null;
}

/** Where an entry sits in the tree. */
export interface ItemLocation {
  item: BodyEntry;
  section: Section;
  /** The very list that holds the entry: a section's, or the `chapters` of its part. */
  container: BodyEntry[];
  index: number;
  /** The part that holds a chapter; none for a part itself. */
  part: PartEntry | null;
}

export interface ChapterLabel {
  kind: 'part' | 'chapter' | 'front' | 'back';
  /** None for an unnumbered chapter; absent in the front and back matter. */
  number?: number | null;
  /** "Chapter 3", "Part One", "Front matter"; empty for an unnumbered chapter. */
  label: string;
  /** What lists and headings show: label and title, or what there is of them. */
  heading: string;
  unnumbered?: true;
  /** The part that holds a chapter of the main text. */
  partId?: string;
}
