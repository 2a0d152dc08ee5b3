import { rm, rmdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { PROMPT_FILES, PROMPTS_DIR, type PromptContext, promptFiles } from '../../shared/characters/prompts/index.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import { isThere, readIfThere } from '../disk.ts';
import type { Bookshelf } from '../library/bookshelf.ts';
import { writeFileTracked } from '../library/trackedWrites.ts';
import type { Reach, Turn } from './core/reach.ts';
import { type ResolvedSet, resolve } from './core/scopes.ts';

/** A path inside the bookshelf as instructions for AIs name it, on every system alike. */
export const pathOnShelf = (shelf: Bookshelf, path: string): string =>
  relative(shelf.root(), path).split(sep).join('/');

/** What the instructions for an AI are written from. */
export async function promptContext(
  reach: Reach,
  scope: SetScope,
): Promise<{ set: ResolvedSet; context: PromptContext }> {
  const set = await resolve(reach, scope);
  const { name, dir, bookList, settings } = set;
  const folderOf = async (id: string) => {
    const book = await reach.locate(id).catch(() => null);
    return book ? pathOnShelf(reach.shelf, book.dir) : '';
  };
  const books = bookList.map(async ({ id, title, present }) => ({
    id,
    title,
    folder: present ? await folderOf(id) : '',
  }));
  const context: PromptContext = {
    kind: scope.kind,
    name,
    folder: pathOnShelf(reach.shelf, dir),
    books: await Promise.all(books),
    formerTitles: set.books.slice(bookList.length),
    profiles: settings.profiles,
    portraitStyle: settings.portraitStyle,
  };
  return { set, context };
}

/**
 * Brings the files up to date that tell AI programs about a cast, and gives their folder. `onlyIfThere` makes none for a
 * cast that nobody has opened.
 */
export async function doWritePrompts(
  turn: Turn,
  scope: SetScope,
  { onlyIfThere = false }: { onlyIfThere?: boolean } = {},
): Promise<string> {
  const { set, context } = await promptContext(turn, scope);
  const folder = join(set.dir, PROMPTS_DIR);
  if (onlyIfThere && !(await isThere(folder))) return folder;
  for (const [name, text] of Object.entries(promptFiles(context))) {
    const file = join(folder, name);
    const current = await readIfThere(file).catch(() => null);
    if (!current?.equals(Buffer.from(text))) await writeFileTracked(turn.shelf, file, text);
  }
  return folder;
}

/** Clears a book's prompt files once it uses its series' cast. What others put into the folder stays. */
export async function dropPrompts(dir: string): Promise<void> {
  const folder = join(dir, PROMPTS_DIR);
  for (const file of Object.values(PROMPT_FILES)) await rm(join(folder, file), { force: true }).catch(() => {});
  await rmdir(folder).catch(() => {});
}
