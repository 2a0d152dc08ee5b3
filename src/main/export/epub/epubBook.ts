import { hasCopyrightInfo } from '../../../shared/book/copyright.ts';
import { imageSize } from '../../../shared/book/images/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { readWhole } from '../../disk.ts';
import { bookSections } from '../bookSections.ts';
import { copyrightLines, type ExportOptions } from '../exportOptions.ts';
import { type LoadedPicture, loadPictures, type Pictures } from '../loadPictures.ts';
import { buildEpub } from './buildEpub.ts';

interface EpubBook {
  buf: Uint8Array;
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
  const shrunk = async <Picture extends Pick<LoadedPicture, 'buf' | 'type' | 'w' | 'h'>>(
    picture: Picture,
    cover = false,
  ): Promise<Picture> => {
    const smaller =
      shrinkPicture && pictureSize !== 'original' ? await shrinkPicture(picture, pictureSize, { cover }) : picture;
    sum.originalPictureBytes += picture.buf.length;
    sum.pictureBytes += smaller.buf.length;
    return smaller;
  };

  const source = loaded ?? (await loadPictures(options.bookDir, texts));
  const small = await Promise.all(
    Array.from(source, async ([src, picture]) => [src, picture && (await shrunk(picture))] as const),
  );
  const cover = options.includeCover !== false && options.coverPath ? await readCover(options.coverPath) : null;
  const buf = await buildEpub(
    m,
    bookSections(m, texts, null, refs),
    hasCopyrightInfo(m) ? copyrightLines(m, pcn, { isbns: showIsbns }) : [],
    new Map(small),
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
  return { buf, ...sum };
}

/** A cover that cannot be read is none. */
async function readCover(path: string): Promise<Pick<LoadedPicture, 'buf' | 'type' | 'w' | 'h'> | null> {
  try {
    const buf = await readWhole(path);
    const { type, width: w, height: h } = imageSize(buf);
    return type === 'png' || type === 'jpeg' ? { buf, type, w, h } : null;
  } catch {
    return null;
  }
}
