import { idForFileName } from '../../../shared/book/record.ts';
import { findItem } from '../../../shared/book/structure/index.ts';
import { sha1 } from '../../sha1.ts';
import type { Library } from '../index.ts';
import { addToBook } from '../locate.ts';
import { readLastManifest } from '../record/manifest.ts';
import { keepVersion } from './versions.ts';

/** Where a chapter's text belongs, whatever its file is called. */
export const ownPlace = (id: string, chapterId: string): string => `${id}/${chapterId}`;

/** Keeps a text among a chapter's versions; gives the empty text when the book takes no copy. */
export const keepChapterVersion = (
  library: Library,
  id: string,
  chapterId: string,
  text: string,
  reason: string,
  from?: string,
): Promise<string> =>
  addToBook(library, id, async ({ dir }) => {
    const entry = await readLastManifest(dir, id).then(
      (manifest) => findItem(manifest, chapterId)?.item,
      () => null,
    );
    // A chapter that has left the book keeps its texts under its id.
    const file = (entry?.type === 'chapter' && entry.file) || `chapters/${idForFileName(chapterId, sha1)}.md`;
    const isOwnReason = /^(?!original)[a-z-]{1,24}$/.test(reason);
    return keepVersion(dir, file, text, isOwnReason ? reason : 'copy', from);
  });
