import { basename, isAbsolute, relative, sep } from 'node:path';
import { IMAGE_DIR } from '../../shared/book/images/index.ts';
import { MANIFEST } from '../../shared/book/record.ts';
import { SOURCES_FILE } from '../../shared/book/references/index.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { pathInside, pictureInside } from '../pathInside.ts';
import type { Bookshelf } from './bookshelf.ts';

export { pathInside, pictureInside };

/** The generated list of chapters beside it, for people and agents. */
export const CONTENTS = '_contents.md';
/** The folder of archived books on the bookshelf. */
export const ARCHIVE = '_Archive';

/** Every cover that the program sets is this file. */
export const COVER = 'cover.jpg';
/** The data files beside a book's chapters. */
export const SIDE_FILES = {
  notes: '.notes.json',
  spelling: '.spelling.json',
  aiChecks: '.ai-checks.json',
  aiEditor: '.ai-editor.json',
  sources: SOURCES_FILE,
  index: 'index.json',
} as const;
/** The files of a book in which there is work of the writer's, beside its texts and pictures. */
export const DATA_FILES: readonly string[] = [MANIFEST, ...Object.values(SIDE_FILES)];

const OWN_FILES = new Set([MANIFEST, CONTENTS, SIDE_FILES.sources, SIDE_FILES.index, COVER]);

/** A name as Windows finds it: letter case, and dots and blanks at the end, make no difference. */
const asFound = (name: string) => name.toLowerCase().replace(/(?<![. ])[. ]+$/, '');

/**
 * Where the file of a chapter is, or null when its entry names one that can hold no chapter: outside the book's folder,
 * or one of the program's own (the record, the cover, pictures, hidden files). Such a chapter's file counts as missing.
 */
export function chapterFile(dir: string, { cover }: Pick<Manifest, 'cover'>, file: string): string | null {
  const path = pathInside(dir, file);
  if (!path) return null;
  const names = relative(dir, path).split(sep);
  const found = names.map(asFound);
  const coverFile = typeof cover === 'string' && cover ? pathInside(dir, cover) : null;
  const isOwn =
    names.some((name) => name.startsWith('.')) ||
    found[0] === IMAGE_DIR ||
    OWN_FILES.has(found.join('/')) ||
    (coverFile !== null && asFound(coverFile) === asFound(path));
  return isOwn ? null : path;
}

/** A file as a record lists it, in one way of writing: for telling whether two entries, or an entry and a file, are one. */
export const listedName = (file: string): string => file.replaceAll('\\', '/').replace(/^\.\//, '').toLowerCase();

/** Where a path of the bookshelf belongs. */
export type BookPathInfo =
  | { id: string; dir: string; rel: string }
  /** An archived book, a series, a folder that is no book, or a file at the root. */
  | { id: null; folder: string; rel: string };

/** The active book that a path belongs to, by the last scan; null outside the bookshelf. */
export function bookForPath(shelf: Bookshelf, path: string): BookPathInfo | null {
  const inShelf = relative(shelf.root(), path);
  const [folder = '', ...rest] = inShelf.split(sep);
  if (folder === '' || folder === '..' || isAbsolute(inShelf)) return null;
  const rel = rest.join('/');
  for (const [id, { dir, location }] of shelf.index)
    if (location === 'active' && basename(dir) === folder) return { id, dir, rel };
  return { id: null, folder, rel };
}
