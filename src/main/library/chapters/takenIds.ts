import { derivedId } from '../../../shared/book/ids.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { sha1 } from '../../sha1.ts';
import { idInFileName } from '../names.ts';
import { listedName } from '../paths.ts';

/** An id of a file's name: two computers that share a book may both take it in, and it is one chapter. */
const idOfName = (bookId: string, file: string, n = 1) => derivedId(`${bookId} ${listedName(file)} ${n}`, sha1);

/**
 * The id of a chapter whose file is taken in. One that another program took out of the record, and whose file stayed,
 * comes back as the one that it was.
 */
export const idTakenIn = (bookId: string, file: string): string => idInFileName(file) ?? idOfName(bookId, file);

/** Gives an id to each file that a book takes in, and none twice. */
export function idsFor(m: Manifest): (file: string) => string {
  const taken = new Set(allChapters(m).map(({ chapter }) => chapter.id));
  return (file) => {
    let id = idTakenIn(m.id, file);
    for (let n = 1; taken.has(id); n++) id = idOfName(m.id, file, n);
    taken.add(id);
    return id;
  };
}
