import { join } from 'node:path';
import { isSet } from '../../../shared/book/values.ts';
import { cleanIndex } from '../../../shared/pdf/indexData.ts';
import type { IndexData } from '../../../shared/pdf/types.ts';
import { withoutEntry } from '../../../shared/pdf/withoutEntry.ts';
import { readIfThere, removeFile } from '../../disk.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { noteData } from '../copies/index.ts';
import type { Library } from '../index.ts';
import { _locate, locate } from '../locate.ts';
import { SIDE_FILES } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { writeFileTracked } from '../trackedWrites.ts';
import { readSideFile } from './file.ts';

/** The generated index of the printed book. It can be made again, so a damaged file is written over. */
const FILE = SIDE_FILES.index;

export const readIndex = async (library: Library, id: string): Promise<IndexData | null> =>
  cleanIndex(await readSideFile((await locate(library, id)).dir, FILE));

export async function _saveIndex(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  data: IndexData | null,
): Promise<IndexData | null> {
  const file = join((await _locate(shelf, token, id)).dir, FILE);
  const before = await readIfThere(file).catch(() => null);
  const text = isSet(data) ? JSON.stringify(data, null, 2) : '';
  if (text) await writeFileTracked(shelf, file, text);
  else await removeFile(file);
  noteData(shelf, id, FILE, text, { before });
  return text ? data : null;
}

/** Takes one entry out of the index; null when the book has none. */
export async function _removeIndexEntry(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  heading: string,
): Promise<IndexData | null> {
  const index = cleanIndex(await readSideFile((await _locate(shelf, token, id)).dir, FILE));
  return index && _saveIndex(shelf, token, id, withoutEntry(index, heading));
}
