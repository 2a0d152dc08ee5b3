import { randomBytes } from 'node:crypto';
import { basename } from 'node:path';
import { normalizeMd } from '../../shared/book/markdown/index.ts';
import { memberOf } from '../../shared/book/values.ts';
import type { SheetImportChoices, SheetImportPlan } from '../../shared/characters/answers.ts';
import { nameKey, PROFILES, parseEntry, serializeEntry } from '../../shared/characters/entry.ts';
import { linesOf } from '../../shared/characters/header.ts';
import { looksLikeBundle } from '../../shared/characters/reply/index.ts';
import { NOTES_PAGES } from '../../shared/characters/set.ts';
import { type SheetReading, writeSheet } from '../../shared/characters/sheet/index.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import { writeFileTracked } from '../library/trackedWrites.ts';
import { decodeText } from '../textFile/index.ts';
import { isZip } from './aiImport/readReply.ts';
import { getSet, readAll } from './casts.ts';
import { entryFile, takenIds } from './core/entryFiles.ts';
import { guardedWrite } from './core/guardedWrite.ts';
import type { Reach, Turn } from './core/reach.ts';
import { doUpdateSettings, resolve } from './core/scopes.ts';
import type { CastReading } from './foreignCasts.ts';
import { type NotesPageId, notePath, notesOf } from './notes.ts';
import { readSheetFile } from './sheetFile.ts';

/** A sheet that was read for the import window and is not committed yet. */
export interface OpenSheetImport {
  token: string;
  scope: SetScope;
  reading: SheetReading;
  /** What a commit that failed half-way has written already. */
  written: Set<NotesPageId>;
}

/** What a chosen file holds: a sheet, or what an AI gave back. */
export async function importKind(file: string): Promise<'sheet' | 'ai'> {
  const bytes = await readSheetFile(file);
  return isZip(bytes) || looksLikeBundle(decodeText(bytes).text) ? 'ai' : 'sheet';
}

/** The lines of a notes page. A sheet has its headings on another level. */
const linesIn = (page: string): string[] =>
  linesOf(page).flatMap((line) => line.trim().replace(/^#+(?=[ \t])/, '#') || []);

const countWords = (text: string) => text.match(/\S+/g)?.length ?? 0;

/** Has a sheet read for the import window. Nothing is written. */
export async function importRead(
  reach: Reach,
  sheets: CastReading,
  scope: SetScope,
  file: string,
): Promise<{ open: OpenSheetImport; plan: SheetImportPlan }> {
  const set = await resolve(reach, scope);
  const taken = await takenIds(set.dir);
  const reading = await sheets.sheet(file, { books: set.books, taken });
  const names = new Set((await getSet(reach, scope)).characters.map(({ name }) => nameKey(name)));
  const pages = await notesOf(set);
  const isThere = (id: NotesPageId) => {
    const there = new Set(linesIn(pages[id]));
    return linesIn(reading.notes[id]).every((line) => there.has(line));
  };
  const token = randomBytes(8).toString('hex');
  return {
    open: { token, scope, reading, written: new Set() },
    plan: {
      token,
      name: basename(file),
      stubs: reading.stubs,
      profiles: reading.profiles,
      people: reading.people.map(({ text: _text, ...person }) => ({
        ...person,
        exists: names.has(nameKey(person.name)),
      })),
      notes: NOTES_PAGES.map(({ id, label }) => ({
        id,
        label,
        words: countWords(reading.notes[id]),
        exists: isThere(id),
      })).filter(({ words }) => words),
    },
  };
}

/** Writes what the writer chose of an open import, over nothing that exists. */
export async function doImportCommit(
  turn: Turn,
  { scope, reading, written }: OpenSheetImport,
  { skip = [], importance = {}, notes = [] }: SheetImportChoices = {},
): Promise<{ added: number; scope: SetScope }> {
  const set = await resolve(turn, scope);
  const there = await takenIds(set.dir);
  let added = 0;
  for (const { id, text } of reading.people) {
    if (skip.includes(id) || there.has(id.toLowerCase())) continue;
    const entry = parseEntry(text);
    const chosen = memberOf(importance, id);
    if (chosen) entry.header.set('importance', chosen);
    await writeFileTracked(turn.shelf, entryFile(set.dir, id), serializeEntry(entry), { read: null });
    added++;
  }
  const existing = await notesOf(set);
  for (const { id, label } of NOTES_PAGES) {
    const sheet = reading.notes[id].trim();
    if (!notes.includes(id) || written.has(id) || !sheet) continue;
    const text = normalizeMd([existing[id].trim(), sheet].filter(Boolean).join('\n\n'));
    const what = `The ${label} page`;
    await guardedWrite(turn, notePath(set.dir, id).file, text, { base: existing[id], decode: set.decode, what });
    written.add(id);
  }
  const profiles = Object.fromEntries(PROFILES.filter(({ id }) => reading.profiles[id]).map(({ id }) => [id, true]));
  if (Object.keys(profiles).length) await doUpdateSettings(turn, scope, { profiles });
  return { added, scope };
}

/** A whole cast as one sheet. */
export async function exportSheet(reach: Reach, scope: SetScope): Promise<{ name: string; text: string }> {
  const set = await resolve(reach, scope);
  const text = writeSheet({ name: set.name, characters: await readAll(set), notes: await notesOf(set) });
  return { name: set.name, text };
}
