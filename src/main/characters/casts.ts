import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { normalizeMd } from '../../shared/book/markdown/index.ts';
import type {
  CastList,
  CastMember,
  EntryFault,
  GuardedSave,
  NewCharacter,
  PortraitInfo,
  ReadEntry,
  WrittenEntry,
} from '../../shared/characters/answers.ts';
import { entrySummary, newEntryText, parseEntry, slugFor } from '../../shared/characters/entry.ts';
import { renamedEntry } from '../../shared/characters/merge.ts';
import { parsePortrait } from '../../shared/characters/portraits.ts';
import { CHARACTERS_DIR } from '../../shared/characters/set.ts';
import type { CastSummary, SetScope } from '../../shared/characters/types.ts';
import { validateEntry, validateSet } from '../../shared/characters/validate.ts';
import { isMissing, namesIn, reasonOf } from '../disk.ts';
import { sentenceOf } from '../fileRefusal.ts';
import { keepVersion } from '../library/copies/index.ts';
import { writeFileTracked } from '../library/trackedWrites.ts';
import { trashChapterFile } from '../library/trash.ts';
import { LibraryError } from '../libraryError.ts';
import {
  characterIds,
  charactersDir,
  entryFile,
  noteCopies,
  plainName,
  readEntry,
  takenIds,
} from './core/entryFiles.ts';
import { guardedWrite, noteOwnText } from './core/guardedWrite.ts';
import type { Reach, Turn } from './core/reach.ts';
import { type ResolvedSet, resolve } from './core/scopes.ts';

const check = (text: string, id: string, { books, settings }: ResolvedSet) =>
  validateEntry(text, { id, books, profiles: settings.profiles });

/** The names in a set's characters folder; none when it cannot be listed. */
export const listedNames = (dir: string): Promise<string[]> => readdir(charactersDir(dir)).catch(() => []);

/** When a file was last written, in milliseconds; 0 when that cannot be told. */
export const timeOf = (file: string): Promise<number> =>
  stat(file).then(
    ({ mtimeMs }) => Math.trunc(mtimeMs),
    () => 0,
  );

/** The portrait files among the names in a characters folder, by the ids of their people. */
export function portraitsIn(names: string[]): Map<string, { file: string; book: string | null }[]> {
  const portraits = names.flatMap((file) => {
    const portrait = parsePortrait(file);
    return portrait ? [{ file, ...portrait }] : [];
  });
  return Map.groupBy(portraits, ({ id }) => id);
}

async function castMember(set: ResolvedSet, id: string, ofAll: ReturnType<typeof portraitsIn>): Promise<CastMember> {
  const portraits = await Promise.all(
    (ofAll.get(id) ?? []).map(
      async ({ file, book }): Promise<PortraitInfo> => ({
        file,
        book,
        at: await timeOf(join(charactersDir(set.dir), file)),
      }),
    ),
  );
  try {
    const { text } = await readEntry(set.dir, id, set.decode);
    const { entry, errors, warnings } = check(text, id, set);
    return { ...entrySummary(entry, id), errors, warnings, portraits };
  } catch (error) {
    const fault: EntryFault = { code: 'UNREADABLE', message: sentenceOf(error) };
    return { ...entrySummary(parseEntry(''), id), unreadable: true, errors: [fault], warnings: [], portraits };
  }
}

/** The people of a set, every entry file, also those with faults; of `only`, those who are there. */
async function membersOf(set: ResolvedSet, only?: string[]): Promise<CastMember[]> {
  const portraits = portraitsIn(await listedNames(set.dir));
  const ids = await characterIds(set.dir);
  const asked = only && new Set(only);
  return Promise.all(ids.filter((id) => !asked || asked.has(id)).map((id) => castMember(set, id, portraits)));
}

/** A set as the characters screen lists it. */
export async function getSet(reach: Reach, scope: SetScope): Promise<CastList> {
  const set = await resolve(reach, scope);
  const characters = await membersOf(set);
  const { name, bookList: books, settings } = set;
  const warnings = validateSet(characters);
  return { scope, name, books, settings, characters, warnings, noteCopies: await noteCopies(set.dir) };
}

/** Some people of a set as their files say now. Who has gone is left out. */
export const getMembers = async (reach: Reach, scope: SetScope, ids: string[]): Promise<CastMember[]> =>
  membersOf(await resolve(reach, scope), ids);

