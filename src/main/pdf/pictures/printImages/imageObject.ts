import { addPictureToPage, newObject, type PdfObject } from '../../conformance.ts';
import type { ConvertedPixels } from './pixels.ts';
import { encodeRows } from './png.ts';

export interface JpegFrame {
  readonly width: number;
  readonly height: number;
  readonly components: number;
}

/** Where a JPEG's picture begins, after all that is told about it; -1 when it does not get there. */
function frameStart(view: DataView): number {
  for (let at = 2; at + 10 <= view.byteLength && view.getUint8(at) === 0xff; at += 2 + view.getUint16(at + 2)) {
    const marker = view.getUint8(at + 1);
    if (marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc) return at;
  }
  return -1;
}

const viewOf = (bytes: Uint8Array): DataView => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** The size and the number of colours that a JPEG says it has; nothing when it does not get to say it. */
export function jpegFrame(bytes: Uint8Array): JpegFrame | undefined {
  const view = viewOf(bytes);
  const at = frameStart(view);
  if (at < 0) return undefined;
  return { height: view.getUint16(at + 5), width: view.getUint16(at + 7), components: view.getUint8(at + 9) };
}

const JPEG_END = Buffer.of(0xff, 0xd9);

/** Whether a JPEG's picture goes on to its end. The small one that cameras put before it has an end of its own. */
export const isWholeJpeg = (bytes: Buffer): boolean => bytes.includes(JPEG_END, Math.max(0, frameStart(viewOf(bytes))));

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
