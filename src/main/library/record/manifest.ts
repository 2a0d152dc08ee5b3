import { basename, join } from 'node:path';
import { readJson } from '../../../shared/book/json.ts';
import { bookLanguage } from '../../../shared/book/languages.ts';
import { MANIFEST, manifestText } from '../../../shared/book/record.ts';
import { IDS_MADE_UP, type Manifest, OTHER_FORMAT } from '../../../shared/book/types.ts';
import { isRecord, recordOf } from '../../../shared/book/values.ts';
import { isMissing, readIfThere, readRecord, retry } from '../../disk.ts';
import { codeOf, LibraryError, messageOf } from '../../libraryError.ts';
import { type DecodedText, decodeText, isPlainUtf8, legacyEncodingFor } from '../../textFile/index.ts';
import type { Bookshelf } from '../bookshelf.ts';
import { keepOriginalBytes, noteData, originalLabel } from '../copies/index.ts';
import { writeFileTracked } from '../trackedWrites.ts';
import { contains } from './contains.ts';
import { writeContents } from './contents.ts';
import { describeDamage, NO_BOOK, OVERGROWN } from './damage.ts';
import { knownRecord, noteRecord, withKnownIds } from './knownRecords.ts';
import { normalizeManifest } from './normalizeManifest.ts';
import { isOldest, keepTime, makeOldest, timeOf } from './standIn.ts';

/**
 * The bytes that a record was read from, or last stored as; null for one that no file may hold yet. At the next write
 * they tell whether another program has changed the file since.
 */
const bytesOf = new WeakMap<Manifest, Uint8Array | null>();

/** Lets a changed copy of a record stand for the one it was made from, so that its write notices outside changes too. */
export function basedOn(original: Manifest, copy: Manifest): Manifest {
  const bytes = bytesOf.get(original);
  if (bytes !== undefined) bytesOf.set(copy, bytes);
  return copy;
}

/** What the file of a record held when it was read or last stored. */
export const storedBytes = (m: Manifest): Uint8Array | null => bytesOf.get(m) ?? null;

/** Marks a record as the first of its folder: it is never written over one that another program puts there. */
export function asFirst(m: Manifest): Manifest {
  bytesOf.set(m, null);
  return m;
}

/** How a book's text files that are not UTF-8 are read. */
export const decodeOptions = (m?: Pick<Manifest, 'language'>) => legacyEncodingFor(bookLanguage(m ?? {}));

/** The record in a book's folder, whatever program stored it. `id` is for one that has none. */
export async function readManifest(dir: string, id?: string): Promise<Manifest> {
  const bytes = await retry(() => readRecord(join(dir, MANIFEST)), 3).catch((error) => {
    if (codeOf(error) !== 'TOO_LARGE') throw error;
    throw new LibraryError('BAD_MANIFEST', `${messageOf(error)} ${OVERGROWN}`);
  });
  const [m, hasOwnId] = fromBytes(bytes, dir, id);
  if (hasOwnId) noteRecord(dir, m, bytes);
  return m;
}

/** A record from what its file holds, and whether it would have the same id again the next time. */
function fromBytes(bytes: Uint8Array, dir: string, id?: string): [m: Manifest, hasOwnId: boolean] {
  const [raw, decoded] = parseRecord(bytes, dir);
  const m = withKnownIds(dir, normalizeManifest(raw, dir, id));
  if (!isPlainUtf8(decoded) && decoded.sure) m[OTHER_FORMAT] = true;
  bytesOf.set(m, bytes);
  return [m, [id, recordOf(raw).id].includes(m.id)];
}

/** The record that was last read or stored in a folder while the program runs; undefined when there was none. */
export function lastManifest(dir: string): Manifest | undefined {
  const last = knownRecord(dir);
  return last && fromBytes(last.bytes, dir, last.id)[0];
}

/**
 * The record by which a book's chapters are found. While it cannot be read, as after a merge that ended in a conflict, that
 * is the last one that could: the writer goes on writing. Such a record can not be stored, since its file holds another.
 */
export async function readLastManifest(dir: string, id?: string): Promise<Manifest> {
  try {
    return await readManifest(dir, id);
  } catch (error) {
    const last = isMissing(error) ? undefined : lastManifest(dir);
    if (!last || (id !== undefined && last.id !== id)) throw error;
    return last;
  }
}

