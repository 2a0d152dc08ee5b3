import * as pdfjs from 'pdfjs-dist';
import type { DocumentInitParameters, TextItem } from 'pdfjs-dist/types/src/display/api.d.ts';
import type { PdfTextItem, PdfTextPages } from '../../shared/import/types.ts';
import { readPdfPages } from './readPdfPages.ts';

/** Reads the text of PDFs. It is large: load it when there is one to read. */

pdfjs.GlobalWorkerOptions.workerSrc = new URL('pdfjs-dist/build/pdf.worker.min.mjs', import.meta.url).href;

/** Tables that PDFs in Chinese, Japanese and Korean need, by their paths. */
const CHARACTER_MAPS = import.meta.glob<string>('../../../node_modules/pdfjs-dist/cmaps/*.bcmap', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
});

/** Fetches what the reader asks for by name. It has fonts of its own from the system. */
class CharacterMaps {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = CHARACTER_MAPS[`../../../node_modules/pdfjs-dist/cmaps/${filename}`];
    const reply = address ? await fetch(address) : undefined;
    if (!reply?.ok) throw new Error(`There is no ${filename}.`);
    return new Uint8Array(await reply.arrayBuffer());
  }
}

const sourceOf = (data: Uint8Array): DocumentInitParameters => ({ data, BinaryDataFactory: CharacterMaps });

/** The words of a PDF for its import. `onProgress` hears of each page that is read. */
export const pdfImportPages = (
  data: Uint8Array,
  onProgress?: (page: number, pages: number) => void,
): Promise<PdfTextPages> => readPdfPages(pdfjs, sourceOf(data), onProgress);

const textItem = ({ str, transform, width, height }: TextItem): PdfTextItem => ({
  s: str,
  x: transform[4],
  y: transform[5],
  w: width,
  h: height,
});

/** The text of every page, in the order in which the page draws it. */
export async function pdfTextItems(data: Uint8Array): Promise<PdfTextItem[][]> {
  const loading = pdfjs.getDocument({ ...sourceOf(data), verbosity: 0 });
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
