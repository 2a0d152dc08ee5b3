import type { RunningSample } from '../book/structure/index.ts';
import type { EpubOptions, PcnMode, PdfOptions } from '../book/types.ts';
import type { FontChoice, IndexPreviewRow, PdfBuildNotices } from '../pdf/types.ts';

export const FORMATS = ['docx', 'odt', 'md', 'txt', 'pdf', 'epub'] as const;
export type ExportFormat = (typeof FORMATS)[number];

/** The writer left a dialog or stopped a build. */
export interface Canceled {
  canceled: true;
}

export interface ExportRequest {
  /** Names the build for `export:cancel`. */
  buildToken: string;
  includeTitlePage?: boolean;
  pdf?: PdfOptions;
  epub?: EpubOptions;
  sceneBreaks?: 'standard' | 'escaped';
  includeNotes?: boolean;
  docPage?: string;
  banner?: boolean;
  /** Marks the proposed file name as a backup of that day. */
  backupDate?: string;
  /** No dialog is shown when it is given. */
  filePath?: string;
}

export interface ExportResult extends Partial<PdfBuildNotices> {
  canceled?: undefined;
  file: string;
  pcn: string;
  pcnReused: boolean;
  indexWanted: boolean;
  indexMissing: boolean;
  bytes?: number;
  pictureBytes?: number;
  originalPictureBytes?: number;
  imageFolder?: string | null;
}

export interface SeriesPageSettings {
  enabled: boolean;
  place: 'front' | 'back';
  toc: boolean;
  /** The text at the top of the page. */
  blurb: string;
}

/** What the Export dialog and Book details know of a book before it is exported. */
export interface ExportPreview {
  /** The control number that the next export would get; empty for none. */
  pcn: string;
  /** That number is the last one again. */
  pcnReused: boolean;
  pcnMode: PcnMode;
  pcnEnabled: boolean;
  lastPcn: string;
  hasCopyright: boolean;
  fiction: boolean;
  /** The file name that each format would be saved under. */
  names: Record<ExportFormat, string>;
  lastExportDir: string;
  pdf: PdfOptions;
  hasCover: boolean;
  fonts: FontChoice[];
  words: number;
  chapters: number;
  sceneBreaks: 'standard' | 'escaped';
  docPage: string;
  openNotes: number;
  book: {
    title: string;
    subtitle: string;
    authorLine: string;
    publisher: string;
    language: string;
    running: RunningSample;
  };
  index: {
    generated: string;
    provider: string;
    model: string;
    entries: number;
    preview: IndexPreviewRow[];
  } | null;
  epub: EpubOptions;
  language: string;
  /** The book's series line; empty for none. */
  series: string;
  seriesPage: { id: string; name: string; books: number; page: SeriesPageSettings } | null;
  ebookIsbns: string[];
  banner: boolean;
}

export interface ExportPictures {
  pictures: {
    src: string;
    caption: string;
    chapter: string;
    found: boolean;
    width: number;
    height: number;
    bytes: number;
  }[];
  /** By picture path; an empty text marks a decorative picture. */
  descriptions: Record<string, string>;
}

export interface EpubSize {
  bytes: number;
  pictureBytes: number;
  originalPictureBytes: number;
}
