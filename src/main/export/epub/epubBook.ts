import { hasCopyrightInfo } from '../../../shared/book/copyright.ts';
import { imageSize } from '../../../shared/book/images/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { readWhole } from '../../disk.ts';
import { mapParallel } from '../../parallel.ts';
import { withoutPlace } from '../../pdf/pictures/withoutPlace.ts';
import { bookSections } from '../bookSections.ts';
import { copyrightLines, type ExportOptions, type PictureData } from '../exportOptions.ts';
import { type LoadedPicture, loadPictures, type Pictures } from '../loadPictures.ts';
import type { Pieces } from '../packed.ts';
import { readUpright } from '../readUpright.ts';
import { buildEpub } from './buildEpub.ts';

/** As many as sharp works on. Each takes some ten megabytes meanwhile. */
const SHRUNK_AT_ONCE = 4;

interface EpubBook {
  data: Pieces;
  /** The bytes of its pictures, here and in the book. */
  pictureBytes: number;
  originalPictureBytes: number;
}

/** A book as an e-book, with its pictures as small as its options ask. */
export async function buildEpubBook(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  options: ExportOptions = {},
  loaded: Pictures | null = null,
): Promise<EpubBook> {
  const { shrinkPicture, pictureSize = 'original', pcn = '', refs = null, showIsbns = true } = options;
  const sum = { pictureBytes: 0, originalPictureBytes: 0 };
  const count = (before: number, after: number) => {
    sum.originalPictureBytes += before;
    sum.pictureBytes += after;
  };
  const shrunk = async <Picture extends PictureData>(picture: Picture, cover = false): Promise<Picture> => {
    const smaller = shrinkPicture ? await shrinkPicture(picture, pictureSize, { cover }) : picture;
    count(picture.buf.length, smaller.buf.length);
    return smaller;
  };
  const small = async (picture: LoadedPicture): Promise<LoadedPicture> => {
    if (!shrinkPicture || pictureSize === 'original') {
      count(picture.bytes, picture.bytes);
      return { ...picture, read: () => readUpright(picture) };
    }
    const whole: PictureData = { ...picture, buf: await picture.read() };
    const copy = await shrunk(whole);
    if (copy === whole) return picture;
    const { buf, type, w, h } = copy;
    return { ...picture, type, w, h, read: async () => buf };
  };

  const source = loaded ?? (await loadPictures(options.bookDir, texts));
  const pictures = await mapParallel(
    [...source],
    SHRUNK_AT_ONCE,
    async ([src, picture]) => [src, picture && (await small(picture))] as const,
  );
  const cover = options.includeCover !== false && options.coverPath ? await readCover(options.coverPath) : null;
  const data = await buildEpub(
    m,
    bookSections(m, texts, null, refs),
    hasCopyrightInfo(m) ? copyrightLines(m, pcn, { isbns: showIsbns }) : [],
    new Map(pictures),
    {
      includeTitlePage: options.includeTitlePage,
      cover: cover && (await shrunk(cover, true)),
      includeCover: options.includeCover,
      contentsPage: options.contentsPage,
      tocSubheadings: options.tocSubheadings,
      copyrightAtEnd: options.copyrightAtEnd,
      opening: options.opening,
      sceneBreak: options.epubSceneBreak,
      descriptions: options.pictureDescriptions,
      pcn,
      pcnOnTitlePage: options.pcnOnTitlePage,
      title: options.epubTitle,
      banner: options.banner,
      refs,
    },
  );
  return { data, ...sum };
}

/** A cover that cannot be read is none. */
async function readCover(path: string): Promise<PictureData | null> {
  try {
    const buf = withoutPlace(await readWhole(path));
    const { type, width: w, height: h } = imageSize(buf);
    return type === 'png' || type === 'jpeg' ? { buf, type, w, h } : null;
  } catch {
    return null;
  }
}