/** One entry of a cast with its text. */
export interface SetEntry extends CastSummary {
  text: string;
}

/** A whole cast with its texts. It fails when one file cannot be read: nothing is left out unseen. */
export async function readAll({ dir, decode }: ResolvedSet): Promise<SetEntry[]> {
  return Promise.all(
    (await characterIds(dir)).map(async (id) => {
      const { text } = await readEntry(dir, id, decode).catch((error) => {
        throw new LibraryError(
          'UNREAD',
          `${id}.md could not be read (${reasonOf(error)}). If another program has the file open, close it and try again.`,
        );
      });
      return { ...entrySummary(parseEntry(text), id), text };
    }),
  );
}

function checked(text: string, id: string, set: ResolvedSet): ReadEntry {
  const { entry, errors, warnings } = check(text, id, set);
  return { id, text, entry, errors, warnings };
}

/** One entry with its text, the base for its next save. */
export async function readCharacter(reach: Reach, scope: SetScope, id: string): Promise<ReadEntry> {
  const set = await resolve(reach, scope);
  const { text } = await readEntry(set.dir, id, set.decode).catch((error) => {
    if (isMissing(error)) throw new LibraryError('NOT_FOUND', "That character's file is no longer there.");
    throw error;
  });
  return checked(text, id, set);
}

export async function doCreateCharacter(turn: Turn, scope: SetScope, fields: NewCharacter): Promise<ReadEntry> {
  const name = String(fields.name ?? '').trim();
  if (!name) throw new LibraryError('NO_NAME', 'A character needs a name.');
  const set = await resolve(turn, scope);
  const id = slugFor(name, await takenIds(set.dir));
  const text = newEntryText({ ...fields, id, name, profiles: set.settings.profiles });
  await writeFileTracked(turn.shelf, entryFile(set.dir, id), text, { read: null });
  return checked(text, id, set);
}

/** Faults with which the program would lose track of a file. Everything else can be saved half mended. */
const REFUSED = ['NO_HEADER', 'BAD_HEADER', 'NO_ID', 'ID_NOT_FILE'];

export async function doWriteCharacter(
  turn: Turn,
  scope: SetScope,
  id: string,
  typed: string,
  { base, overwrite }: GuardedSave = {},
): Promise<WrittenEntry> {
  const set = await resolve(turn, scope);
  const file = entryFile(set.dir, id);
  const text = normalizeMd(typed);
  const { entry, errors, warnings } = check(text, id, set);
  const refusing = errors.filter(({ code }) => REFUSED.includes(code));
  if (refusing.length) {
    const kept = await keepVersion(charactersDir(set.dir), `${id}.md`, text, 'not-saved');
    const reasons = refusing.map(({ message }) => message).join(' ');
    const copy = kept ? ' Your text is kept in the .versions folder.' : '';
    throw new LibraryError('BAD_ENTRY', reasons + copy, { details: { errors: refusing, kept } });
  }
  const what = `${entry.header.get('name') || id}'s entry`;
  await guardedWrite(turn, file, text, { base, overwrite, decode: set.decode, what });
  noteOwnText(turn, scope, file, text, base);
  return { id, text, errors, warnings };
}

/** Moves a person's entry and portraits to the recycle bin. */
export async function doDeleteCharacter(turn: Turn, scope: SetScope, id: string): Promise<void> {
  const { dir } = await resolve(turn, scope);
  const entry = `${plainName(id)}.md`.toLowerCase();
  for (const name of await namesIn(charactersDir(dir)))
    if (name.toLowerCase() === entry || parsePortrait(name)?.id === id)
      await trashChapterFile(turn.shelf, dir, join(CHARACTERS_DIR, name));
}

/** Adds another computer's version of a person as a second one. Gives the new file's path inside the set's folder. */
export async function keepOtherPerson(
  turn: Turn,
  set: ResolvedSet,
  file: string,
  text: string,
  from: string,
): Promise<string> {
  const written = parseEntry(text).header.get('name');
  const name = `${typeof written === 'string' && written ? written : file.replace(/\.md$/i, '')} (${from})`;
  const id = slugFor(name, await takenIds(set.dir));
  await writeFileTracked(turn.shelf, entryFile(set.dir, id), renamedEntry(text, { id, name }), { read: null });
  return `characters/${id}.md`;
}
