import type { ComponentType, ReactNode } from 'react';
import type { PdfOptions } from '../../shared/book/types.ts';
import type { ExportPreview } from '../../shared/export/types.ts';

/** What the settings of the print PDF are given. They keep no copy: each change is a whole new record. */
export interface PdfOptionsPanelProps {
  value: PdfOptions;
  onChange: (options: PdfOptions) => void;
  fonts: ExportPreview['fonts'];
  hasCover: boolean;
  book: ExportPreview['book'];
  words: number;
  chapters: number;
  /** The last preview that was built in this dialog. */
  lastBuild: { pages: number; gutter: number } | undefined;
  bookId: string;
  fiction: boolean;
  openNotes: number;
  index: ExportPreview['index'];
  setIndex: (index: ExportPreview['index']) => void;
  /** None until the book's details are loaded. */
  copyrightEditor: ReactNode;
}

interface PdfParts {
  PdfOptionsPanel: ComponentType<PdfOptionsPanelProps>;
  /** The window that shows the PDF before it is exported: `export:pdfPreview`. */
  hasPreview: true;
}

/** What the dialog has for the print PDF besides its export. It offers nothing that does not stand. */
export const pdfParts: Partial<PdfParts> = {};
