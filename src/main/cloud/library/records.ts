import { isRecord, listOf, recordOf, textOf } from '../../../shared/book/values.ts';
import { codeOf } from '../../libraryError.ts';
import { cloudName, parseKeyFile, seal, unseal } from '../crypto/index.ts';
import { type DriveFile, isGone } from '../drive.ts';
import type { Engine } from '../engine.ts';
import type { Files } from '../files/scan.ts';
import { mapToEnd } from '../mapToEnd.ts';
import type { CachedRecord } from '../state/syncState.ts';
import { endsPass, SyncError } from '../syncError.ts';

/** One record for each book, series and computer, and one for the fonts. */
export type RecordKind = 'b' | 's' | 'f' | 'p';

/** A record as the cloud library lists it. */
export interface ListedRecord extends CachedRecord {
  name: string;
}

export const KEYS = 'keys';
/** What tells whether a book has changed: a fraction of what a library holds. */
export const RECORD_KINDS = ['k', 'b', 's'] as const;

/** Drive allows several files of one name. The one with the smallest id counts, on every computer. */
export const bySmallestId = (a: { id: string }, b: { id: string }): number => (a.id < b.id ? -1 : a.id > b.id ? 1 : 0);

/** The files of the cloud library, or those of some kinds. The one that counts comes before others of its name. */
export async function listLibrary({ drive }: Engine, kinds?: readonly string[]): Promise<DriveFile[]> {
  const files = kinds ? (await Promise.all(kinds.map((kind) => drive.list({ kind })))).flat() : await drive.list();
  return files.filter(({ id, name }) => id && name).sort(bySmallestId);
}

export function namesOf(files: readonly DriveFile[]): Map<string, DriveFile> {
  const byName = new Map<string, DriveFile>();
  for (const file of files) if (!byName.has(file.name)) byName.set(file.name, file);
  return byName;
}

/** The library's key file. Without one the library is gone; another library's is not ours. */
export async function readKeys(engine: Engine, file: DriveFile): Promise<{ libraryId: string }> {
  const { records } = engine.state;
  const cached = records.get(KEYS);
  if (cached?.id === file.id && cached.version === file.version) return { libraryId: textOf(cached.payload.libraryId) };
  const { libraryId } = parseKeyFile(Buffer.from(await engine.drive.download(file.id)).toString());
  records.set(KEYS, { id: file.id, version: file.version, payload: { libraryId } });
  return { libraryId };
}

/** Downloads a record. Null for one that cannot be opened: bytes that came broken are asked for a second time. */
export async function fetchRecord(
  engine: Engine,
  { id, name }: Pick<DriveFile, 'id' | 'name'>,
): Promise<Record<string, unknown> | null> {
  for (let attempt = 1; attempt <= 2; attempt++) {
    const sealed = await engine.drive.download(id);
    try {
      const payload: unknown = JSON.parse(unseal(engine.keys!, sealed, name).toString());
      if (isRecord(payload)) return payload;
    } catch {}
  }
  return null;
}

/** What a listed record says. Only one that changed is downloaded. Null for one that cannot be opened. */
export async function readRecord(engine: Engine, file: DriveFile): Promise<ListedRecord | null> {
  const { id, name, version } = file;
  const { records } = engine.state;
  const cached = records.get(name);
  if (cached?.id === id && cached.version === version) return { ...cached, name };
  const payload = await fetchRecord(engine, file);
  if (!payload) return null;
  records.set(name, { id, version, payload });
  return { id, name, version, payload };
}

export interface Records {
  /** By book id. */
  books: Map<string, ListedRecord>;
  /** By series id. */
  series: Map<string, ListedRecord>;
}

/**
 * Reads every book's and series' record. One that was only not fetched must never look as if there were none: its book
 * would be sent up again over newer changes.
 */
