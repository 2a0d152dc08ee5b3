/** A chapter's pictures: their record and their line in the text, their size on the page, and what their files say. */
export { captionFace } from '../captions.ts';
export {
  type FigureInput,
  figureAttributes,
  figureDefaults,
  figureToMd,
  normalizeFigure,
  pictureLine,
  WRAPS,
} from './figure.ts';
export { captionTurn, type FigureBox, figureBox, isQuarterTurn, rotationBeforeFlip } from './layout.ts';
export { type ImageSize, imageSize, jpegOrientation } from './pixels.ts';
export { effectiveDpi, PICTURE_PPI, ppiNote } from './resolution.ts';

/** The folder of a book's pictures, inside the book's folder. */
export const IMAGE_DIR = 'images';

/** A short title of an entry of the book's picture list. */
export const pictureTitle = (picture: { src: string; caption?: string; description?: string }): string =>
  picture.caption?.trim() || picture.description?.trim() || picture.src.slice(picture.src.lastIndexOf('/') + 1);
