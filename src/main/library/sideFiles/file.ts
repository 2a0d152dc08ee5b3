import { basename, join } from 'node:path';
import { readJson } from '../../../shared/book/json.ts';
import { isRecord, recordOf } from '../../../shared/book/values.ts';
import { orMissing, readRecord, reasonOf, retry } from '../../disk.ts';
import { LibraryError } from '../../libraryError.ts';
import { type DecodedText, decodeText, isPlainUtf8 } from '../../textFile/index.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { keepOriginalBytes, noteData, originalLabel } from '../copies/index.ts';
import { removeUnchanged } from '../putInPlace.ts';
import type { QueueToken } from '../queue.ts';
import { contains } from '../record/contains.ts';
import { knownRecord } from '../record/knownRecords.ts';
import { decodeOptions, readManifest } from '../record/manifest.ts';
import { noteSelfWrite, writeFileTracked } from '../trackedWrites.ts';

/** The data files beside a book's chapters. Other programs write them too, in whatever text format they use. */

/** In bytes: the sources of a scholar's whole life have fewer. */
const LARGEST = 32 * 1024 * 1024;

interface StoredText extends DecodedText {
  bytes: Buffer;
}

/** The text of a side file; null when there is none. The language of the book in `bookDir` tells its code page. */
async function readText(dir: string, name: string, bookDir: string): Promise<StoredText | null> {
  const bytes = await retry(() => orMissing(readRecord(join(dir, name), LARGEST), null), 4);
  if (!bytes) return null;
  const decoded = decodeText(bytes);
  if (isPlainUtf8(decoded)) return { ...decoded, bytes };
  const manifest = await readManifest(bookDir).catch(() => undefined);
  return { ...decodeText(bytes, decodeOptions(manifest)), bytes };
}

/** The data of a side file to show; null when it is missing, damaged or cannot be read. */
export async function readSideFile(dir: string, name: string, bookDir = dir): Promise<unknown> {
  try {
    const stored = await readText(dir, name, bookDir);
    return stored && readJson(stored.text);
  } catch {
    return null;
  }
}

/** A side file as it was read for a change. */
export interface SideFile<Data> {
  readonly dir: string;
  readonly name: string;
  readonly data: Data;
  readonly stored: StoredText | null;
  /** The cleaned data lacks something that the file holds. */
  readonly drops: boolean;
}

/**
 * Reads a side file for a change. Only a file that certainly does not exist counts as empty; one that cannot be read or
 * understood refuses the change, which would wipe it.
 */
export async function sideFileForWrite<Data>(
  dir: string,
  name: string,
  clean: (data: unknown) => Data,
  bookDir = dir,
): Promise<SideFile<Data>> {
  const refusal = (code: string, fault: string, advice: string) =>
    new LibraryError(
      code,
      `The file ${name} in the book folder "${basename(dir)}" ${fault}, so it was left as it is and this change was not saved. ${advice}, then try again.`,
    );
  const stored = await readText(dir, name, bookDir).catch((error) => {
    throw refusal('IO', `could not be read (${reasonOf(error)})`, 'Close any program that has it open');
  });
  if (!stored) return { dir, name, data: clean(null), stored, drops: false };
  let raw: unknown;
  try {
    raw = readJson(stored.text);
  } catch {
    const advice = 'Fix the file, or move it out of the book folder';
    throw refusal('SIDE_FILE_BROKEN', 'is damaged (it is not valid JSON)', advice);
  }
  if (!stored.sure) throw refusal('SIDE_FILE_BROKEN', 'is in an unknown text format', 'Save the file as UTF-8');
  const data = clean(raw);
  return { dir, name, data, stored, drops: !contains(data, raw) };
}

/** Stores a side file, or removes it when there is nothing to store. Call it in `undisturbed`, with the reading. */
export async function writeSideFile(
  shelf: Bookshelf,
  _token: QueueToken,
  { dir, name, stored, drops }: SideFile<unknown>,
  data: object | null,
  space = 0,
  ending = '',
): Promise<void> {
  const path = join(dir, name);
  const read = stored?.bytes ?? null;
  if (stored && (drops || !isPlainUtf8(stored))) {
    if (!(await keepOriginalBytes(dir, name, stored.bytes, originalLabel(stored)))) throw noCopyOf(name);
  }
  const text = data && Object.keys(data).length ? JSON.stringify(data, null, space) + ending : '';
  if (text) {
    await writeFileTracked(shelf, path, text, { read });
  } else {
    noteSelfWrite(shelf, path, '');
    await removeUnchanged(path, read);
  }
  const book = knownRecord(dir);
  if (book) noteData(shelf, book.id, name, text, { before: read });
  else noteData(shelf, dir, name, text, { before: read, dirIn: async () => dir }); // a series'
}

export const noCopyOf = (name: string, error?: unknown) =>
  new LibraryError(
    'IO',
    `A copy of ${name} could not be kept in the book folder’s .versions folder, so the change was not saved${error ? ` (${reasonOf(error)})` : ''}.`,
  );

/** The members of a record that are records themselves. */
export const recordsOf = <Entry>(data: unknown): Record<string, Entry> =>
  Object.fromEntries(
    Object.entries(recordOf(data)).filter((entry): entry is [string, Entry & object] => isRecord(entry[1])),
  );

/** A copy of a record in which one member is set, or left out for a missing value. */
export function withMember<Entry>(
  record: Record<string, Entry>,
  key: string,
  value: Entry | null,
): Record<string, Entry> {
  const members = new Map(Object.entries(record));
  if (value === null) members.delete(key);
  else members.set(key, value);
  return Object.fromEntries(members);
}