export async function readRecords(engine: Engine, files: Map<string, DriveFile>): Promise<Records> {
  const { ids, damaged } = engine.listing!;
  const found: Records = { books: new Map(), series: new Map() };
  const listed = [...files.values()].filter(({ name }) => /^[bs]_/.test(name));
  await mapToEnd(listed, 8, async (file) => {
    const record = await readRecord(engine, file).catch((error) => {
      if (!isGone(error)) throw error;
      ids.delete(file.name);
      return undefined;
    });
    if (record === null) damaged.add(file.name);
    if (!record) return;
    const { bookId, seriesId } = record.payload;
    if (typeof bookId === 'string') found.books.set(bookId, record);
    else if (typeof seriesId === 'string') found.series.set(seriesId, record);
  });
  return found;
}

const HASH = /^[0-9a-f]{64}$/;

/** A record's files, as far as they make sense. */
export function filesOf({ payload }: Pick<ListedRecord, 'payload'>): Files {
  const updated = Date.parse(textOf(payload.updated)) || 0;
  const files: Files = new Map();
  for (const [rel, entry] of Object.entries(recordOf(payload.files))) {
    const { h, s, t } = recordOf(entry);
    if (typeof h === 'string' && HASH.test(h)) files.set(rel, { h, s: Number(s) || 0, t: Number(t) || updated });
  }
  return files;
}

export const isTombstone = ({ payload }: Pick<ListedRecord, 'payload'>): boolean => payload.deleted === true;

/**
 * How often each computer had written a record when it was written last. It tells whether a write was overlooked. An older
 * version does not count: then what is `known` still holds.
 */
export const writesOf = (
  { payload }: Pick<ListedRecord, 'payload'>,
  known: Record<string, number> = {},
): Record<string, number> =>
  Object.fromEntries(
    Object.entries(recordOf(payload.writes ?? known)).filter(
      (entry): entry is [string, number] => typeof entry[1] === 'number',
    ),
  );

export const bookIdsOf = ({ payload }: Pick<ListedRecord, 'payload'>): string[] =>
  listOf(payload.books).filter((id) => typeof id === 'string');

/**
 * Writes a record in the place of the one that this pass read, `current`. Null when another computer has written it since,
 * or when that cannot be told: then the next pass compares again.
 */
export async function writeRecord(
  engine: Engine,
  kind: RecordKind,
  key: string,
  payload: Record<string, unknown>,
  current?: CachedRecord,
): Promise<CachedRecord | null> {
  const { drive, state, sent } = engine;
  const { ids, damaged, damagedBefore } = engine.listing!;
  const name = cloudName(engine.keys!, kind, key);
  const sealed = seal(engine.keys!, Buffer.from(JSON.stringify(payload)), name);
  const known = ids.get(name);
  const numberOf = (record: Pick<CachedRecord, 'payload'>) => writesOf(record)[state.deviceId] ?? 0;
  await sent.note(name, numberOf({ payload }), current ? numberOf(current) : 0);
  const write = async (): Promise<DriveFile | null> => {
    if (current) {
      const now = await drive.meta(current.id).catch((error) => {
        if (endsPass(error)) throw error;
        return null;
      });
      return now?.version === current.version ? drive.update(current.id, sealed, current.version) : null;
    }
    if (known === undefined) return drive.create(name, sealed, { t: kind }, { once: true });
    // One that could not be opened may only have come broken, and may be all that tells of another computer's texts.
    const isDamaged =
      damaged.has(name) && damagedBefore?.has(name) && !(await fetchRecord(engine, { id: known, name }));
    return isDamaged ? drive.update(known, sealed) : null;
  };
  const written = await write().catch((error) => {
    if (codeOf(error) === 'EXISTS') return null;
    throw error;
  });
  if (!written) return null;
  damaged.delete(name);
  ids.set(name, written.id);
  const record = { id: written.id, version: written.version, payload };
  state.records.set(name, record);
  return record;
}

export const libraryGone = () =>
  new SyncError(
    'MISSING',
    'Your cloud library is no longer in Google Drive. Set up cloud sync again to create a new one.',
  );
