import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { cleanPictureDescriptions } from '../../../shared/book/epubOptions.ts';
import { IMAGE_DIR, imageSize } from '../../../shared/book/images/index.ts';
import { mdToBlocks } from '../../../shared/book/markdown/index.ts';
import { mergePdfOptions, reducesPictures } from '../../../shared/book/pdfOptions/index.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import type { BookPictures, PictureInfo, PictureUse, StoredPicture } from '../../../shared/library/types.ts';
import { fileSize, readStart, readWhole } from '../../disk.ts';
import { inTime } from '../../inTime.ts';
import { LibraryError } from '../../libraryError.ts';
import { sha1 } from '../../sha1.ts';
import { loadAllChapters } from '../chapters/chapterText.ts';
import type { Library } from '../index.ts';
import { addToBook, locate } from '../locate.ts';
import { slugify } from '../names.ts';
import { pictureInside } from '../paths.ts';
import { writeFileTracked } from '../trackedWrites.ts';

const MAX_BYTES = 60 * 1024 * 1024;
const ENDINGS = { png: 'png', jpeg: 'jpg' };

const badImage = (message: string) => new LibraryError('BAD_IMAGE', message);

/** Stores a picture for the chapters. Its name follows from its content, so the same picture is stored once. */
export async function addImage(library: Library, id: string, data: Uint8Array, name = ''): Promise<StoredPicture> {
  if (!data.length) throw badImage('The picture is empty.');
  if (data.length > MAX_BYTES) throw badImage('The picture is larger than 60 MB. Use a smaller file.');
  const { width, height } = imageSize(data);
  const src = pictureSource(data, name);
  if (!src) throw badImage('Only PNG and JPEG pictures can be stored. Other formats are converted when inserted.');
  await addToBook(library, id, async ({ dir }) => {
    const file = join(dir, src);
    // A file of that name and another size is one that was cut off.
    if ((await fileSize(file)) !== data.length) await writeFileTracked(library, file, data);
  });
  return { src, width, height, bytes: data.length };
}

/** The source that a picture gets in a book's chapters, by what it shows; nothing when it cannot be stored. */
export function pictureSource(data: Uint8Array, name = ''): string | undefined {
  const { type } = imageSize(data);
  if (type !== 'png' && type !== 'jpeg') return undefined;
  const digest = sha1(data).slice(0, 12);
  const stem = slugify(name.replace(/^.*[\\/]/s, '').replace(/\.[^.]*$/, ''));
  return `${IMAGE_DIR}/${stem && `${stem}-`}${digest}.${ENDINGS[type]}`;
}

/** The full path of a picture that a chapter names, when it is a file inside the book's pictures; else null. */
export async function imageFile(library: Library, id: string, src: string): Promise<string | null> {
  const { dir } = await locate(library, id);
  const file = pictureInside(dir, src);
  return file && (await fileSize(file)) !== null ? file : null;
}

export async function readImage(library: Library, id: string, src: string): Promise<Uint8Array> {
  const file = await imageFile(library, id, src);
  if (file === null) throw new LibraryError('NOT_FOUND', 'That picture could not be found.');
  return readWhole(file);
}

export async function imageInfo(library: Library, id: string, src: string): Promise<PictureInfo | null> {
  const file = await imageFile(library, id, src);
  return file === null ? null : measure(file);
}

/** Bytes at the start of a picture's file that tell its size, unless a large preview or colour profile comes first. */
const HEAD = 64 * 1024;

/** Photos of many megabytes are read no further than needed: a book can have hundreds. */
async function measure(file: string): Promise<PictureInfo> {
  const { size: bytes } = await inTime(file, () => stat(file));
  const { width, height } = imageSize(await readStart(file, HEAD));
  if (width && height) return { bytes, width, height };
  const { type: _, ...size } = imageSize(await readWhole(file));
  return { bytes, ...size };
}

/** By path, size and time of the file: a picture that changes is measured anew. */
const facts = new Map<string, PictureInfo>();

/** The size of a picture of a book, measured once. Null when it cannot be found. */
export async function pictureFact(library: Library, id: string, src: string): Promise<PictureInfo | null> {
  try {
    const file = await imageFile(library, id, src);
    if (!file) return null;
    const { size, mtimeMs } = await inTime(file, () => stat(file));
    const key = `${file}|${size}|${mtimeMs}`;
    const fact = facts.get(key) ?? (await measure(file));
    facts.set(key, fact);
    return fact;
  } catch {
    return null;
  }
}

/** Every use of a picture in a book, in reading order. */
export async function bookPictures(library: Library, id: string): Promise<BookPictures> {
  const { manifest, texts } = await loadAllChapters(library, id);
  const descriptions = new Map(Object.entries(cleanPictureDescriptions(manifest.pictureDescriptions)));
  const measured = new Map<string, PictureInfo | null>();
  const pictures: PictureUse[] = [];
  for (const { chapter, section } of allChapters(manifest)) {
    const text = texts[chapter.id];
    if (!text?.includes('![')) continue; // most chapters have no picture
    const uses = new Map<string, number>();
    for (const block of mdToBlocks(text)) {
      if (block.type !== 'figure' || !block.figure.src) continue;
      const { src, caption } = block.figure;
      const nth = uses.get(src) ?? 0;
      uses.set(src, nth + 1);
      if (!measured.has(src)) measured.set(src, await pictureFact(library, id, src));
      const fact = measured.get(src);
      pictures.push({
        chapterId: chapter.id,
        section,
        src,
        nth,
        caption,
        description: descriptions.get(src) ?? '',
        found: fact !== null,
        ...(fact ?? { width: 0, height: 0, bytes: 0 }),
      });
    }
  }
  return { pictures, reduce: reducesPictures(mergePdfOptions(manifest.pdf)) };
}
