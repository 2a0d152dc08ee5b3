import type { ExportFormat, SeriesPageSettings } from './types.ts';

interface FormatChoice {
  readonly id: ExportFormat;
  readonly label: string;
  /** Whom it is for. */
  readonly short: string;
  /** What comes out. */
  readonly text: string;
}

/** The formats as the writer chooses between them. */
export const EXPORT_FORMATS: readonly FormatChoice[] = [
  {
    id: 'pdf',
    label: 'Print PDF',
    short: 'Print-ready pages for a paperback or hardcover.',
    text: 'Print-ready interior at a book trim size: embedded fonts, mirrored margins, page numbers, running heads, optional contents and DRAFT marks.',
  },
  {
    id: 'epub',
    label: 'E-book (EPUB)',
    short: 'For Kindle, Apple Books, Kobo and other e-book stores.',
    text: 'Reflowable e-book for Kindle (upload it to KDP), Apple Books, Kobo, Google Play and others: table of contents, cover, title and copyright pages, pictures with captions.',
  },
  {
    id: 'docx',
    label: 'Word (DOCX)',
    short: 'A formatted manuscript for Microsoft Word.',
    text: 'Formatted manuscript: title page, copyright page, page breaks, chapter headings, italics and pictures.',
  },
  {
    id: 'odt',
    label: 'OpenDocument (ODT)',
    short: 'The same manuscript for LibreOffice or Google Docs.',
    text: 'The same manuscript layout for LibreOffice, Google Docs and other office suites, pictures included.',
  },
  {
    id: 'md',
    label: 'Markdown (MD)',
    short: 'Text with headings and italics marked in Markdown.',
    text: 'Headings, italics, bold and scene breaks preserved as Markdown; pictures are copied to a folder beside the file.',
  },
  {
    id: 'txt',
    label: 'Plain text (TXT)',
    short: 'Unformatted text.',
    text: 'Unformatted text; headings and scene breaks kept, emphasis removed, pictures listed by caption.',
  },
];

/** What the writer reads while a PDF is built. */
export const PDF_STAGE_TEXTS: Readonly<Record<string, string>> = {
  prepare: 'Getting the fonts and pictures ready…',
  layout: 'Laying out the pages…',
  relayout: 'Laying out the pages again for an inside margin that fits the page count…',
  render: 'Drawing the pages…',
  save: 'Saving the PDF…',
};

export const SERIES_PAGE_PLACES: readonly {
  readonly id: SeriesPageSettings['place'];
  readonly label: string;
  readonly hint: string;
}[] = [
  { id: 'back', label: 'Back matter', hint: 'the last page of the book' },
  { id: 'front', label: 'Front matter', hint: 'after the title and copyright pages' },
];

/** The file name of an export that is kept as a backup of a day: "2026-12-24". */
export const backupName = (name: string, day: string): string => name.replace(/(?=\.[^.]*$)/, ` (backup ${day})`);
