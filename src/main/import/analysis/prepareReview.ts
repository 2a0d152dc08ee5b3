import { stat } from 'node:fs/promises';
import type { ImportAnalysis, ImportPictureView } from '../../../shared/import/types.ts';
import { mapParallel } from '../../parallel.ts';
import { analyzeFile } from './analyzeFile.ts';
import { type FoundPicture, prepareCover, preparePicture } from './pictures.ts';
import type { ReadOptions } from './readManuscript.ts';

/** What the main process keeps while the writer reviews a manuscript. */
export interface ImportPictures {
  /** The pictures as they would be stored, by id. */
  items: Map<string, { data: Uint8Array; name: string; src: string }>;
  /** The text that takes a picture's place where it is left out, by `captionKey`. */
  captions: Map<string, string>;
  /** An e-book's cover as JPEG. */
  cover: Uint8Array | null;
}

export interface PreparedReview {
  /** For the window. */
  analysis: Omit<ImportAnalysis, 'imageToken'>;
  pictures: ImportPictures;
}

/** Pictures made smaller at once; each takes one of the threads that read files, too. */
const AT_ONCE = 3;

/** Analyses a manuscript, and makes its pictures ready to be shown and stored. */
export async function prepareReview(file: string, options: ReadOptions): Promise<PreparedReview> {
  const { images, cover: coverFile, captions, ...analysis } = await analyzeFile(file, options);
  const items: ImportPictures['items'] = new Map();
  const views = await mapParallel(images, AT_ONCE, async (image): Promise<ImportPictureView> => {
    const prepared = await preparePicture(image.data, image.name);
    // In memory of its own, which is handed over to the main process.
    if (prepared) items.set(image.id, { data: new Uint8Array(prepared.data), name: image.name, src: prepared.src });
    const { width = 0, height = 0, thumb = '' } = prepared ?? {};
    return { ...viewOf(image), supported: prepared !== null, width, height, bytes: prepared?.data.length ?? 0, thumb };
  });
  const cover = coverFile && (await prepareCover(coverFile.data));
  // No choice of the writer's leaves out a picture that cannot be stored: its caption stays, whatever it was.
  const returning = [...captions].filter(([, { imageId, isParagraph }]) => isParagraph || !items.has(imageId));
  return {
    analysis: {
      ...analysis,
      images: views,
      cover: cover?.view ?? null,
      fileModified: await stat(file).then(
        ({ mtime }) => mtime.toISOString(),
        () => '',
      ),
    },
    pictures: {
      items,
      captions: new Map(returning.map(([key, { md }]) => [key, md])),
      cover: cover?.jpeg ?? null,
    },
  };
}

const viewOf = ({ id, name, caption, italicCaption, sectionId, ext }: FoundPicture) => ({
  id,
  name,
  caption,
  italicCaption,
  sectionId,
  format: ext.toUpperCase(),
});
