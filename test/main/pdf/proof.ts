import { resolve } from 'node:path';
import PDFDocument from 'pdfkit';
import { openFace, registerFace } from '../../../src/main/pdf/faces.ts';
import { Measurer } from '../../../src/main/pdf/text/index.ts';

const FACES = {
  R: '400Regular/EBGaramond_400Regular',
  I: '400Regular_Italic/EBGaramond_400Regular_Italic',
  B: '700Bold/EBGaramond_700Bold',
  BI: '700Bold_Italic/EBGaramond_700Bold_Italic',
};

/** Makes EB Garamond every family of a document. */
export function registerBook(doc: PDFKit.PDFDocument): void {
  for (const prefix of ['', 'D', 'C', 'K']) {
    for (const [key, file] of Object.entries(FACES)) {
      const face = openFace(resolve(`node_modules/@expo-google-fonts/eb-garamond/${file}.ttf`));
      registerFace(doc, prefix + key, face);
    }
  }
}

/** A measurer over a document without pages. */
export function measurer(): Measurer {
  const doc = new PDFDocument({ autoFirstPage: false });
  registerBook(doc);
  return new Measurer(doc);
}
