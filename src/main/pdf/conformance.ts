import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { inflateSync } from 'node:zlib';
import PDFDocument from 'pdfkit';
import { authorLine } from '../../shared/book/copyright.ts';
import { isPdfX, PRINT_CONDITIONS } from '../../shared/book/pdfOptions/index.ts';
import type { Manifest, PdfOptions } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';

/** What the four types of PDF ask of a document, with all that reaches into the PDF writer for it. */

/** A colour as the PDF writer takes it: percents of four inks, or three channels to 255. */
export type Ink = [r: number, g: number, b: number] | [c: number, m: number, y: number, k: number];

/** So many per cent black in a PDF type's own colours: pure black ink, but for PDF/A, whose colours are sRGB. */
export const inkOf =
  ({ output }: Pick<PdfOptions, 'output'>) =>
  (k: number): Ink => {
    const gray = Math.round(255 * (1 - k / 100));
    return output === 'pdfa' ? [gray, gray, gray] : [0, 0, 0, k];
  };

/** A text of the book's record without characters that the XML in a PDF/A cannot hold, such as Word's line breaks. */
const infoText = (value: unknown): string =>
  textOf(value)
    .toWellFormed()
    .replaceAll(/[\p{Cc}\ufffe\uffff]/gu, ' ');

/** An empty document of the book's PDF type. */
export function newDocument(m: Manifest, o: PdfOptions, appName: string): PDFKit.PDFDocument {
  const author = infoText(authorLine(m));
  const subtitle = infoText(m.subtitle);
  const doc = new PDFDocument({
    autoFirstPage: false,
    bufferPages: true,
    font: '',
    pdfVersion: isPdfX(o) ? '1.3' : '1.7',
    ...(o.output === 'pdfa' && { subset: 'PDF/A-2b' as const }),
    info: {
      Title: infoText(m.title) || 'Untitled',
      Creator: appName,
      Producer: appName,
      ...(author.trim() && { Author: author }),
      ...(subtitle.trim() && { Subject: subtitle }),
    },
  });
  if (isPdfX(o)) markPdfX(doc, o);
  return doc;
}

/** An object of the document that others refer to. */
export interface PdfObject {
  data: Record<string, unknown>;
  end(content?: Uint8Array): void;
}

/** A picture file that the writer has opened; it becomes an object of the document when it is embedded. */
interface Picture {
  orientation?: number;
  obj: PdfObject | null;
  /** The compressed pixels of a PNG, until it is embedded. */
  imgData?: Uint8Array | null;
  embed(doc: PDFKit.PDFDocument): void;
}

/** What was drawn on a page, until it is written. */
export interface PageContent {
  buffer: Uint8Array[];
  compress: boolean;
}

/** What the writer keeps of a document and does not put into its types. Plain strings in a dictionary are names. */
interface Internals {
  info: { CreationDate: Date; ModDate?: Date };
  _root: PdfObject;
  _info: PdfObject;
  /** What text is set in now. */
  _font: unknown;
  _fontSize: number;
  page: {
    dictionary: PdfObject;
    xobjects: Record<string, PdfObject>;
    fonts: Record<string, unknown>;
    content: PageContent;
  };
  ref(data: Record<string, unknown>): PdfObject;
  openImage(bytes: Uint8Array): Picture;
}

/** All that reaches into the PDF writer goes by this. */
export const internals = (doc: PDFKit.PDFDocument): Internals => doc as unknown as Internals;

/** A new object of the document; it is written with its content when it is ended. */
export const newObject = (doc: PDFKit.PDFDocument, data: Record<string, unknown>): PdfObject =>
  internals(doc).ref(data);

/** Puts a picture among those that the current page can draw, under a name. */
export const addPictureToPage = (doc: PDFKit.PDFDocument, name: string, picture: PdfObject): void => {
  internals(doc).page.xobjects[name] = picture;
};

/** A picture as the writer's own `image` takes it. It is drawn upright by its EXIF orientation, or by the one given. */
export function openPicture(doc: PDFKit.PDFDocument, bytes: Uint8Array, orientation?: number): Buffer {
  const picture = internals(doc).openImage(bytes);
  if (orientation) picture.orientation = orientation;
  try {
    // The writer would copy them unread, and damaged ones spoil the file.
    if (picture.imgData) inflateSync(picture.imgData);
    if (!picture.obj) picture.embed(doc);
  } catch (error) {
    // A document with an object left open never ends.
    picture.obj?.end();
    throw error;
  }
  return picture as unknown as Buffer;
}

/** A new page in the book's size. For a printer it says where it is trimmed: at its edges. */
export function addPage(doc: PDFKit.PDFDocument, o: PdfOptions, W: number, H: number): void {
  doc.addPage({ size: [W, H], margin: 0 });
  if (isPdfX(o)) internals(doc).page.dictionary.data.TrimBox = [0, 0, W, H];
}

/** Marks a document as PDF/X, with the printing condition that it is made for. */
function markPdfX(doc: PDFKit.PDFDocument, { output, printCondition }: PdfOptions): void {
  const version =
    output === 'x1a'
      ? { GTS_PDFXVersion: new String('PDF/X-1:2001'), GTS_PDFXConformance: new String('PDF/X-1a:2001') }
      : { GTS_PDFXVersion: new String('PDF/X-3:2002') };
  writeIntoInfo(doc, { ...version, Trapped: 'False' });
  const { info, _root } = internals(doc);
  info.ModDate = info.CreationDate;

  const condition = PRINT_CONDITIONS.find(({ id }) => id === printCondition) ?? PRINT_CONDITIONS[0]!;
  const intent = newObject(doc, {
    Type: 'OutputIntent',
    S: 'GTS_PDFX',
    OutputConditionIdentifier: new String(condition.identifier),
    OutputCondition: new String(condition.info),
    Info: new String(condition.info),
    RegistryName: new String('http://www.color.org'),
  });
  intent.end();
  _root.data.OutputIntents = [intent];
}

/**
 * Puts entries themselves into the document's information, as PDF/X asks: the writer makes an object of each of its own
 * ones, and knows no names there. It makes the dictionary when the document ends.
 */
function writeIntoInfo(doc: PDFKit.PDFDocument, entries: Record<string, unknown>): void {
  let written: PdfObject;
  Object.defineProperty(doc, '_info', {
    get: () => written,
    set(dictionary: PdfObject) {
      Object.assign(dictionary.data, entries);
      written = dictionary;
    },
  });
}

let profile: Uint8Array | undefined;

/** The sRGB colour profile that the PDF writer carries. */
export function srgb(): Uint8Array {
  const writer = dirname(createRequire(import.meta.url).resolve('pdfkit'));
  profile ??= readFileSync(join(writer, 'data/sRGB_IEC61966_2_1.icc'));
  return profile;
}
