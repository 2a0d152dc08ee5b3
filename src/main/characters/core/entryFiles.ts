import { join } from 'node:path';
import { isTextFile } from '../../../shared/book/agentFiles.ts';
import { stringOf } from '../../../shared/book/values.ts';
import { CHARACTERS_DIR, NOTES_DIR, NOTES_PAGES } from '../../../shared/characters/set.ts';
import { namesIn, readIfThere, requireMarkdown } from '../../disk.ts';
import { syncCopiesOf } from '../../library/chapters/syncCopies.ts';
import { LibraryError } from '../../libraryError.ts';
import { type DecodedText, type DecodeOptions, decodeText, readTextFile } from '../../textFile/index.ts';

/** A value that is safe as the name of a file in a set's folder; anything else is refused. */
export function plainName(value: unknown): string {
  const name = stringOf(value);
  if (!name || name === '.' || name === '..' || /[/\\:\0]/.test(name))
    throw new LibraryError('BAD_ID', `"${name}" is not a character's file name.`);
  return name;
}

export const charactersDir = (dir: string): string => join(dir, CHARACTERS_DIR);
export const entryFile = (dir: string, id: string): string => join(charactersDir(dir), `${plainName(id)}.md`);

/** In bytes: no person has so much said about them. One such file would keep all others from being shown. */
const LARGEST_ENTRY = 2 * 1024 * 1024;

/** The text of a person's file in a set's folder. */
export async function readEntry(dir: string, id: string, decode?: DecodeOptions): Promise<DecodedText> {
  const file = entryFile(dir, id);
  const entry = await readTextFile(file, decode, LARGEST_ENTRY);
  await requireMarkdown(file);
  return entry;
}

/** The ids of a set's people: its entry files, in one order on every system. */
export async function characterIds(dir: string): Promise<string[]> {
  const names = await namesIn(charactersDir(dir));
  return names
    .filter(isTextFile)
    .map((name) => name.slice(0, -3))
    .sort();
}

/** The ids that a new person cannot have, in lower case: names that differ in case alone are one file on Windows. */
export const takenIds = async (dir: string): Promise<Set<string>> =>
  new Set((await characterIds(dir)).map((id) => id.toLowerCase()));

/** Whether a notes page of the set has text. A page that cannot be read may have some, so it fails the question. */
export async function hasNotes(dir: string): Promise<boolean> {
  for (const { file } of NOTES_PAGES) {
    const bytes = await readIfThere(join(dir, NOTES_DIR, file));
    if (bytes && decodeText(bytes).text.trim()) return true;
  }
  return false;
}

/** What sync services made of notes pages that two computers had changed. */
export async function noteCopies(dir: string): Promise<string[]> {
  const isCopy = syncCopiesOf(NOTES_PAGES.map(({ file }) => file));
  const names = await namesIn(join(dir, NOTES_DIR)).catch(() => []);
  return names.filter((name) => isTextFile(name) && isCopy(name)).map((name) => join(dir, NOTES_DIR, name));
}

/** Whether a book's or series' folder holds a cast. */
export const hasOwnSet = async (dir: string): Promise<boolean> =>
  (await characterIds(dir)).length > 0 || (await hasNotes(dir));
