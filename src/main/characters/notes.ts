import { join } from 'node:path';
import { normalizeMd } from '../../shared/book/markdown/index.ts';
import type { GuardedSave } from '../../shared/characters/answers.ts';
import { notesFromBook } from '../../shared/characters/merge.ts';
import { NOTES_DIR, NOTES_PAGES } from '../../shared/characters/set.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import { orMissing, reasonOf, requireMarkdown } from '../disk.ts';
import { LibraryError } from '../libraryError.ts';
import { type DecodeOptions, readTextFile } from '../textFile/index.ts';
import { keepOtherPerson } from './casts.ts';
import { plainName } from './core/entryFiles.ts';
import { guardedWrite, noteOwnText } from './core/guardedWrite.ts';
import type { Reach, Turn } from './core/reach.ts';
import { type ResolvedSet, resolve } from './core/scopes.ts';

/** The file of a notes page, and how messages name the page. */
export function notePath(dir: string, page: string): { file: string; label: string } {
  const found = NOTES_PAGES.find(({ id }) => id === page);
  if (!found) throw new LibraryError('BAD_PAGE', `There is no notes page "${page}".`);
  return { file: join(dir, NOTES_DIR, found.file), label: found.label };
}

async function readIfMade(file: string, decode?: DecodeOptions): Promise<string | null> {
  const page = await orMissing(readTextFile(file, decode), null);
  if (page) await requireMarkdown(file);
  return page?.text ?? null;
}

/** A page's text; a page that does not exist yet is empty. */
const readPage = async (file: string, decode?: DecodeOptions): Promise<string> =>
  (await readIfMade(file, decode)) ?? '';

export type NotesPageId = (typeof NOTES_PAGES)[number]['id'];

/** The texts of a cast's notes pages. */
export async function notesOf({ dir, decode }: ResolvedSet): Promise<Record<NotesPageId, string>> {
  const pages = NOTES_PAGES.map(async ({ id, label }) => {
    const text = await readPage(notePath(dir, id).file, decode).catch((error) => {
      throw new LibraryError('UNREAD', `The ${label} page could not be read (${reasonOf(error)}).`);
    });
    return [id, text] as const;
  });
  return Object.fromEntries(await Promise.all(pages)) as Record<NotesPageId, string>;
}

/** A page's text; null when there is no file. */
export async function readNotes(reach: Reach, scope: SetScope, page: string): Promise<string | null> {
  const { dir, decode } = await resolve(reach, scope);
  return readIfMade(notePath(dir, page).file, decode);
}

export async function doWriteNotes(
  turn: Turn,
  scope: SetScope,
  page: string,
  typed: string,
  { base, overwrite }: GuardedSave = {},
): Promise<{ text: string }> {
  const { dir, decode } = await resolve(turn, scope);
  const { file, label } = notePath(dir, page);
  const text = normalizeMd(typed);
  await guardedWrite(turn, file, text, { base, overwrite, decode, what: `The ${label} page` });
  noteOwnText(turn, scope, file, text, base);
  return { text };
}

/**
 * Keeps another computer's version of a set's file beside the one here: a person as a second person, a notes page behind
 * this one. `from` reads "from <computer>, <date>". Gives the path of the file that changed.
 */
export async function doKeepOtherVersion(
  turn: Turn,
  scope: SetScope,
  rel: string,
  text: string,
  from: string,
): Promise<string> {
  const set = await resolve(turn, scope);
  const [folder, name] = [rel.slice(0, rel.indexOf('/')), rel.slice(rel.indexOf('/') + 1)];
  if (folder !== NOTES_DIR) return keepOtherPerson(turn, set, plainName(name), text, from);
  const file = join(set.dir, NOTES_DIR, plainName(name));
  const existing = await readPage(file, set.decode).catch((error) => {
    throw new LibraryError(
      'UNREAD',
      `This notes page could not be read, so nothing was changed (${reasonOf(error)}). If another program has the file open, close it and try again.`,
    );
  });
  const joined = notesFromBook(existing, from.replace(/^from /, ''), text);
  await guardedWrite(turn, file, joined, { base: existing, decode: set.decode, what: 'The notes page' });
  return rel;
}
