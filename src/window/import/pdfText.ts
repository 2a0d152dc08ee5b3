import { GlobalWorkerOptions, getDocument } from 'pdfjs-dist';
import type { TextItem } from 'pdfjs-dist/types/src/display/api.d.ts';
import type { PdfTextItem } from '../../shared/ai/pangramReport.ts';

/** Reads the text of PDFs. It is large: load it when there is one to read. */

GlobalWorkerOptions.workerSrc = new URL('pdfjs-dist/build/pdf.worker.min.mjs', import.meta.url).href;

const textItem = ({ str, transform, width, height }: TextItem): PdfTextItem => ({
  s: str,
  x: transform[4],
  y: transform[5],
  w: width,
  h: height,
});

/** The text of every page, in the order in which the page draws it. */
export async function pdfTextItems(data: Uint8Array): Promise<PdfTextItem[][]> {
  const loading = getDocument({ data, verbosity: 0 });
  try {
    const pdf = await loading.promise;
    const pages: PdfTextItem[][] = [];
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      const { items } = await page.getTextContent();
      pages.push(items.flatMap((item) => ('str' in item ? textItem(item) : [])));
      page.cleanup();
    }
    return pages;
  } finally {
    await loading.destroy();
  }
}
