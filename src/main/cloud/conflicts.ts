import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { mdWordCount, normalizeMd } from '../../shared/book/markdown/index.ts';
import { allChapters, computeLabels } from '../../shared/book/structure/index.ts';
import type { Manifest } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import { isSetFile, setFileTitle } from '../../shared/characters/set.ts';
import type { SetScope } from '../../shared/characters/types.ts';
import type { CloudStatus, ConflictVersion, SyncConflictDetails } from '../../shared/cloud/types.ts';
import { isThere, readIfThere } from '../disk.ts';
import { refusalOf } from '../fileRefusal.ts';
import { keepVersion, SAVED } from '../library/copies/index.ts';
import { listedName } from '../library/paths.ts';
import { codeOf, messageOf } from '../libraryError.ts';
import { type DecodeOptions, decodeText } from '../textFile/index.ts';
import { within } from '../within.ts';
import { sha256 } from './crypto/index.ts';
import type { Engine } from './engine.ts';
import { placeOf } from './files/paths.ts';
import { tellBookChanges, tellSeriesChanges } from './folders/events.ts';
import { copyPlace, writeText } from './folders/localWrites.ts';
import { seriesKey } from './folders/target.ts';
import { getBlob } from './library/blobs.ts';
import { listLibrary, namesOf } from './library/records.ts';
import { sync } from './pass/sync.ts';
import type { SyncConflict } from './state/syncState.ts';
import { SyncError } from './syncError.ts';
import { syncUnasked } from './timers.ts';

/** Milliseconds that the writer waits for a text to be found again. */
const COMPARE_LIMIT = 8000;

const scopeOf = ({ bookId, seriesId }: SyncConflict): SetScope =>
  seriesId === undefined ? { kind: 'book', id: bookId! } : { kind: 'series', id: seriesId };

/** Where a conflict's file is. A folder that is gone fails with "NOT_FOUND". */
interface Place {
  dir: string;
  name: string;
  decode?: DecodeOptions;
}

const placeOfConflict = (engine: Engine, conflict: SyncConflict): Promise<Place> =>
  engine.deps.library.characters.resolve(scopeOf(conflict));

/** The text in the cloud, once it is seen to be the one that was found in conflict. */
async function remoteText(engine: Engine, { remoteHash, seriesId }: SyncConflict): Promise<Buffer> {
  if (!engine.keys) throw new SyncError('LOCKED', 'Unlock cloud sync with your password first.');
  engine.listing ??= {
    ids: new Map([...namesOf(await listLibrary(engine))].map(([name, { id }]) => [name, id])),
    damaged: new Set(),
  };
  engine.listing.isOld = true; // what is not in it may have come since
  return getBlob(engine, remoteHash, seriesId === undefined ? 'o' : 'c');
}

/** Every text that waits for the writer's choice, with both versions. */
export async function conflicts(engine: Engine): Promise<SyncConflictDetails[]> {
  await engine.load();
  await compareMissing(engine);
  const { deleted, deletedSeries } = engine.state;
  const found: SyncConflictDetails[] = [];
  for (const conflict of engine.state.conflicts) {
    const details = await detailsOf(engine, conflict).catch((error) => {
      // What cannot be read now stays. What is gone is found again, should it come back. But a deletion that the cloud does
      // not know yet would take the other version with it.
      const isDeleted = deleted.includes(conflict.bookId!) || deletedSeries.includes(conflict.seriesId!);
      if (codeOf(error) === 'NOT_FOUND' && !isDeleted) drop(engine, conflict);
      return null;
    });
    if (details) found.push(details);
  }
  return found;
}

/**
 * A chapter may have got a new title since it was found in conflict, and its file a new name; or it was deleted. A sync
 * finds out which.
 */
async function compareMissing(engine: Engine): Promise<void> {
  const isHere = (conflict: SyncConflict) =>
    placeOfConflict(engine, conflict)
      .then(({ dir }) => isThere(join(dir, conflict.rel)))
      .catch(() => true);
  const folders = new Set<string>();
  for (const conflict of engine.state.conflicts) if (!(await isHere(conflict))) folders.add(planOf(conflict));
  const compare = async () => {
    for (const only of folders) await sync(engine, { only });
  };
  if (folders.size) await within(COMPARE_LIMIT, compare());
}

