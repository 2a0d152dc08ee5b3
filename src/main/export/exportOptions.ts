import { type CopyrightBlock, type CopyrightOptions, copyrightBlocks, isbnLine } from '../../shared/book/copyright.ts';
import type { DocPage } from '../../shared/book/docPages.ts';
import { cleanPictureDescriptions, ebookIsbns, epubShowsIsbns } from '../../shared/book/epubOptions.ts';
import { bookLanguage } from '../../shared/book/languages.ts';
import { ESCAPED_SCENE_BREAK, STANDARD_SCENE_BREAK } from '../../shared/book/markdown/index.ts';
import type { BookNotes, EpubOptions, Manifest, PdfOptions } from '../../shared/book/types.ts';
import type { IndexTerm } from '../../shared/pdf/types.ts';
import type { BookReferences } from '../../shared/references/bookReferences.ts';
import type { BuildStage } from '../pdf/layoutRun.ts';
import type { ExportBanner } from './banner.ts';
import type { LoadedPicture, Pictures } from './loadPictures.ts';

export type SceneBreakStyle = 'standard' | 'escaped';

/** A picture in memory. */
export type PictureData = Pick<LoadedPicture, 'type' | 'w' | 'h'> & { buf: Uint8Array };

/** Makes a smaller copy of a picture for an e-book. */
export type ShrinkPicture = <Picture extends PictureData>(
  picture: Picture,
  sizeId: EpubOptions['pictures'],
  options?: { cover?: boolean },
) => Promise<Picture>;

/** What an e-book is given besides; `epubExportOptions` makes it from the book's own options. */
export interface EpubExportOptions {
  /** The lines of the title page under the title. */
  epubTitle: { subtitle: boolean; publisher: boolean; series: string; isbns: string[] };
  includeTitlePage: boolean;
  includeCover: boolean;
  contentsPage: boolean;
  tocSubheadings: boolean;
  copyrightAtEnd: boolean;
  opening: EpubOptions['opening'];
  pcnOnTitlePage: boolean;
  epubSceneBreak: EpubOptions['sceneBreak'];
  pictureSize: EpubOptions['pictures'];
  pictureDescriptions: Record<string, string>;
  showIsbns: boolean;
}

/** What every writer is given besides the book; each reads what concerns its format. */
export interface ExportOptions extends Partial<EpubExportOptions> {
  /** The control number that the export prints; empty for none. */
  pcn?: string;
  /** The book's folder. */
  bookDir?: string;
  coverPath?: string | null;
  banner?: ExportBanner | null;
  /** Of the book with its series page. */
  refs?: BookReferences | null;
  /** The writer's open comments by chapter id. */
  notes?: BookNotes | null;

  /** The print PDF's options, and the terms of its index. */
  pdf?: PdfOptions | null;
  indexTerms?: readonly IndexTerm[] | null;
  onProgress?: (fraction: number, stage: BuildStage | 'save') => void;
  /** Ends the making of the PDF. */
  signal?: AbortSignal;
  /** The PDF goes with its window: no crash of the system needs to leave it whole. */
  isPassing?: boolean;

  /** The page of a manuscript. */
  page?: DocPage;
  sceneBreaks?: SceneBreakStyle;
  /** Prints the writer's comments in manuscripts and texts. A PDF goes by its draft options instead. */
  includeNotes?: boolean;
  /** Where the pictures of a Markdown file lie, as its links begin. */
  imagePrefix?: string;
  pictures?: Pictures;
  shrinkPicture?: ShrinkPicture;
}

/** The copyright page, line by line. */
export const copyrightLines = (m: Manifest, pcn = '', options: Omit<CopyrightOptions, 'pcn'> = {}): CopyrightBlock[] =>
  copyrightBlocks(m, { ...options, pcn });

/**
 * The language of a manuscript by the parts of its name: a word processor checks the spelling by it. Serbian alone has two
 * scripts in one country.
 */
export function documentLanguage(m: Manifest): { language: string; script?: string; country: string } {
  const { language, script, region = '' } = new Intl.Locale(bookLanguage(m)).maximize();
  return { language, ...(language === 'sr' && script && { script }), country: region };
}

/** The line of a scene break in manuscripts and texts. */
export const sceneBreakText = (style?: SceneBreakStyle): string =>
  style === 'escaped' ? ESCAPED_SCENE_BREAK : STANDARD_SCENE_BREAK;

/** What an e-book with these options is given; `series` is the book's series line, empty for none. */
export const epubExportOptions = (m: Manifest, options: EpubOptions, series = ''): EpubExportOptions => ({
  epubTitle: {
    subtitle: options.titleSubtitle,
    publisher: options.titlePublisher,
    series: options.titleSeries ? series : '',
    isbns: options.titleIsbn ? ebookIsbns(m).map(isbnLine) : [],
  },
  includeTitlePage: options.titlePage,
  includeCover: options.cover,
  contentsPage: options.contentsPage,
  tocSubheadings: options.tocSubheadings,
  copyrightAtEnd: options.copyrightAtEnd,
  opening: options.opening,
  pcnOnTitlePage: options.pcnOnTitlePage,
  epubSceneBreak: options.sceneBreak,
  pictureSize: options.pictures,
  pictureDescriptions: cleanPictureDescriptions(m.pictureDescriptions),
  showIsbns: epubShowsIsbns(m, options),
});
