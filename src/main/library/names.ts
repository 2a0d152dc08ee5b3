import { basename, extname, join } from 'node:path';
import { LONGEST_NAME, MOST_BYTES } from '../../shared/book/folderName.ts';
import { idForFileName } from '../../shared/book/record.ts';
import type { ChapterEntry } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import { isThere } from '../disk.ts';
import { beginningOf } from '../fittingName.ts';
import { isDeviceName } from '../pathInside.ts';
import { sha1 } from '../sha1.ts';

const NOT_IN_NAMES = /[<>:"/\\|?*]|\p{Cc}/gu;

/** Whether a folder is one that systems keep at the root of a drive, where nobody may read it. */
export const isSystemFolder = (name: string): boolean =>
  /^(\$recycle\.bin|system volume information|lost\+found)$/i.test(name);

/**
 * The folder name for a title: one that every system takes, and that is not like those of the folders which are never
 * books.
 */
export function folderNameFor(title: unknown): string {
  const ends = /^[ _.]+|(?<![ .])[ .]+$/g;
  const name = textOf(title).replace(NOT_IN_NAMES, '').replace(/\s+/g, ' ').replace(ends, '');
  const safe = isDeviceName(name) || isSystemFolder(name) ? name.replace(/^[^.]+/, '$& Book') : name;
  return beginningOf(safe.slice(0, LONGEST_NAME), MOST_BYTES).replace(ends, '') || 'Untitled Book';
}

/** A chapter's title from the name of a file that another program made. */
export function titleFromFileName(file: string): string {
  const name = basename(file.replaceAll('\\', '/'));
  const title = name
    .slice(0, name.length - extname(name).length)
    .replace(/--[0-9a-f]{6,}(-\d*)?$/, '')
    .replace(/^\d+[\s._-]*/, '')
    .replace(/[-_]+/g, ' ')
    .trim()
    // A letter after a combining accent or an apostrophe goes on with its word.
    .replace(/(?<![\p{L}\p{N}\p{M}]|\p{L}['’])\p{L}/gu, (letter) => letter.toUpperCase());
  return title || 'Untitled';
}

/** A title as part of a file name; empty when it has no Latin letter and no digit. */
export const slugify = (title: string): string =>
  title
    .toLowerCase()
    .normalize('NFKD')
    .replaceAll(/[\u0300-\u036F]/g, '')
    .replaceAll(/[^a-z0-9]+/g, '-')
    .replaceAll(/^-|-$/g, '')
    .slice(0, 40);

/** A free file name for a chapter. It joins `taken`, the file names of the book's chapters. */
export function uniqueFile({ id, title }: Pick<ChapterEntry, 'id' | 'title'>, taken: Set<string>): string {
  const name = `chapters/${slugify(textOf(title)) || 'chapter'}--${idForFileName(id, sha1)}`;
  const used = new Set([...taken].map((file) => file.toLowerCase()));
  let file = `${name}.md`;
  for (let n = 2; used.has(file.toLowerCase()); n++) file = `${name}-${n}.md`;
  taken.add(file);
  return file;
}

/** Whether the program made a file for the chapter with that id, under whatever title. */
export const isMadeFor = (file: string, id: string): boolean =>
  /^(-\d+)?\.md$/.test(file.split(`--${idForFileName(id, sha1)}`)[1] ?? '');

/** The id of the chapter for which the program made a file; undefined when the name has none. */
export const idInFileName = (file: string): string | undefined => /--([0-9a-f]{10})(?:-\d+)?\.md$/.exec(file)?.[1];

/**
 * A path for a new folder that nothing holds yet: "Name", "Name (2)", "Name (3)" … It fails when that cannot be told: on a
 * drive that answers nothing, every name would seem to be taken.
 */
export async function uniqueTarget(base: string, folder: string): Promise<string> {
  let path = join(base, folder);
  for (let number = 2; await isThere(path); number++) path = join(base, `${folder} (${number})`);
  return path;
}

/** Whether Windows takes two names for the same. */
export const isSameName = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase();
