import type { StoredText } from './tree.ts';

/** A row of a table that the writer chooses from: what is stored, and what is shown. */
export interface Choice<Id extends string = string> {
  readonly id: Id;
  readonly label: string;
}

/**
 * The options of a book's print PDF, complete after `mergePdfOptions`. Lengths are inches and type sizes points unless
 * a comment says otherwise. The merge fills what is missing but checks no value, so whoever reads an option treats
 * anything unlisted as its default, reads numbers with `numberOr` and texts with `textOf`.
 */
export interface PdfOptions {
  /** An id of `TRIM_SIZES`; "custom" takes `customW` by `customH`. */
  trim: string;
  customW: number;
  customH: number;
  marginTop: number;
  marginBottom: number;
  marginOutside: number;
  /** The gutter comes on top of it. */
  marginInside: number;
  /** "auto" lets page count and binding decide (`autoGutter`). */
  gutterMode: 'auto' | 'manual';
  gutter: number;
  binding: Binding;
  font: string;
  /** The font of titles and headings; empty for the body font. */
  displayFont: string;
  fontSize: number;
  /** Line height as a multiple of the type size. */
  leading: number;
  justify: boolean;
  hyphenate: boolean;
  indent: number;
  sceneBreak: 'asterisks' | 'dinkus' | 'dots' | 'blank';
  /** A blank line above and below the mark of a scene break. */
  sceneBreakSpace: boolean;
  /** "recto" opens chapters on right-hand pages. */
  chapterStart: 'any' | 'recto';
  /** How far down the text block a chapter opens, as a fraction of its height. */
  chapterSink: number;
  headingCase: 'upper' | 'asis';
  /** "smallcaps" sets the first three words of a chapter in small capitals. */
  leadIn: 'smallcaps' | 'none';
  halfTitle: boolean;
  titlePage: boolean;
  toc: boolean;
  tocDots: boolean;
  tocFront: boolean;
  tocBack: boolean;
  banner: boolean;
  includeCover: boolean;
  titleOpts: PdfTitleOptions;
  halfTitleOpts: PdfHalfTitleOptions;
  copyrightOpts: PdfCopyrightOptions;
  folio: PdfFolioOptions;
  running: PdfRunningOptions;
  draft: PdfDraftOptions;
  output: PdfOutput;
  printCondition: 'us' | 'eu';
  pictures: PdfPictureOptions;
  index: PdfIndexOptions;
}

export type Binding = 'perfect' | 'spiral' | 'ring';
export type PdfOutput = 'standard' | 'x1a' | 'x3' | 'pdfa';
export type TitleCase = 'asis' | 'upper' | 'smallcaps';

export interface PdfTitleOptions {
  layout: 'classic' | 'centered' | 'top';
  /** Title size as a multiple of the body text size. */
  titleScale: number;
  titleCase: TitleCase;
  titleTracking: number;
  showSubtitle: boolean;
  /** Empty for none. */
  seriesLine: StoredText;
  showAuthor: boolean;
  /** Empty for the book's author line. */
  authorText: StoredText;
  authorCase: 'upper' | 'asis';
  ornament: 'none' | 'rule' | 'dinkus';
  showPublisher: boolean;
  /** Empty for the book's publisher. */
  publisherText: StoredText;
}

interface PdfHalfTitleOptions {
  titleScale: number;
  titleCase: TitleCase;
  showSubtitle: boolean;
  /** "third" is a third of the way down. */
  position: 'third' | 'center';
}

interface PdfCopyrightOptions {
  /** "body", "display" or a font id; see `copyrightFontId`. */
  font: string;
  /** None for the automatic size; see `copyrightSize`. */
  size: number | null;
}

/** Page numbers. */
export interface PdfFolioOptions {
  position: 'bottom-center' | 'bottom-outside' | 'top-outside' | 'top-center' | 'none';
  /** "continuous" is one arabic count from the front matter through the whole book. */
  frontStyle: 'roman' | 'Roman' | 'none' | 'continuous';
  /** The page on which the front matter's count starts. */
  frontStart: 'first' | 'title' | 'toc' | 'frontmatter';
  /** Which pages of the front matter count. */
  frontCount: 'all' | 'content';
  bodyStart: 'firstBody' | 'firstChapter' | 'continue';
  bodyStartAt: number;
  onOpeners: 'hide' | 'show';
  onBlank: boolean;
  onParts: boolean;
}

