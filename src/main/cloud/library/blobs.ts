import { cloudName, seal, sha256, unseal } from '../crypto/index.ts';
import { isGone } from '../drive.ts';
import type { Engine } from '../engine.ts';
import { FileFailure } from '../files/threads.ts';
import type { KnownHash } from '../state/syncState.ts';
import { SyncError } from '../syncError.ts';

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
  const { listing, drive } = engine;
  const id = listing!.ids.get(name);
  if (id === undefined) throw missing();
  return drive.download(id).catch((error) => {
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
  return engine.transfers.run(size, () =>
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
export async function putSealed(engine: Engine, name: string, sealed: Uint8Array): Promise<void> {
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
  kind: BlobKind;
  compress: boolean;
  mustBeJson: boolean;
}

export interface SentFile {
  hash: string;
  size: number;
}

/** Sends a file as it is now, unless the cloud has its content. What cannot be sent is told by a word. */
export function sendFile(engine: Engine, file: FileToSend): Promise<SentFile | 'unread' | 'broken'> {
  const { path, size, ...how } = file;
  return engine.transfers.run(size, async () => {
    const job = { path, keys: engine.keys!, ...how };
    const read = await engine.threads.run('sealFile', job, { path, size }).catch((error) => {
      if (error instanceof FileFailure) return null;
      throw error;
    });
    if (!read) return 'unread';
    if (!read.sealed) return 'broken';
    await putSealed(engine, read.name, read.sealed);
    return { hash: read.hash, size: read.size };
  });
}
