import { type PdfPageCounts, pdfStats } from '../../shared/import/pdf/index.ts';
import type { ImportAnalysis } from '../../shared/import/types.ts';
import { messageOf } from '../app/request.ts';
import type { analyzePdf, readPdfInWindow } from './readPdf.ts';

/** What became of a manuscript that was to be read. */
export type AnalysisResult = { analysis: ImportAnalysis } | { cancelled: true };

/** How far a PDF has been read; without pages it is still opening. */
export interface ReadingProgress {
  page: number;
  pages: number;
}

/** What the writer answers when a PDF would lose something. */
export type PdfChoice = 'import' | 'cancel' | 'converting';

export interface AnalysisTools {
  analyze: (file: string) => Promise<ImportAnalysis>;
  readPdf: typeof readPdfInWindow;
  analyzePdf: typeof analyzePdf;
  /** Told nothing once the PDF is read. */
  onReading: (progress?: ReadingProgress) => void;
  /** Asks the writer about a PDF with scans or pictures. */
  check: (file: string, counts: PdfPageCounts) => Promise<PdfChoice>;
  /** Nobody waits for the manuscript any more. */
  signal: AbortSignal;
}

/** Has a manuscript read. The words of a PDF are read here, in the window. */
export async function analyzeManuscript(file: string, tools: AnalysisTools): Promise<AnalysisResult> {
  if (!/\.pdf$/i.test(file)) return { analysis: await tools.analyze(file) };
  const read = await readPages(file, tools);
  const counts = pdfStats(read);
  const isComplete = !counts.scannedPages && !counts.images;
  if (!isComplete && (await tools.check(file, counts)) !== 'import') return { cancelled: true };
  return { analysis: await tools.analyzePdf(file, read) };
}

async function readPages(file: string, { readPdf, onReading, signal }: AnalysisTools) {
  onReading({ page: 0, pages: 0 });
  try {
    return await readPdf(file, (page, pages) => {
      signal.throwIfAborted();
      onReading({ page, pages });
    });
  } catch (error) {
    const message = messageOf(error);
    throw new Error(
      /password/i.test(message)
        ? 'This PDF is password-protected. Open it in a PDF editor, save a copy without the password, and import that.'
        : `This file could not be read as a PDF (${message}).`,
    );
  } finally {
    onReading();
  }
}
