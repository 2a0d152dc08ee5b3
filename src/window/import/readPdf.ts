import type { ImportAnalysis, PdfTextPages } from '../../shared/import/types.ts';
import { ipcInvoke } from '../app/request.ts';

/** The words of a PDF that the writer has picked. What reads it is fetched now. */
export async function readPdfInWindow(
  file: string,
  onProgress?: (page: number, pages: number) => void,
): Promise<PdfTextPages> {
  const address = await ipcInvoke('import:readPdf', file);
  const [{ pdfImportPages }, reply] = await Promise.all([import('./pdfText.ts'), fetch(address)]);
  if (!reply.ok) throw new Error('the file is not there any more');
  return pdfImportPages(new Uint8Array(await reply.arrayBuffer()), onProgress);
}

/** So many pages take neither process longer than a moment to hand over. */
const PAGES_AT_ONCE = 20;

/** Has a PDF analysed whose words were read here. */
export async function analyzePdf(file: string, { pages, fonts }: PdfTextPages): Promise<ImportAnalysis> {
  for (let from = 0; from < pages.length; from += PAGES_AT_ONCE) {
    const piece = pages.slice(from, from + PAGES_AT_ONCE);
    await ipcInvoke('import:pdfPages', file, from, JSON.stringify(piece));
  }
  return ipcInvoke('import:analyze', file, { pdf: fonts });
}
