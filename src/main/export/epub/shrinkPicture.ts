import sharp, { type Sharp } from 'sharp';
import { EPUB_PICTURE_SIZES } from '../../../shared/book/epubOptions.ts';
import { jpegOrientation } from '../../../shared/book/images/index.ts';
import { sha1 } from '../../sha1.ts';
import type { ShrinkPicture } from '../exportOptions.ts';
import type { LoadedPicture } from '../loadPictures.ts';

type Shrunk = Pick<LoadedPicture, 'buf' | 'type' | 'w' | 'h'>;

const MOST_KEPT = 100;
/** Smaller copies by what they were made from. Whoever tries the options of an e-book asks for them again and again. */
const kept = new Map<string, Promise<Shrunk>>();

/** The smaller copy of a picture for an e-book; the picture itself where a copy would save nothing. */
export const shrinkPicture: ShrinkPicture = async (picture, sizeId, { cover = false } = {}) => {
  const size = EPUB_PICTURE_SIZES.find(({ id }) => id === sizeId);
  const limit = (cover ? size?.coverPx : size?.maxPx) ?? 0;
  const { type, buf } = picture;
  // A photo that says it is to be turned would lose that, and lie on its side.
  if (!size?.quality || !limit || (type === 'jpeg' && jpegOrientation(buf) !== 1)) return picture;
  const key = `${sizeId}:${cover ? 'cover' : 'picture'}:${sha1(buf)}`;
  let shrunk = kept.get(key);
  if (!shrunk) {
    shrunk = shrink(picture, limit, size.quality).catch(() => picture);
    kept.set(key, shrunk);
    if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!);
  }
  const { buf: smaller, type: newType, w, h } = await shrunk;
  return { ...picture, buf: smaller, type: newType, w, h };
};

async function shrink({ buf, type, w, h }: Shrunk, limit: number, quality: number): Promise<Shrunk> {
  const isTooLarge = Math.max(w, h) > limit;
  const fitted = () => sharp(buf).resize({ width: limit, height: limit, fit: 'inside', withoutEnlargement: true });
  let best: Shrunk = { buf, type, w, h };
  const take = async (picture: Sharp, format: Shrunk['type'], most: number) => {
    const { data, info } = await picture.toBuffer({ resolveWithObject: true });
    if (data.length < most) best = { buf: data, type: format, w: info.width, h: info.height };
    return data;
  };
  if (isTooLarge && type === 'jpeg') await take(fitted().jpeg({ quality }), 'jpeg', buf.length);
  if (type !== 'png') return best;
  // All else is done with the smaller copy: it takes seconds to go through a vast picture.
  const small = isTooLarge ? await take(fitted().png(), 'png', buf.length) : buf;
  // A photo kept as PNG is many times as large as it needs to be.
  const { isOpaque } = await sharp(small).stats();
  if (isOpaque) await take(sharp(small).jpeg({ quality }), 'jpeg', best.buf.length / 2);
  return best;
}
