import { imageSize, jpegOrientation } from '../../shared/book/images/index.ts';
import { figureSources } from '../library/pictures/figureSources.ts';
import { mapParallel } from '../parallel.ts';
import { pictureInside } from '../pathInside.ts';
import { readPicture } from '../pdf/pictures/readPicture.ts';

const READ_AT_ONCE = 4;

/** A picture of a book, measured for an export. */
export interface LoadedPicture {
  file: string;
  /** Reads its bytes once more, when they are needed: those of all pictures together can take gigabytes. */
  read: () => Promise<Uint8Array>;
  bytes: number;
  type: 'png' | 'jpeg';
  /** Pixels, as it is looked at. */
  w: number;
  h: number;
  /** Whether the file stores it turned or mirrored, with a word on how to show it. */
  isTurned: boolean;
  /** Its place among the distinct pictures of the book, from 1. Those that were not found count, too. */
  n: number;
}

/** The pictures by their source as the chapters write it, in the order of first use; null for one that cannot be used. */
export type Pictures = Map<string, LoadedPicture | null>;

/** Looks at each picture of a book's chapters once. */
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
  if ((type !== 'png' && type !== 'jpeg') || !w || !h) return null;
  const orientation = type === 'jpeg' ? jpegOrientation(buf) : 1;
  const size = orientation >= 5 ? { w: h, h: w } : { w, h };
  return { file, read: () => readPicture(file), bytes: buf.length, type, ...size, isTurned: orientation > 1, n };
}
