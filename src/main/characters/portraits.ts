import { join } from 'node:path';
import { isValidId, slugFor } from '../../shared/characters/entry.ts';
import { type PortraitFormat, parsePortrait, portraitName } from '../../shared/characters/portraits.ts';
import { CHARACTERS_DIR } from '../../shared/characters/set.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import { exists, namesIn, readWhole, reasonOf, removeFile } from '../disk.ts';
import { keepReplacedPicture } from '../library/copies/index.ts';
import { isSameName } from '../library/names.ts';
import { writeFileTracked } from '../library/trackedWrites.ts';
import { trashChapterFile } from '../library/trash.ts';
import { LibraryError } from '../libraryError.ts';
import { listedNames } from './casts.ts';
import { characterIds, charactersDir } from './core/entryFiles.ts';
import type { Reach, Turn } from './core/reach.ts';
import { type ResolvedSet, resolve } from './core/scopes.ts';
import { locateSeries } from './core/seriesFiles.ts';

/** The path of a portrait as a picture address names it, or null. */
export async function portraitFile({ shelf, locate }: Reach, scope: SetScope, name: string): Promise<string | null> {
  if (typeof name !== 'string' || /^\.|[\\/:]/.test(name) || !parsePortrait(name)) return null;
  if (scope.kind !== 'series' && scope.kind !== 'book') return null;
  const { dir } = scope.kind === 'series' ? await locateSeries(shelf, scope.id) : await locate(scope.id);
  const file = join(charactersDir(dir), name);
  return (await exists(file)) ? file : null;
}

const MIME: Record<string, string> = { png: 'image/png', webp: 'image/webp' };

/** A person's main portrait, as a reference for a new picture with the same face. */
export async function mainPortrait(
  reach: Reach,
  scope: SetScope,
  id: string,
): Promise<{ data: Uint8Array; mime: string; file: string } | null> {
  const { dir } = await resolve(reach, scope);
  for (const file of await listedNames(dir)) {
    const portrait = parsePortrait(file);
    if (portrait?.id !== id || portrait.book !== null) continue;
    const data = await readWhole(join(charactersDir(dir), file)).catch(() => null);
    return data && { data, mime: MIME[portrait.ext] ?? 'image/jpeg', file };
  }
  return null;
}

/** The files in one place for a portrait: names that differ in case alone are one file on Windows. */
export const slotFiles = (names: string[], id: string, book: string | null): string[] =>
  names.filter((name) => {
    const portrait = parsePortrait(name);
    return portrait && isSameName(portrait.id, id) && isSameName(portrait.book ?? '', book ?? '');
  });

export interface PortraitSlot {
  set: ResolvedSet;
  /** The folder of the portraits. */
  dir: string;
  /** The file name of a new picture. */
  name: string;
  /** The pictures that stand there now. */
  slot: string[];
}

/** Makes sure that a portrait has a place. It is asked before a picture is paid for. */
export async function portraitSlot(
  reach: Reach,
  scope: SetScope,
  id: string,
  book = '',
  ext: PortraitFormat = 'jpg',
): Promise<PortraitSlot> {
  const set = await resolve(reach, scope);
  if (!(await characterIds(set.dir)).includes(id))
    throw new LibraryError('NOT_FOUND', 'That character is not in this set any more.');
  if (!isValidId(id))
    throw new LibraryError(
      'BAD_ID',
      `A portrait needs the entry's file to be named by its id in lowercase, like wren-ashdown.md. "${id}.md" isn't, so it can't have one yet.`,
    );
  const slug = book ? slugFor(book) : null;
  if (slug !== null && !set.books.some((title) => slugFor(title) === slug))
    throw new LibraryError('NOT_FOUND', `${book} is not a book of this set.`);
  const dir = charactersDir(set.dir);
  const slot = slotFiles(await namesIn(dir), id, slug);
  return { set, dir, name: portraitName(id, slug, ext), slot };
}

export interface NewPortrait {
  /** A book's title; empty for the main portrait. */
  book?: string;
  data: Uint8Array;
  ext?: PortraitFormat;
}

export async function doSavePortrait(
  turn: Turn,
  scope: SetScope,
  id: string,
  { book = '', data, ext = 'jpg' }: NewPortrait,
): Promise<string> {
  if (!data?.length || !['jpg', 'png', 'webp'].includes(ext))
    throw new LibraryError('BAD_PICTURE', 'That picture can’t be used.');
  const { dir, name, slot } = await portraitSlot(turn, scope, id, book, ext);
  for (const old of slot) await keepReplacedPicture(dir, join(dir, old), 'portrait');
  await writeFileTracked(turn.shelf, join(dir, name), data);
  await removeOldPortraits(dir, slot, name);
  return name;
}

/** Removes pictures whose place another one has taken; each has its copy already. */
export async function removeOldPortraits(dir: string, slot: string[], newName: string): Promise<void> {
  for (const old of slot)
    if (!isSameName(old, newName))
      await removeFile(join(dir, old)).catch((error) =>
        console.error('[characters] could not remove the old portrait', old, reasonOf(error)),
      );
}

export async function doRemovePortrait(
  turn: Turn,
  scope: SetScope,
  id: string,
  { book = '' }: { book?: string } = {},
): Promise<void> {
  const { set, slot } = await portraitSlot(turn, scope, id, book);
  for (const name of slot) await trashChapterFile(turn.shelf, set.dir, join(CHARACTERS_DIR, name));
}