function parseRecord(bytes: Uint8Array, dir: string): [raw: unknown, decoded: DecodedText] {
  const decoded = decodeText(bytes);
  const raw = parseJson(decoded.text, dir);
  if (isPlainUtf8(decoded)) return [raw, decoded];
  // The record names its own language, and with it the code page of its letters.
  const again = decodeText(bytes, decodeOptions(raw as Manifest));
  return [parseJson(again.text, dir), again];
}

function parseJson(text: string, dir: string): unknown {
  const failure = (fault: string) =>
    new LibraryError('BAD_MANIFEST', `${MANIFEST} in "${basename(dir)}" is not valid JSON: ${fault}`);
  let value: unknown;
  try {
    value = readJson(text);
  } catch (error) {
    throw failure(describeDamage(text, messageOf(error)));
  }
  // Read as an empty record, such a file would soon be written over with one.
  if (!isRecord(value)) throw failure(NO_BOOK);
  return value;
}

export interface RecordWriteOptions {
  touch?: boolean;
  /** The program puts the record in order by itself, also one that another program has just written. */
  isRepair?: boolean;
  /** It was made of the files beside it, and the one that belongs to them may still come. */
  isStandIn?: boolean;
}

/**
 * Stores a record, and the list of chapters beside it. An edit of the book stamps `modified`, in the caller's record
 * too; bookkeeping passes `touch` off. When another program has changed the file since the record was read, the write
 * fails with `ChangedMeanwhile`.
 */
export async function writeManifest(
  shelf: Bookshelf,
  dir: string,
  m: Manifest,
  { touch = true, isRepair = false, isStandIn = false }: RecordWriteOptions = {},
): Promise<void> {
  const file = join(dir, MANIFEST);
  const time = isRepair ? await timeOf(file) : undefined;
  const standsIn = isStandIn || isOldest(time);
  if (touch && !standsIn) m.modified = new Date().toISOString();
  const read = bytesOf.get(m);
  await keepWhatIsLost(dir, m, read === undefined ? await readIfThere(file) : read);
  const content = Buffer.from(manifestText(m));
  await writeFileTracked(shelf, file, content, { read });
  if (isStandIn) await makeOldest(file);
  else if (time !== undefined) await keepTime(file, time);
  bytesOf.set(m, content);
  noteRecord(dir, m, content, { isOwn: true });
  noteData(shelf, m.id, MANIFEST, content, { before: read, isRepair });
  delete m[IDS_MADE_UP];
  delete m[OTHER_FORMAT];
  await writeContents(shelf, dir, m);
}

/**
 * Takes back a change that failed after its record was stored: `before` is what the file held. What another program has
 * written since then stays.
 */
export async function restoreManifest(
  shelf: Bookshelf,
  dir: string,
  before: Uint8Array,
  stored: Manifest,
): Promise<void> {
  const file = join(dir, MANIFEST);
  const ours = Buffer.from(manifestText(stored));
  if (!(await readIfThere(file))?.equals(ours)) return;
  await writeFileTracked(shelf, file, before, { read: ours });
  noteData(shelf, stored.id, MANIFEST, before, { before: ours });
  await writeContents(shelf, dir, await readManifest(dir));
}

/**
 * Keeps the very bytes of a record that the new one does not hold whole: letters of an old code page may have been
 * guessed wrong, and entries that another program put in the wrong form are not read.
 */
async function keepWhatIsLost(dir: string, m: Manifest, bytes: Uint8Array | null): Promise<void> {
  if (!bytes) return;
  const decoded = decodeText(bytes, decodeOptions(m));
  if (isPlainUtf8(decoded) && isReadWhole(decoded.text, dir)) return;
  if (await keepOriginalBytes(dir, MANIFEST, bytes, originalLabel(decoded))) return;
  throw new LibraryError(
    'IO',
    `A copy of ${MANIFEST} as it was could not be kept in the book folder’s .versions folder, so it was not changed.`,
  );
}

function isReadWhole(text: string, dir: string): boolean {
  try {
    const raw = parseJson(text, dir);
    return contains(normalizeManifest(raw, dir), raw);
  } catch {
    return false;
  }
}
