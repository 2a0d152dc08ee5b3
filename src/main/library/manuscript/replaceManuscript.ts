import { mkdir } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import { IMAGE_DIR } from '../../../shared/book/images/index.ts';
import { allChapters } from '../../../shared/book/structure/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import type { StructureSpec } from '../../../shared/library/types.ts';
import { exists, isBehindLink, isThere, namesIn, reasonOf } from '../../disk.ts';
import { LibraryError } from '../../libraryError.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { fillStructure } from '../chapters/newChapters.ts';
import { countChapters } from '../chapters/wordCounts.ts';
import { noteManuscript } from '../copies/chapterCopies.ts';
import { VERSIONS, versionStamp } from '../copies/index.ts';
import { _tellCast, freeFolderForTitle } from '../lifecycle.ts';
import { _readBook } from '../locate.ts';
import { carryKnown, moveDir, removeFolder, removeIfEmpty, unwatched } from '../moveFolder.ts';
import { Moves } from '../moves.ts';
import { chapterFile, pathInside, SIDE_FILES } from '../paths.ts';
import type { QueueToken } from '../queue.ts';
import { applyDetails, type DetailsBase, type DetailsPatch } from '../record/details.ts';
import { writeManifest } from '../record/manifest.ts';
import { restartStats } from '../stats.ts';
import { undisturbed, writeFileTracked } from '../trackedWrites.ts';
import { discard } from '../trash.ts';
import { type ArchiveCopy, copyToArchive, dropArchiveCopy } from './archiveCopy.ts';
import { ARRIVING, REPLACED } from './cutOffReplacement.ts';

export interface NewManuscript {
  structure: StructureSpec;
  /** Its pictures by their paths in the book. */
  files?: ReadonlyMap<string, Uint8Array>;
  /** The title of a copy of the book as it was, made in the Archive first; empty for none. */
  archiveTitle?: string;
  /** Changed details, as for `updateMeta`. */
  patch?: DetailsPatch;
  base?: DetailsBase;
}

export interface ReplacedManuscript {
  manifest: Manifest;
  /** The id of the copy in the Archive. */
  archived: string | null;
}

/** What belongs to the text of a book and goes with it, beside pictures. */
const OF_THE_TEXT = ['chapters', VERSIONS, SIDE_FILES.notes, SIDE_FILES.aiChecks, SIDE_FILES.aiEditor];

/**
 * Gives a book new chapters in place of all it has. The new texts are on the disk before the first old file moves, and
 * the record, which makes the change, is stored last: until then each step can be taken back by renaming, which needs no
 * room on the disk.
 */
export const _replaceManuscript = (
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  manuscript: NewManuscript,
): Promise<ReplacedManuscript> => undisturbed(() => replace(shelf, token, id, manuscript));

async function replace(
  shelf: Bookshelf,
  token: QueueToken,
  id: string,
  { structure, files = new Map(), archiveTitle = '', patch = {}, base }: NewManuscript,
): Promise<ReplacedManuscript> {
  if (![structure.front, structure.body, structure.back].some((section) => section?.length)) {
    throw new LibraryError('EMPTY', 'Nothing to import — every section is set to "Skip".');
  }
  const { dir, location, m } = await _readBook(shelf, token, id);
  if (location === 'archive') throw new LibraryError('ARCHIVED', 'Restore the book to the bookshelf first.');
  const oldFiles = await filesOfTheText(dir, m);
  const oldTitle = textOf(m.title);
  const title = applyDetails(m, patch, base) ?? oldTitle;
  const target = title === oldTitle ? dir : await freeFolderForTitle(dir, title);
  Object.assign(m, { title, front: [], body: [], back: [] });
  delete m.pictureDescriptions;
  const texts = fillStructure(m, structure);

  const copy = archiveTitle ? await copyToArchive(shelf, token, dir, archiveTitle) : null;
  await unwatched(shelf, () => swapTexts(shelf, { dir, target, m, oldFiles, texts, files, copy }));
  noteManuscript(shelf, target, m, texts);
  await _tellCast(shelf, token, id, oldTitle, title);
  return { manifest: m, archived: copy?.id ?? null };
}

interface Swap {
  dir: string;
  /** Where the folder goes with a new title; else where it is. */
  target: string;
  m: Manifest;
  oldFiles: string[];
  texts: [file: string, text: string][];
  files: ReadonlyMap<string, Uint8Array>;
  copy: ArchiveCopy | null;
}

async function swapTexts(shelf: Bookshelf, { dir, target, m, oldFiles, texts, files, copy }: Swap): Promise<void> {
  const stamp = versionStamp();
  const arriving = `${ARRIVING}${stamp}`;
  const replaced = `${REPLACED}${stamp}`;
  const moves = new Moves();
  let home = dir;
  const settle = async (folder: string) => {
    if (folder !== home) await moveDir(shelf, home, folder);
    home = folder;
  };
  try {
    await mkdir(join(home, arriving, 'chapters'), { recursive: true });
    for (const [file, content] of [...texts, ...files])
      await writeFileTracked(shelf, join(home, arriving, file), content);
    await settle(target);
    for (const path of oldFiles)
      if (await exists(join(home, path))) await moves.move(join(home, path), join(home, replaced, path));
    for (const path of files.keys())
      if (!(await isThere(join(home, path)))) await moves.move(join(home, arriving, path), join(home, path)); // or it is the cover
    await moves.move(join(home, arriving, 'chapters'), join(home, 'chapters'));
    carryKnown(shelf, join(home, arriving), home);
    await writeManifest(shelf, home, m);
  } catch (error) {
    const areBack = (await moves.undo()) && (await removeIfEmpty(join(home, replaced)));
    await removeFolder(join(home, arriving));
    await settle(dir).catch(() => {});
    if (areBack && copy) await dropArchiveCopy(shelf, copy);
    if (!areBack)
      throw notReplaced(error, `Some of the old files are in the hidden folder ${replaced} in the book folder.`);
    if (home !== dir) throw notReplaced(error, `The book folder is named "${basename(home)}" now.`);
    throw error instanceof LibraryError ? error : notReplaced(error, 'The book was left as it was.');
  }
  await removeFolder(join(home, arriving));
  const words = (await countChapters(shelf, home, m)).reduce((sum, { count }) => sum + count.words, 0);
  await restartStats(home, words);
  if (await exists(join(home, replaced))) await discard(shelf, home, join(home, replaced), replaced).catch(() => {});
}

const notReplaced = (error: unknown, outcome: string) =>
  new LibraryError(
    'IO',
    `Could not replace the manuscript (${reasonOf(error)}). Close any program using files in the book folder and try again. ${outcome}`,
  );

/** What may go with the old text, relative to the book's folder. Chapters inside `chapters/` go with that folder. */
async function filesOfTheText(dir: string, m: Manifest): Promise<string[]> {
  const cover = pathInside(dir, textOf(m.cover));
  const pictures = (await namesIn(join(dir, IMAGE_DIR))).map((name) => join(dir, IMAGE_DIR, name));
  const chapters = allChapters(m).map(({ chapter }) => chapterFile(dir, m, chapter.file));
  const others: string[] = [];
  for (const path of [...pictures, ...chapters])
    if (path && path !== cover && !(await isBehindLink(dir, path))) others.push(relative(dir, path));
  return [...OF_THE_TEXT, ...others];
}
