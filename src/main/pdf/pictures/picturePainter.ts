import { type ImageSize, imageSize, jpegOrientation } from '../../../shared/book/images/index.ts';
import { PPI_SLACK } from '../../../shared/book/images/resolution.ts';
import {
  pictureMode,
  pictureSettings,
  reducesPictures,
  upscalesPictures,
} from '../../../shared/book/pdfOptions/index.ts';
import type { PdfOptions } from '../../../shared/book/types.ts';
import { newObject, openPicture, type PdfObject, srgb } from '../conformance.ts';
import type { ImageOp } from '../pages.ts';
import { isReadyForPdf } from './pictureFile.ts';
import {
  type ColorSpace,
  type ConvertedPixels,
  drawImageObject,
  effectivePpi,
  grayForPrint,
  jpegFrame,
  jpegObject,
  type PicturePixels,
  type PixelSize,
  PRINT_PPI,
  pixelImageObject,
  printSize,
  resample,
  toRgb,
} from './printImages/index.ts';
import { readPicture } from './readPicture.ts';

/** Reads a picture file's pixels as they are stored, whatever its EXIF orientation; fewer where that is enough for print. */
export type DecodePicture = (bytes: Uint8Array, printed?: PixelSize) => PicturePixels | Promise<PicturePixels>;
export type EncodeJpeg = (pixels: ConvertedPixels) => Uint8Array | null | Promise<Uint8Array | null>;

export interface PicturePainter {
  /** Begins with a picture that is painted soon. */
  prepare(op: PrintedPicture): void;
  /** Draws a picture upright into its size, with its top left corner at a place on the current page. */
  paint(op: PrintedPicture, x: number, y: number): Promise<void>;
  /** The pictures set at a lower or at a higher resolution than they have, by their path in the chapter. */
  readonly reduced: ReadonlySet<string>;
  readonly raised: ReadonlySet<string>;
}

type PrintedPicture = Pick<ImageOp, 'file' | 'src' | 'w' | 'h'>;

/** A picture of the document; one without an object is drawn by the PDF writer. */
interface PreparedPicture {
  readonly name: string;
  readonly object: PdfObject | undefined;
  readonly orientation: number;
}

/** Photographs at their print resolution, by size and file. They take longest, and a book may be drawn twice. */
export type PreparedJpegs = Map<string, { bytes: Uint8Array; width: number; height: number; storedWidth: number }>;

/** Prepares the pictures of a book for its PDF, those that the PDF writer cannot draw from their files. */
export function picturePainter(
  doc: PDFKit.PDFDocument,
  o: PdfOptions,
  decode?: DecodePicture,
  encodeJpeg?: EncodeJpeg,
  jpegs: PreparedJpegs = new Map(),
): PicturePainter {
  const { output } = o;
  const isGray = pictureMode(o) === 'gray';
  const limit = reducesPictures(o) ? PRINT_PPI : 0;
  const raise = upscalesPictures(o) ? PRINT_PPI : 0;

  const reduced = new Set<string>();
  const raised = new Set<string>();
  const prepared = new Map<string, Promise<PreparedPicture>>();
  /** Pictures that the document has as they are, by their file. */
  const opened = new Map<string, Buffer>();
  let tagged: ColorSpace | undefined;
  const colorSpace = (): ColorSpace => {
    if (output !== 'x3') return 'DeviceRGB';
    tagged ??= ['ICCBased', srgbObject(doc)];
    return tagged;
  };

  const isOffResolution = (size: ImageSize, wPt: number, hPt: number): boolean => {
    const ppi = effectivePpi(size, wPt, hPt);
    return (limit > 0 && ppi > limit + PPI_SLACK) || (ppi > 0 && ppi < raise - PPI_SLACK);
  };

  const noteResolution = (src: string, storedWidth: number, width: number): void => {
    if (width < storedWidth) reduced.add(src);
    if (width > storedWidth) raised.add(src);
  };

  const objectOf = async (
    key: string,
    bytes: Buffer,
    src: string,
    wPt: number,
    hPt: number,
  ): Promise<PdfObject | undefined> => {
    const known = jpegs.get(key);
    if (known) {
      noteResolution(src, known.storedWidth, known.width);
      return jpegObject(doc, known.bytes, known, colorSpace());
    }
    const size = imageSize(bytes);
    const frame = size.type === 'jpeg' ? jpegFrame(bytes) : undefined;
    if (!isGray && !(decode && isOffResolution(size, wPt, hPt)) && isReadyForPdf(bytes, o)) {
      if (output !== 'x3') return undefined;
      // The colours of PDF/X-3 carry a profile.
      if (frame?.components === 3) return jpegObject(doc, bytes, frame, colorSpace());
    }

    if (!decode) throw new Error('Pictures can be prepared for print only in the app.');
    const pixels = await decode(bytes, printSize(size, wPt, hPt, limit, raise));
    const img = isGray
      ? grayForPrint(pixels, pictureSettings(o, src), wPt, hPt, limit, raise)
      : resample(toRgb(pixels), printSize(pixels, wPt, hPt, limit, raise));
    noteResolution(src, size.width, img.width);
    const jpeg = !isGray && frame && (await encodeJpeg?.(img));
    if (!jpeg) return pixelImageObject(doc, img, colorSpace());
    jpegs.set(key, { bytes: jpeg, width: img.width, height: img.height, storedWidth: size.width });
    return jpegObject(doc, jpeg, img, colorSpace());
  };

  const prepare = async ({ file, src, w, h }: PrintedPicture, key: string, name: string): Promise<PreparedPicture> => {
    const bytes = await readPicture(file);
    const orientation = jpegOrientation(bytes);
    const [wPt, hPt] = orientation >= 5 ? [h, w] : [w, h];
    return { name, object: await objectOf(key, bytes, src, wPt, hPt), orientation };
  };

  // Two at a time: one is decoded while the other is converted. Each photograph takes a hundred megabytes meanwhile.
  const lanes: Promise<unknown>[] = [Promise.resolve(), Promise.resolve()];
  const preparedOnce = (op: PrintedPicture): Promise<PreparedPicture> => {
    const key = `${Math.round(op.w)} ${Math.round(op.h)} ${op.file}`;
    const known = prepared.get(key);
    if (known) return known;
    const lane = prepared.size % lanes.length;
    const name = `MlPic${prepared.size + 1}`;
    const picture = lanes[lane]!.then(() => prepare(op, key, name));
    lanes[lane] = picture.catch(() => {});
    prepared.set(key, picture);
    return picture;
  };

  return {
    reduced,
    raised,
    prepare(op) {
      void preparedOnce(op);
    },
    async paint(op, x, y) {
      const { file, w, h } = op;
      const { name, object, orientation } = await preparedOnce(op);
      if (object) drawImageObject(doc, object, name, x, y, w, h, orientation);
      else {
        const picture = opened.get(file) ?? openPicture(doc, await readPicture(file));
        opened.set(file, picture);
        doc.image(picture, x, y, { width: w, height: h });
      }
    },
  };
}

/** The sRGB profile as an object of the document, for colours that are tagged with it. */
function srgbObject(doc: PDFKit.PDFDocument): PdfObject {
  const object = newObject(doc, { N: 3 });
  object.end(srgb());
  return object;
}
