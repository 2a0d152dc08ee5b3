import { addPictureToPage, newObject, type PdfObject } from '../../conformance.ts';
import type { JpegFrame } from './jpegFrame.ts';
import type { ConvertedPixels } from './pixels.ts';
import { encodeRows } from './png.ts';

/** A colour space as a PDF names it: a name, or one made of parts. */
export type ColorSpace = string | [string, PdfObject];

/** A new picture of the document, stored as a JPEG file's own bytes. */
export function jpegObject(
  doc: PDFKit.PDFDocument,
  bytes: Uint8Array,
  { width, height }: Pick<JpegFrame, 'width' | 'height'>,
  colorSpace: ColorSpace,
): PdfObject {
  return imageObject(doc, { Width: width, Height: height, ColorSpace: colorSpace, Filter: 'DCTDecode' }, bytes);
}

/** A new picture of the document, stored without loss; gray pixels are gray there, others in the colour space. */
export function pixelImageObject(
  doc: PDFKit.PDFDocument,
  img: ConvertedPixels,
  colorSpace: ColorSpace = 'DeviceRGB',
): PdfObject {
  const { width, height, channels } = img;
  const entries = {
    Width: width,
    Height: height,
    ColorSpace: channels === 1 ? 'DeviceGray' : colorSpace,
    Filter: 'FlateDecode',
    DecodeParms: { Predictor: 15, Colors: channels, BitsPerComponent: 8, Columns: width },
  };
  return imageObject(doc, entries, encodeRows(img));
}

function imageObject(doc: PDFKit.PDFDocument, entries: Record<string, unknown>, bytes: Uint8Array): PdfObject {
  const object = newObject(doc, { Type: 'XObject', Subtype: 'Image', BitsPerComponent: 8, ...entries });
  object.end(bytes);
  return object;
}

/**
 * How the parts of a stored picture lie when it is seen upright, by its EXIF orientation. The first three numbers make
 * how far across a point is, the others how far down: a constant, a share of its place across the stored picture, and
 * one of its place down it.
 */
const ORIENTATIONS = [
  [0, 1, 0, 0, 0, 1],
  [1, -1, 0, 0, 0, 1],
  [1, -1, 0, 1, 0, -1],
  [0, 1, 0, 1, 0, -1],
  [0, 0, 1, 0, 1, 0],
  [1, 0, -1, 0, 1, 0],
  [1, 0, -1, 1, -1, 0],
  [0, 0, 1, 1, -1, 0],
] as const;

/** Draws a picture of the document into a box on the current page, upright by the EXIF orientation of its file. */
export function drawImageObject(
  doc: PDFKit.PDFDocument,
  object: PdfObject,
  name: string,
  x: number,
  y: number,
  w: number,
  h: number,
  orientation = 1,
): void {
  addPictureToPage(doc, name, object);
  const [x0, xAcross, xDown, y0, yAcross, yDown] = ORIENTATIONS[orientation - 1] ?? ORIENTATIONS[0];
  doc.save();
  // A picture fills a square of one unit that begins at its lower left corner.
  doc.transform(w * xAcross, h * yAcross, -w * xDown, -h * yDown, x + w * (x0 + xDown), y + h * (y0 + yDown));
  doc.addContent(`/${name} Do`);
  doc.restore();
}
