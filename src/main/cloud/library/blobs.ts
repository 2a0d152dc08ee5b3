import { cloudName, seal, sha256, unseal } from '../crypto/index.ts';
import { isGone } from '../drive.ts';
import type { Engine } from '../engine.ts';
import type { SealedFile } from '../files/jobs.ts';
import { mapToEnd } from '../mapToEnd.ts';
import type { KnownHash } from '../state/syncState.ts';
import { SyncError } from '../syncError.ts';
import { bySmallestId } from './records.ts';

/** The kind letter of a file's content: books and fonts share one, series have their own. */
export type BlobKind = 'o' | 'c';

const names = new WeakMap<object, Map<string, string>>();

/** The cloud name of a content. Thousands are asked for in each pass. */
export function blobName({ keys }: Engine, hash: string, kind: BlobKind): string {
  const known = names.get(keys!) ?? new Map<string, string>();
  names.set(keys!, known);
  const name = known.get(kind + hash) ?? cloudName(keys!, kind, hash);
  known.set(kind + hash, name);
  return name;
}

export const hasBlob = (engine: Engine, hash: string, kind: BlobKind): boolean =>
  engine.listing!.ids.has(blobName(engine, hash, kind));

const missing = () =>
  new SyncError(
    'MISSING_FILE',
    'A file is missing from your cloud library; it will be uploaded again by the computer that has it.',
  );
const damaged = () => new SyncError('BAD_FILE', 'A file in your cloud library is damaged.');

async function download(engine: Engine, name: string): Promise<Uint8Array<ArrayBuffer>> {
  const { listing, drive, transfers } = engine;
  const id = listing!.ids.get(name) ?? (listing!.isOld && (await drive.list({ name })).sort(bySmallestId)[0]?.id);
  if (!id) throw missing();
  listing!.ids.set(name, id);
  return transfers
    .run(1, () => drive.download(id))
    .catch((error) => {
      if (!isGone(error)) throw error;
      listing!.ids.delete(name);
      throw missing();
    });
}

/** What a sealed content turns out to be. One that came broken is fetched a second time. */
async function fetched<Found>(
  engine: Engine,
  name: string,
  open: (sealed: Uint8Array<ArrayBuffer>) => Promise<Found | false>,
): Promise<Found> {
  for (let attempt = 1; attempt <= 2; attempt++) {
    const found = await open(await download(engine, name));
    if (found !== false) return found;
  }
  throw damaged();
}

/** The content that has a hash. */
export function getBlob(engine: Engine, hash: string, kind: BlobKind): Promise<Buffer> {
  const name = blobName(engine, hash, kind);
  return fetched(engine, name, async (sealed) => {
    try {
      const bytes = unseal(engine.keys!, sealed, name);
      return sha256(bytes) === hash && bytes;
    } catch {
      return false;
    }
  });
}

/** Brings a content to a new file on this disk, once it is seen to be what it should be. */
export function getBlobTo(
  engine: Engine,
  hash: string,
  kind: BlobKind,
  size: number,
  path: string,
): Promise<KnownHash> {
  const name = blobName(engine, hash, kind);
  return engine.memory.run(size, () =>
    fetched(engine, name, (sealed) =>
      engine.threads.run(
        'openTo',
        { sealed, keys: engine.keys!, name, hash, path },
        { path, size, transfer: [sealed.buffer] },
      ),
    ),
  );
}

/** Puts a sealed content into the cloud library, unless it is there. */
async function putSealed(engine: Engine, name: string, sealed: Uint8Array): Promise<void> {
  const { ids } = engine.listing!;
  if (ids.has(name)) return;
  const { id } = await engine.drive.create(name, sealed, { t: name[0]! });
  ids.set(name, id);
}

/** Puts a data file that is in memory into the cloud library, unless it is there. */
export const putBlob = (engine: Engine, hash: string, bytes: Uint8Array, kind: BlobKind): Promise<void> => {
  const name = blobName(engine, hash, kind);
  return putSealed(engine, name, seal(engine.keys!, bytes, name));
};

export interface FileToSend {
  path: string;
  size: number;
  compress: boolean;
  mustBeJson: boolean;
}

export interface SentFile {
  hash: string;
  size: number;
}

/** Small files are sealed together: a message to another thread costs as much as a page of text. */
const BATCH_BYTES = 2 ** 20;
const BATCH_FILES = 16;

/**
 * Sends files as they are now, unless the cloud has their content. What cannot be sent is told by a word. `sent` hears of
 * each that has arrived.
 */
export async function sendFiles(
  engine: Engine,
  files: readonly FileToSend[],
  kind: BlobKind,
  sent: (size: number) => void = () => {},
): Promise<(SentFile | 'unread' | 'broken')[]> {
  const { threads, transfers, memory, drive, keys, listing, deps } = engine;
  const put = async (file: SealedFile, bytes: Uint8Array): Promise<SentFile> => {
    const { hash, size, name, type } = file;
    await deps.library.idle(); // requests keep this thread busy, and there can be thousands
    if (!listing!.ids.has(name)) {
      const request = type ? drive.createReady(type, bytes) : drive.create(name, bytes, { t: kind });
      listing!.ids.set(name, (await request).id);
      sent(size);
    }
    return { hash, size };
  };
  const results = await mapToEnd(batchesOf(files), 8, async (batch) => {
    const size = batch.reduce((sum, file) => sum + file.size, 0);
    return memory.run(size, async () => {
      const job = { keys: keys!, kind, files: batch.map(({ size: _, ...file }) => file) };
      const sealed = await threads.run('sealFiles', job, { path: batch[0]!.path, size });
      return mapToEnd(sealed.files, 8, async (file) =>
        typeof file === 'string' ? file : transfers.run(1, () => put(file, sealed.bytes.subarray(file.from, file.to))),
      );
    });
  });
  return results.flat();
}

function batchesOf(files: readonly FileToSend[]): FileToSend[][] {
  const batches: FileToSend[][] = [];
  let bytes = 0;
  for (const file of files) {
    const last = batches.at(-1);
    if (last && last.length < BATCH_FILES && bytes + file.size <= BATCH_BYTES) last.push(file);
    else {
      batches.push([file]);
      bytes = 0;
    }
    bytes += file.size;
  }
  return batches;
}