export type RunningContent = 'none' | 'title' | 'author' | 'chapter' | 'part' | 'partChapter' | 'subheading' | 'custom';

/** Running heads. `verso` is the left-hand page, `recto` the right-hand one. */
export interface PdfRunningOptions {
  position: 'top' | 'bottom' | 'none';
  verso: RunningContent;
  recto: RunningContent;
  versoCustom: StoredText;
  rectoCustom: StoredText;
  partForm: 'heading' | 'title' | 'number';
  partJoin: 'comma' | 'dot' | 'dash';
  style: 'smallcaps' | 'italic' | 'regular';
  inFront: boolean;
  inBack: boolean;
}

interface PdfDraftOptions {
  /** "diagonal" is a watermark across the page, "top" and "bottom" a line at that edge. */
  mode: 'none' | 'diagonal' | 'top' | 'bottom';
  /** The watermark's words; empty for "DRAFT". */
  text: StoredText;
  /** "DRAFT" on the title and copyright pages. */
  marks: boolean;
  /** The writer's open comments as PDF comments. */
  notes: boolean;
}

/** How a picture is prepared for printing in black and white. Brightness and contrast run -50 to 50. */
export interface PictureAdjustment {
  /** Automatic levels. */
  auto: boolean;
  brightness: number;
  contrast: number;
}

export interface PdfPictureOptions extends PictureAdjustment {
  mode: 'color' | 'gray';
  /** A picture's own adjustments by its `src`, on top of the book's; see `pictureSettings`. */
  each: Record<string, Partial<PictureAdjustment>>;
  /** Pictures sharper than 300 ppi are set at 300 ppi. */
  reduce: boolean;
  upscale: boolean;
  /** `width` in pixels of 1/96 inch, `color` as "#rrggbb"; see `pictureBorder`. */
  border: { on: boolean; width: number; color: string };
}

export interface PdfIndexOptions {
  /** None until the writer has chosen: then on, but for fiction. */
  enabled: boolean | null;
  provider: string;
  model: string;
  /** Id of `INDEX_CATEGORIES` to whether its entries go into the index. */
  categories: Record<string, boolean>;
  /** "See" and "See also". */
  crossRefs: boolean;
}

/** How sharp a picture is where the PDF prints it, in pixels per inch. */
export interface PictureResolution {
  src: string;
  width: number;
  height: number;
  /** At its sharpest use. */
  ppi: number;
  /** At its softest use. */
  minPpi: number;
}

/** The options of a book's EPUB export, complete and valid after `mergeEpubOptions`. */
export interface EpubOptions {
  titlePage: boolean;
  cover: boolean;
  contentsPage: boolean;
  /** Lists a chapter's subheadings under it. */
  tocSubheadings: boolean;
  copyrightAtEnd: boolean;
  /** How far pictures are made smaller. */
  pictures: 'ereader' | 'small' | 'original';
  /** How a chapter's first paragraph begins. */
  opening: 'plain' | 'smallcaps' | 'dropcap' | 'dropcap-smallcaps';
  sceneBreak: 'asterisks' | 'asterism' | 'fleuron' | 'rule' | 'space';
  pcnOnTitlePage: boolean;
  titleSubtitle: boolean;
  titlePublisher: boolean;
  titleSeries: boolean;
  titleIsbn: boolean;
  banner: boolean;
  /** None leaves it to whether the book has an ISBN of its own for the e-book; see `epubShowsIsbns`. */
  showIsbns: boolean | null;
}

/** The wording of a series line, one for all books of a series. */
export interface SeriesNumbering {
  word: 'Book' | 'Volume' | 'Vol.' | 'No.' | '';
  numerals: 'arabic' | 'words' | 'roman';
  order: 'nameFirst' | 'numberFirst';
}
