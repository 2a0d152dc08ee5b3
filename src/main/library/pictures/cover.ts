import { rm } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { IMAGE_DIR } from '../../../shared/book/images/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import type { Canceled } from '../../../shared/export/types.ts';
import { takingTurns } from '../../../shared/inTurn.ts';
import { fileSize, readIfThere, readWhole } from '../../disk.ts';
import { LibraryError } from '../../libraryError.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { keepReplacedPicture } from '../copies/index.ts';
import type { Library } from '../index.ts';
import { _locate, locate } from '../locate.ts';
import { COVER, pathInside } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { _changeBook } from '../record/changeBook.ts';
import { readManifest } from '../record/manifest.ts';
import { writeFileTracked } from '../trackedWrites.ts';
import { trashChapterFile } from '../trash.ts';

const ENDINGS = ['jpg', 'jpeg', 'png', 'webp', 'gif', 'bmp'];
/** In pixels. */
const MAX_HEIGHT = 3600;
const MIN_SIDE = 200;
const QUALITY = 92;

/** The full path of a book's cover, or null when it has none. */
export async function coverFile(library: Library, id: string): Promise<string | null> {
  const { dir } = await locate(library, id);
  const file = pathInside(dir, textOf((await readManifest(dir)).cover));
  return file !== null && (await fileSize(file)) !== null ? file : null;
}

/** Stores a cover, with a copy of the one before. When the record cannot be written, that is put back. */
export async function _setCover(shelf: Bookshelf, token: QueueToken, id: string, jpeg: Uint8Array): Promise<Manifest> {
  const { dir } = await _locate(shelf, token, id);
  const file = join(dir, COVER);
  const earlier = await readIfThere(file);
  if (earlier && !earlier.equals(jpeg)) await keepReplacedPicture(dir, file, 'cover');
  await writeFileTracked(shelf, file, jpeg);
  try {
    return await _changeBook(shelf, token, id, (m) => ({ ...m, cover: COVER }));
  } catch (error) {
    await (earlier ? writeFileTracked(shelf, file, earlier) : rm(file, { force: true })).catch(() => {});
    throw error;
  }
}

/** Takes the cover off a book, then throws its file away. */
export async function _removeCover(shelf: Bookshelf, token: QueueToken, id: string): Promise<Manifest> {
  let earlier = '';
  const manifest = await _changeBook(shelf, token, id, (m) => {
    earlier = textOf(m.cover);
    return { ...m, cover: '' };
  });
  const { dir } = await _locate(shelf, token, id);
  if (isOnlyCover(dir, earlier)) await trashChapterFile(shelf, dir, earlier);
  return manifest;
}

/** A record made by hand can name a chapter's file as cover, or a picture that chapters show: those stay. */
function isOnlyCover(dir: string, cover: string): boolean {
  const file = pathInside(dir, cover);
  const isPicture = ENDINGS.some((ending) => cover.toLowerCase().endsWith(`.${ending}`));
  return file !== null && isPicture && relative(dir, file).split(sep)[0] !== IMAGE_DIR;
}

/** In the order in which they were chosen: the last one stays, however long the one before takes to read. */
const inOrder = takingTurns();

/** Sets a cover from any picture file; without one the writer is asked for it. */
export async function chooseCover(library: Library, id: string, chosen?: string): Promise<Manifest | Canceled> {
  const { chooseFile } = library.host;
  const title = 'Choose a cover image';
  const file = chosen || (await chooseFile({ title, types: [{ name: 'Images', extensions: ENDINGS }] }));
  return file ? inOrder(() => setCoverFrom(library, id, file)) : { canceled: true };
}

async function setCoverFrom(library: Library, id: string, file: string): Promise<Manifest> {
  const unreadable = () =>
    new LibraryError('BAD_IMAGE', 'That file could not be read as an image. Use a JPEG or PNG file.');
  const bytes = await readWhole(file).catch(() => null);
  const picture = bytes && (await library.host.pictures.decode(bytes));
  if (!picture) throw unreadable();
  const { width, height } = picture;
  if (width < MIN_SIDE || height < MIN_SIDE) {
    throw new LibraryError(
      'BAD_IMAGE',
      `The image is too small to use as a cover (minimum ${MIN_SIDE} × ${MIN_SIDE} pixels).`,
    );
  }
  const jpeg = await picture
    .toJpeg({ quality: QUALITY, ...(height > MAX_HEIGHT && { height: MAX_HEIGHT }) })
    .catch(() => Promise.reject(unreadable()));
  return library.setCover(id, jpeg);
}
