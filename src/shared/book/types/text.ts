import type { StickyNote } from './sideFiles.ts';

/** A picture of a chapter with its layout; `normalizeFigure` fills what is missing. */
export interface Figure {
  /** Relative to the book's folder, normally `images/…`. */
  src: string;
  caption: string;
  wrap: 'none' | 'left' | 'right';
  /** Percent of the text width that the picture takes as turned, 10 to 100. */
  width: number;
  /** Degrees clockwise, -179 to 180. */
  rotate: number;
  /** Flips apply after turning, to the picture as shown. */
  flipH: boolean;
  flipV: boolean;
  /** Print only: whether the caption of a quarter-turned picture turns along, in the text or on its own page. */
  turnCaption: 'none' | 'flow' | 'page';
}

/** One source named by a citation, with the words around its key as written (Markdown escapes kept). */
export interface CitationItem {
  /** The `id` of a `Source`. */
  key: string;
  prefix: string;
  /** Everything after the key, its own comma included: volume, locator and further words. */
  suffix: string;
  suppressAuthor: boolean;
}

/** A citation's suffix read apart; an empty text where there is none. */
export interface LocatorParts {
  volume: string;
  /** An id of `LOCATORS`. */
  label: string;
  locator: string;
  rest: string;
}

interface Marks {
  /** Bold. */
  b?: boolean;
  /** Italic. */
  i?: boolean;
  /** Struck through. */
  s?: boolean;
}

export interface TextRun extends Marks {
  text: string;
  /** Superscript and subscript, set by exports for formatted citations and note markers; never read from a chapter. */
  sup?: boolean;
  sub?: boolean;
  /** Exports only: the id of the reference note whose marker in the text this is. */
  ref?: string;
  /** Exports only: the id of the reference note whose number, printed before the note itself, this is. */
  label?: string;
  br?: undefined;
  note?: undefined;
  cite?: undefined;
}

/** A hard line break. */
export interface BreakRun extends Marks {
  br: true;
  text?: undefined;
  note?: undefined;
  cite?: undefined;
}

/** The marker of a note for the reader, with the note's own Markdown. */
interface NoteRun extends Marks {
  note: { text: string };
  text?: undefined;
  br?: undefined;
  cite?: undefined;
}

interface CitationRun extends Marks {
  cite: { items: CitationItem[] };
  text?: undefined;
  br?: undefined;
  note?: undefined;
}

/** A piece of a paragraph or heading. Test `br`, `note` or `cite` to tell the four apart. */
export type Run = TextRun | BreakRun | NoteRun | CitationRun;

/** The list item that a paragraph or heading belongs to. */
export interface ListPlace {
  ordered: boolean;
  /** The item's number: from its list's start number, or from 1 in a bullet list. */
  index: number;
  /** How many lists enclose the block; 1 for a list at the top. */
  depth: number;
  /** A paragraph of the same item stands before the block, and has the item's mark. */
  continued?: true;
}

interface BlockBase {
  /** Inside a block quote, at any depth. */
  quote: boolean;
  runs: Run[];
  /** On paragraphs and headings inside a list item. */
  list?: ListPlace;
  /** Exports only: the writer's comments that are printed with this block. */
  notes?: StickyNote[];
}

interface ParagraphBlock extends BlockBase {
  type: 'p';
}

export interface HeadingBlock extends BlockBase {
  type: 'h';
  /** 1 to 6. */
  level: number;
}

interface FigureBlock extends BlockBase {
  type: 'figure';
  figure: Figure;
}

/** A scene break ("hr"), a page break, or a blank line that the writer wants. Their `runs` are empty. */
interface BreakBlock extends BlockBase {
  type: 'hr' | 'pagebreak' | 'blank';
}

/** One unit of chapter text. A chapter is a flat list of them. */
export type Block = ParagraphBlock | HeadingBlock | FigureBlock | BreakBlock;
