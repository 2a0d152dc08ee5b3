import { basename, join, parse } from 'node:path';
import { namesIn, readWhole, reasonOf } from '../../disk.ts';
import { LibraryError } from '../../libraryError.ts';
import { STAMP } from '../../textFile/index.ts';
import { isSameName } from '../names.ts';
import { addCopy, thinOut, VERSIONS, versionStamp } from './versionsFolder.ts';

/** Replaced pictures kept of each cover and portrait. */
const PICTURE_COPIES = 3;
/** The name of a copy behind that of the picture. Texts have copies of their own. */
const COPY_RE = new RegExp(String.raw`^--${STAMP}--replaced\.(?!md$|json$)\w+$`, 'i');

/** Copies a picture's file to the `.versions/` in `dir` and keeps the newest few of its copies. */
export async function keepPictureCopy(dir: string, from: string, name = basename(from)): Promise<void> {
  const { name: stem, ext } = parse(name);
  // A copy made in the same millisecond has the name already; the next stamp is free.
  await addCopy(dir, await readWhole(from), () => `${stem}--${versionStamp()}--replaced${ext.toLowerCase()}`);
  const timeIn = (copy: string) => copy.slice(stem.length);
  await thinOut(dir, async () =>
    (await namesIn(join(dir, VERSIONS)))
      .filter((copy) => isSameName(copy.slice(0, stem.length), stem) && COPY_RE.test(timeIn(copy)))
      .sort((a, b) => timeIn(a).localeCompare(timeIn(b)))
      .slice(0, -PICTURE_COPIES),
  );
}

/** Keeps a picture that another one is to replace. Without a copy there is no new one: `what` names it for the writer. */
export const keepReplacedPicture = (dir: string, from: string, what: 'cover' | 'portrait'): Promise<void> =>
  keepPictureCopy(dir, from).catch((error) => {
    throw new LibraryError(
      'IO',
      `A copy of the old ${what} could not be kept in the .versions folder, so the new one was not saved (${reasonOf(error)}).`,
    );
  });
