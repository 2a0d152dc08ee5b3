import { imageSize } from '../../shared/book/images/index.ts';
import { mapParallel } from '../library/parallel.ts';
import { pictureInside } from '../library/pathInside.ts';
import { figureSources } from '../library/pictures/figureSources.ts';
import { readPicture } from '../pdf/pictures/readPicture.ts';

const READ_AT_ONCE = 4;

/** A picture of a book, read for an export. */
export interface LoadedPicture {
  file: string;
  buf: Uint8Array;
  type: 'png' | 'jpeg';
  /** Pixels, as the file stores them: a photo that says it is to be turned still lies on its side. */
  w: number;
  h: number;
  /** Its place among the distinct pictures of the book, from 1. Those that were not found count, too. */
  n: number;
}

/** The pictures by their source as the chapters write it, in the order of first use; null for one that cannot be used. */
export type Pictures = Map<string, LoadedPicture | null>;

/** Reads each picture of a book's chapters once. */
export async function loadPictures(
  bookDir: string | undefined,
  texts: Readonly<Record<string, string>>,
): Promise<Pictures> {
  if (!bookDir) return new Map();
  const sources = [...figureSources(texts)];
  const load = async (src: string, at: number) =>
    [src, await loadPicture(bookDir, src, at + 1).catch(() => null)] as const;
  return new Map(await mapParallel(sources, READ_AT_ONCE, load));
}

async function loadPicture(bookDir: string, src: string, n: number): Promise<LoadedPicture | null> {
  const file = pictureInside(bookDir, src);
  if (!file) return null;
  const buf = await readPicture(file);
  const { type, width: w, height: h } = imageSize(buf);
  return (type === 'png' || type === 'jpeg') && w > 0 && h > 0 ? { file, buf, type, w, h, n } : null;
}
