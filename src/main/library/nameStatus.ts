import { join } from 'node:path';
import type { NameStatus } from '../../shared/library/types.ts';
import { isThere, namesIn } from '../disk.ts';
import type { Bookshelf } from './bookshelf.ts';
import { folderNameFor, isSameName } from './names.ts';
import { readManifest } from './record/manifest.ts';
import { requireShelf } from './shelfFolder.ts';

/** Whether the folder that a title would get is free, but for the book that is getting the title; and who has it. */
export async function nameStatus(shelf: Bookshelf, title: string, excludeId?: string): Promise<NameStatus> {
  await requireShelf(shelf);
  const folder = folderNameFor(title);
  const [active, archived] = await Promise.all(
    [shelf.root(), shelf.archiveRoot()].map((base) => booksNamed(shelf, base, folder)),
  );
  const other = (ids: string[] = []) => ids.find((id) => id !== excludeId) ?? null;
  const isOwn = excludeId !== undefined && active?.includes(excludeId) === true;
  return {
    folder,
    activeId: other(active),
    archivedId: other(archived),
    folderTaken: !isOwn && (await isThere(join(shelf.root(), folder))),
  };
}

/** The books in a folder whose own folders have a name, however it is spelled. */
async function booksNamed(shelf: Bookshelf, base: string, folder: string): Promise<string[]> {
  const names = (await namesIn(base)).filter((name) => isSameName(name, folder));
  const ids = names.map(async (name) => {
    const dir = join(base, name);
    const known = [...shelf.index].find(([, book]) => book.dir === dir)?.[0];
    return known ?? (await readManifest(dir).catch(() => null))?.id ?? [];
  });
  return (await Promise.all(ids)).flat();
}
