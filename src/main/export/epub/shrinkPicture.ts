import sharp, { type Sharp } from 'sharp';
import { EPUB_PICTURE_SIZES } from '../../../shared/book/epubOptions.ts';
import { jpegOrientation } from '../../../shared/book/images/index.ts';
import { sha1 } from '../../sha1.ts';
import type { PictureData, ShrinkPicture } from '../exportOptions.ts';

const MOST_KEPT = 100;
/** Smaller copies by what they were made from. Whoever tries the options of an e-book asks for them again and again. */
const kept = new Map<string, Promise<PictureData | undefined>>();

/** The smaller copy of a picture for an e-book; the picture itself where a copy would save nothing. */
export const shrinkPicture: ShrinkPicture = async (picture, sizeId, { cover = false } = {}) => {
  const size = EPUB_PICTURE_SIZES.find(({ id }) => id === sizeId);
  const limit = (cover ? size?.coverPx : size?.maxPx) ?? 0;
  if (!size?.quality || !limit) return picture;
  const key = `${sizeId}:${cover ? 'cover' : 'picture'}:${sha1(picture.buf)}`;
  let shrunk = kept.get(key);
  if (!shrunk) {
    shrunk = shrink(picture, limit, size.quality).catch(() => undefined);
    kept.set(key, shrunk);
    if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!);
  }
  const copy = await shrunk;
  // The book takes its files with it when it leaves the thread.
  return copy ? { ...picture, ...copy, buf: Buffer.from(copy.buf) } : picture;
};

async function shrink(
  { buf, type, w, h }: PictureData,
  limit: number,
  quality: number,
): Promise<PictureData | undefined> {
  const isTooLarge = Math.max(w, h) > limit;
  const fitted = () =>
    sharp(buf).autoOrient().resize({ width: limit, height: limit, fit: 'inside', withoutEnlargement: true });
  let best: PictureData | undefined;
  const take = async (picture: Sharp, format: PictureData['type'], most: number) => {
    const { data, info } = await picture.toBuffer({ resolveWithObject: true });
    if (data.length < most) best = { buf: data, type: format, w: info.width, h: info.height };
    return data;
  };
  // Many readers pass over a photo's note that it lies on its side, so such a one is always stored anew.
  const isTurned = type === 'jpeg' && jpegOrientation(buf) > 1;
  const most = isTurned ? Number.POSITIVE_INFINITY : buf.length;
  if (type === 'jpeg' && (isTooLarge || isTurned)) await take(fitted().jpeg({ quality }), 'jpeg', most);
  if (type !== 'png') return best;
  // All else is done with the smaller copy: it takes seconds to go through a vast picture.
  const small = isTooLarge ? await take(fitted().png(), 'png', buf.length) : buf;
  // A photo kept as PNG is many times as large as it needs to be.
  const { isOpaque } = await sharp(small).stats();
  if (isOpaque) await take(sharp(small).jpeg({ quality }), 'jpeg', (best?.buf ?? buf).length / 2);
  return best;
}
