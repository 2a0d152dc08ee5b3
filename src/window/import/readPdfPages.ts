import type { PDFDocumentLoadingTask, PDFPageProxy } from 'pdfjs-dist';
import type { DocumentInitParameters, TextContent, TextItem } from 'pdfjs-dist/types/src/display/api.d.ts';
import type { PdfTextPages } from '../../shared/import/types.ts';

/** What is used of the library that reads PDFs. */
export interface PdfReader {
  getDocument(source: DocumentInitParameters): PDFDocumentLoadingTask;
  OPS: Record<string, number>;
}

/** What paints pictures: one by one, in groups, or again and again. */
const PICTURE_OPERATORS = [
  'paintImageXObject',
  'paintImageXObjectRepeat',
  'paintInlineImageXObject',
  'paintInlineImageXObjectGroup',
  'paintImageMaskXObject',
  'paintImageMaskXObjectGroup',
  'paintImageMaskXObjectRepeat',
];

type Fonts = PdfTextPages['fonts'];
type FontObject = Partial<Fonts[string]>;

const rounded = (value: number): number => Math.round(value * 10) / 10;

/** The words of a PDF with their places and fonts, and how many pictures each page has. */
export async function readPdfPages(
  { getDocument, OPS }: PdfReader,
  source: DocumentInitParameters,
  onProgress?: (page: number, pages: number) => void,
): Promise<PdfTextPages> {
  const pictureOperators = new Set(PICTURE_OPERATORS.map((name) => OPS[name]));
  const loading = getDocument({ ...source, verbosity: 0, fontExtraProperties: true });
  try {
    const pdf = await loading.promise;
    const read: PdfTextPages = { pages: [], fonts: {} };
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      const { fnArray } = await page.getOperatorList(); // loads the page's fonts, too
      const content = await page.getTextContent();
      const [left = 0, bottom = 0, right = 0, top = 0] = page.view;
      read.pages.push({
        w: rounded(right - left),
        h: rounded(top - bottom),
        items: content.items.flatMap((item) => ('str' in item ? wordsOf(item, left, bottom) : [])),
        images: fnArray.filter((operator) => pictureOperators.has(operator)).length,
      });
      addFonts(read.fonts, page, content);
      page.cleanup();
      onProgress?.(number, pdf.numPages);
    }
    return read;
  } finally {
    await loading.destroy();
  }
}

/** A piece of text; none for turned text, such as a stamp or what stands on a book's spine. */
function wordsOf({ str, transform, width, height, fontName }: TextItem, left: number, bottom: number) {
  const [a, b, c, d, x, y] = transform as [number, number, number, number, number, number];
  if (!str || Math.abs(b) > Math.abs(a) * 0.05 + 0.01) return [];
  return {
    s: str,
    x: rounded(x - left),
    y: rounded(y - bottom),
    w: rounded(width),
    h: rounded(Math.hypot(c, d) || height),
    f: fontName,
  };
}

function addFonts(fonts: Fonts, page: PDFPageProxy, { items, styles }: TextContent): void {
  for (const item of items) {
    if (!('str' in item) || !item.str || fonts[item.fontName]) continue;
    const font = fontObject(page, item.fontName);
    fonts[item.fontName] = {
      name: font?.name || styles[item.fontName]?.fontFamily || '',
      bold: Boolean(font?.bold),
      italic: Boolean(font?.italic),
      black: Boolean(font?.black),
    };
  }
}

function fontObject({ commonObjs }: PDFPageProxy, key: string): FontObject | null {
  try {
    return commonObjs.has(key) ? commonObjs.get(key) : null;
  } catch {
    return null; // its name in the text's styles has to do
  }
}
