import PDFDocument from 'pdfkit';
import { isPdfX } from '../../shared/book/pdfOptions/index.ts';
import type { Manifest, PdfOptions } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';

/** A colour as the PDF writer takes it: percents of four inks, or three channels to 255. */
export type Ink = [r: number, g: number, b: number] | [c: number, m: number, y: number, k: number];

/** So many per cent black in a PDF type's own colours: pure black ink, but for PDF/A, whose colours are sRGB. */
export const inkOf =
  ({ output }: Pick<PdfOptions, 'output'>) =>
  (k: number): Ink => {
    const gray = Math.round(255 * (1 - k / 100));
    return output === 'pdfa' ? [gray, gray, gray] : [0, 0, 0, k];
  };

/** An empty document of the book's PDF type. */
export function newDocument(m: Manifest, o: PdfOptions, appName: string): PDFKit.PDFDocument {
  const author = textOf(m.author);
  const subtitle = textOf(m.subtitle);
  return new PDFDocument({
    autoFirstPage: false,
    font: '',
    pdfVersion: isPdfX(o) ? '1.3' : '1.7',
    ...(o.output === 'pdfa' && { subset: 'PDF/A-2b' as const }),
    info: {
      Title: textOf(m.title) || 'Untitled',
      Creator: appName,
      Producer: appName,
      ...(author.trim() && { Author: author }),
      ...(subtitle.trim() && { Subject: subtitle }),
    },
  });
}
