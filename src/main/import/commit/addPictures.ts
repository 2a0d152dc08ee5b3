import { IMPORT_IMAGE_PREFIX } from '../../../shared/import/pictures.ts';
import type { Library } from '../../library/index.ts';
import type { ImportedSections } from './importedSections.ts';
import { keepPictures, textByCaption } from './keepPictures.ts';

/** Stores the chosen pictures in the book, whose chapters name them already. Gives the number of those stored. */
export async function addImportedPictures(
  library: Library,
  bookId: string,
  { keep, pictures: { items, captions } }: Pick<ImportedSections, 'keep' | 'pictures'>,
): Promise<number> {
  const failed: string[] = [];
  for (const id of keep) {
    const { data, name } = items.get(id)!;
    await library.addImage(bookId, data, name).catch(() => failed.push(id));
  }
  if (failed.length) {
    const withoutFailed = (md: string) => {
      const marked = failed.reduce((text, id) => text.replaceAll(items.get(id)!.src, IMPORT_IMAGE_PREFIX + id), md);
      return marked === md ? md : keepPictures(marked, new Set(), textByCaption(captions));
    };
    await changeChapters(library, bookId, withoutFailed);
  }
  return keep.length - failed.length;
}

/** The book is there, with all its words: a chapter that cannot be written now only names a picture that is missing. */
async function changeChapters(library: Library, bookId: string, change: (md: string) => string): Promise<void> {
  const { texts } = await library.loadAllChapters(bookId);
  for (const [chapterId, md] of Object.entries(texts))
    if (change(md) !== md) await library.writeChapter(bookId, chapterId, change(md)).catch(() => {});
}