const planOf = ({ bookId, seriesId }: SyncConflict): string => (seriesId === undefined ? bookId! : seriesKey(seriesId));

function drop({ state, shownTexts }: Engine, { id }: SyncConflict): void {
  state.conflicts = state.conflicts.filter((conflict) => conflict.id !== id);
  shownTexts.delete(id);
}

const tableOf = ({ state }: Engine, { seriesId }: SyncConflict) =>
  seriesId === undefined ? state.books : state.series;
const knownOf = (engine: Engine, conflict: SyncConflict) =>
  tableOf(engine, conflict).get(conflict.bookId ?? conflict.seriesId!);

const hashOf = (text: Buffer | null): string => (text ? sha256(text) : '');

async function detailsOf(engine: Engine, conflict: SyncConflict): Promise<SyncConflictDetails> {
  const { id, bookId, seriesId, rel, device, remoteTime } = conflict;
  const { dir, name, decode } = await placeOfConflict(engine, conflict);
  const file = join(dir, rel);
  const read = async () => {
    const text = await readIfThere(file);
    engine.shownTexts.set(id, hashOf(text));
    return text;
  };
  const local = await versionOf(read, decode, 'This file is no longer on this computer.');
  const remote = await versionOf(() => remoteText(engine, conflict), decode);
  const modified = await stat(file).then(
    ({ mtime }) => mtime.toISOString(),
    () => '',
  );
  const m = bookId === undefined ? null : await engine.deps.library.readManifest(dir);
  return {
    id,
    ...(seriesId === undefined ? { bookId } : { seriesId }),
    ...titleOf(m, rel, local.text || remote.text),
    bookTitle: name,
    hasCommon: knownOf(engine, conflict)?.base[rel] !== undefined,
    local: { ...local, modified },
    remote: { ...remote, modified: remoteTime, device },
  };
}

/** A version as it is shown. In the place of one that cannot be had stands why. */
async function versionOf(
  read: () => Promise<Buffer | null>,
  decode: DecodeOptions | undefined,
  gone = '',
): Promise<Omit<ConflictVersion, 'modified'>> {
  try {
    const bytes = await read();
    if (!bytes) return { text: '', missing: gone, words: 0 };
    const { text } = decodeText(bytes, decode);
    return { text, words: mdWordCount(text) };
  } catch (error) {
    return { text: '', missing: refusalOf(error) ?? messageOf(error), words: 0 };
  }
}

function titleOf(m: Manifest | null, rel: string, text: string): Pick<SyncConflictDetails, 'kind' | 'chapterTitle'> {
  if (isSetFile(rel)) {
    const { kind, title } = setFileTitle(rel, text);
    return { kind, chapterTitle: title };
  }
  const chapter = m && chapterAt(m, rel);
  const heading = chapter && (computeLabels(m, m).get(chapter.id)?.heading || textOf(chapter.title));
  return { kind: 'chapter', chapterTitle: heading || rel };
}

const placeIn = (m: Manifest, rel: string) =>
  allChapters(m).find(({ chapter }) => listedName(chapter.file) === listedName(rel));
const chapterAt = (m: Manifest, rel: string) => placeIn(m, rel)?.chapter;

export type Choice = 'local' | 'remote' | 'both';

/** Does with a conflict what the writer chose. */
export async function resolveConflict(engine: Engine, id: string, choice: Choice): Promise<CloudStatus> {
  await engine.load();
  let wasCut = false;
  const onCut = () => {
    wasCut = true;
  };
  try {
    // A pass over that very book would put back what it found before.
    const settled = await engine.asPass(() => settle(engine, id, choice), onCut);
    if (settled && !wasCut) syncUnasked(engine, settled);
  } finally {
    if (wasCut) syncUnasked(engine);
  }
  return engine.status();
}

