import type { PdfTextItem } from '../../../shared/import/types.ts';

/** The text of a PDF that the writer has picked, page by page. What reads it is fetched now. */
export async function loadPdfTextItems(address: string): Promise<PdfTextItem[][]> {
  const [{ pdfTextItems }, file] = await Promise.all([import('../../import/pdfText.ts'), fetch(address)]);
  if (!file.ok) throw new Error('the file is not there');
  return pdfTextItems(new Uint8Array(await file.arrayBuffer()));
}
