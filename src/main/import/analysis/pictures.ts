import { imageSize } from '../../../shared/book/images/index.ts';
import { runsToMd } from '../../../shared/book/markdown/index.ts';
import type { ImportParagraph, ImportPicture, ImportRun } from '../../../shared/import/paragraphs.ts';
import { captionKey, IMPORT_IMAGE_PREFIX } from '../../../shared/import/pictures.ts';
import type { ImportSection } from '../../../shared/import/types.ts';
import { pictureSource } from '../../library/pictures/bookPictures.ts';
import { pictureCodec, toPng } from '../../pictureCodec.ts';
import { MAX_PICTURE } from '../readers/markdownPicture.ts';

/** A picture of the manuscript with its place in the review. */
export interface FoundPicture extends ImportPicture {
  caption: string;
  /** The caption is an italic paragraph below the picture. */
  italicCaption: boolean;
  /** Of the first section that shows it; empty for none. */
  sectionId: string;
}

/** The pictures that the paragraphs show, in the order of the file. */
export function picturesOf(
  images: readonly ImportPicture[],
  paras: readonly ImportParagraph[],
  sections: readonly ImportSection[],
): FoundPicture[] {
  const figures = new Map(paras.flatMap(({ figure }) => (figure ? [[figure.imageId, figure] as const] : [])));
  const places = new Map<string, string>();
  const source = new RegExp(`${IMPORT_IMAGE_PREFIX}([\\w-]+)(?=[ )])`, 'g');
  for (const { id, md } of sections)
    for (const [, imageId = ''] of md.matchAll(source)) if (!places.has(imageId)) places.set(imageId, id);
  return images.flatMap((image) => {
    const figure = figures.get(image.id);
    if (!figure) return [];
    return {
      ...image,
      caption: figure.caption || (figure.italicCaption ?? ''),
      italicCaption: !figure.caption && figure.italicCaption !== undefined,
      sectionId: places.get(image.id) ?? '',
    };
  });
}

/** The caption of a picture as chapter text, which comes in the place of the picture. */
export interface CaptionText {
  imageId: string;
  md: string;
  /** It is a paragraph of the manuscript, offered as the caption. */
  isParagraph: boolean;
}

/** The captions by the places where their pictures are shown. */
export function captionTexts(paras: readonly ImportParagraph[]): Map<string, CaptionText> {
  const captions = new Map<string, CaptionText>();
  const add = (imageId: string, caption: string, runs: readonly ImportRun[], isParagraph: boolean) =>
    captions.set(captionKey(imageId, caption), { imageId, md: runsToMd(runs), isParagraph });
  for (const { figure, captionFor, text, runs } of paras)
    if (captionFor) add(captionFor, text, runs, true);
    else if (figure?.caption) add(figure.imageId, figure.caption, [{ text: figure.caption, i: true }], false);
  return captions;
}

/** A picture as a book can store it: PNG or JPEG. */
export interface PreparedPicture {
  data: Uint8Array;
  /** The source that it will have in the book's chapters. */
  src: string;
  width: number;
  height: number;
  /** A small copy as a data address; empty when none could be made. */
  thumb: string;
}

const THUMB_WIDTH = 320;

/** Null for a picture that cannot be stored. */
export async function preparePicture(bytes: Uint8Array, name = ''): Promise<PreparedPicture | null> {
  const isStorable = ['png', 'jpeg'].includes(imageSize(bytes).type);
  const data = isStorable ? bytes : await toPng(bytes).catch(() => null);
  const src = data && data.length <= MAX_PICTURE && pictureSource(data, name);
  if (!src) return null;
  const { width, height } = imageSize(data);
  return { data, src, width, height, thumb: await thumbOf(data, THUMB_WIDTH) };
}

async function thumbOf(bytes: Uint8Array, maxWidth: number): Promise<string> {
  const picture = await pictureCodec.decode(bytes);
  if (!picture) return '';
  const { width, height, toJpeg } = picture;
  const small = width > maxWidth ? { height: Math.max(1, Math.round((height * maxWidth) / width)) } : {};
  const jpeg = await toJpeg({ quality: 80, ...small }).catch(() => null);
  return jpeg ? `data:image/jpeg;base64,${Buffer.from(jpeg).toString('base64')}` : '';
}

export interface PreparedCover {
  jpeg: Uint8Array;
  view: { width: number; height: number; thumb: string };
}

/** In pixels. */
const COVER = { minSide: 200, maxHeight: 3600, thumbWidth: 240 };

/** An e-book's cover as a book stores it; null for one that is too small or cannot be read. */
export async function prepareCover(bytes: Uint8Array): Promise<PreparedCover | null> {
  const picture = await pictureCodec.decode(bytes);
  if (!picture || picture.width < COVER.minSide || picture.height < COVER.minSide) return null;
  const { width, height, toJpeg } = picture;
  const jpeg = await toJpeg({ quality: 92, ...(height > COVER.maxHeight && { height: COVER.maxHeight }) }).catch(
    () => null,
  );
  return jpeg && { jpeg, view: { width, height, thumb: await thumbOf(jpeg, COVER.thumbWidth) } };
}