/** Gives what is to sync next; nothing when the conflict is settled already. */
async function settle(engine: Engine, id: string, choice: Choice): Promise<string | undefined> {
  const conflict = engine.state.conflicts.find((one) => one.id === id);
  if (!conflict) return undefined;
  const { bookId, seriesId, rel, remoteHash } = conflict;
  const place = await placeOfConflict(engine, conflict);
  const current = await readIfThere(join(place.dir, rel));
  if (!current && choice === 'remote') {
    // There is nothing to replace. The next sync brings the other text to where the chapter is by now.
    drop(engine, conflict);
    return planOf(conflict);
  }
  if (!current || hashOf(current) !== (engine.shownTexts.get(id) ?? hashOf(current)))
    throw new SyncError('CHANGED', 'This text has changed on this computer meanwhile, so nothing was done yet.');
  await engine.deps.library.uncopied.keepAll(); // a later copy would pass for the last text here
  if (choice === 'local') await keepRemote(engine, conflict, place, current);
  if (choice === 'remote') await takeRemote(engine, conflict, place);
  if (choice === 'both') await keepBoth(engine, conflict, place);

  // The cloud's version counts as seen: what is here now goes up with the next pass.
  const known = knownOf(engine, conflict);
  if (known)
    tableOf(engine, conflict).set(bookId ?? seriesId!, {
      ...known,
      base: { ...known.base, [rel]: remoteHash },
      ...(choice === 'remote' && { arrived: { ...known.arrived, [rel]: remoteHash } }),
    });
  drop(engine, conflict);
  await engine.save().catch(() => {}); // it is done; the next pass saves that
  return planOf(conflict);
}

/**
 * Keeps the other version on this disk: once this one has taken its place, nobody else may have it any more. The `current`
 * text has the last copy all the same, or it would pass for another program's.
 */
async function keepRemote(
  engine: Engine,
  conflict: SyncConflict,
  { dir, decode }: Place,
  current: Buffer,
): Promise<void> {
  const bytes = await remoteText(engine, conflict).catch((error) => {
    if (error.code === 'MISSING_FILE' || error.code === 'BAD_FILE') return Buffer.alloc(0); // the cloud has lost it
    throw error;
  });
  const { text } = decodeText(bytes, decode);
  const at = copyPlace(dir, conflict.rel);
  if (!(await keepVersion(...at, text, SAVED)) && normalizeMd(text))
    throw new SyncError(
      'IO',
      `A copy of ${conflict.device}’s version could not be kept in the .versions folder, so nothing was done yet.`,
    );
  await keepVersion(...at, decodeText(current, decode).text, SAVED, '');
}

async function takeRemote(engine: Engine, conflict: SyncConflict, { dir }: Place): Promise<void> {
  const { bookId, seriesId, rel } = conflict;
  const bytes = await remoteText(engine, conflict);
  const { library } = engine.deps;
  await library.serial(async () => {
    const path = placeOf(dir, rel)!;
    await writeText(library, dir, rel, await readIfThere(path), bytes);
  });
  if (seriesId === undefined) tellBookChanges(engine.deps, bookId!, dir, [rel]);
  else tellSeriesChanges(engine.deps, seriesId, [rel]);
}

/** Puts the other computer's version beside the one here. */
async function keepBoth(engine: Engine, conflict: SyncConflict, { decode }: Place): Promise<void> {
  const { library, send } = engine.deps;
  const { bookId, rel, device, remoteTime } = conflict;
  const { text } = decodeText(await remoteText(engine, conflict), decode);
  const time = new Date(remoteTime);
  const date = Number.isNaN(time.getTime())
    ? ''
    : `, ${time.toLocaleDateString('en-US', { month: 'short', day: 'numeric' })}`;
  const from = `from ${device}${date}`;
  if (isSetFile(rel)) {
    const scope = scopeOf(conflict);
    const file = await library.characters.keepOtherVersion(scope, rel, text, from);
    send('characters:changed', { scope, files: [file] });
    return;
  }
  const { dir } = await library.locate(bookId!);
  const m = await library.readManifest(dir);
  const found = placeIn(m, rel);
  const title = `${found ? textOf(found.chapter.title) : 'Chapter'} (${from})`;
  // Who was asked again, since the program ended before it had noted the answer, has that chapter already.
  for (const { chapter } of allChapters(m))
    if (textOf(chapter.title) === title && (await library.readChapter(bookId!, chapter.id)).md === normalizeMd(text))
      return;
  await library.structureOp(bookId!, {
    type: 'add',
    kind: 'chapter',
    section: found?.section ?? 'body',
    ...(found && { anchorId: found.chapter.id, where: 'after' }),
    title,
    md: text,
  });
  send('book:changed', { bookId: bookId!, type: 'manifest' });
  send('library:changed', {});
}
