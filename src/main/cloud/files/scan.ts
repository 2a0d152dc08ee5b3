import { join } from 'node:path';
import { mapParallel } from '../../library/parallel.ts';
import type { Hashes, KnownHash } from '../state/syncState.ts';
import { placeOf, SYNCED_DIRS } from './paths.ts';
import type { FileThreads } from './threads.ts';

/** One file in a scan or in a record. */
export interface FileEntry {
  /** SHA-256 in hexadecimal. */
  h: string;
  /** Bytes. */
  s: number;
  /** When it was changed, in milliseconds since 1970. */
  t: number;
}

/** By path in the folder. */
export type Files = Map<string, FileEntry>;

export const hashesOf = (files: Files): Hashes => Object.fromEntries([...files].map(([rel, { h }]) => [rel, h]));

export interface Scan {
  files: Files;
  /** Files that could not be read now: nothing is known of them, least of all that they are gone. */
  unread: ReadonlySet<string>;
  /** Whether a path could be looked at. What lies behind a link belongs elsewhere. */
  isKnown(rel: string): boolean;
}

/** What scans need: the threads, and the hashes of files that are known by their size and time. */
export interface Scanner {
  threads: FileThreads;
  hashes: Map<string, KnownHash>;
}

export interface Scanned {
  dir: string;
  /** Without this file the folder is not what it was taken for. */
  lead: string;
  synced(rel: string): boolean;
}

/** Files whose hashes are asked for at once. */
const BATCH = 24;

/**
 * The files in a folder that sync. Null when the folder cannot be listed whole, or has no lead, as while it gets another
 * name: such a folder has lost nothing.
 */
export async function scanFolder({ threads, hashes }: Scanner, { dir, lead, synced }: Scanned): Promise<Scan | null> {
  const listing = await threads.run('list', { dir, folders: SYNCED_DIRS }, { path: dir }).catch(() => null);
  if (!listing) return null;
  const unread = new Set<string>();
  const found = listing.files.filter(([rel]) => synced(rel) && placeOf(dir, rel));
  const unknown = found.filter(([rel, size, mtimeMs]) => {
    const known = hashes.get(join(dir, rel));
    return known?.size !== size || known.mtimeMs !== mtimeMs;
  });
  const batches = Array.from({ length: Math.ceil(unknown.length / BATCH) }, (_, at) =>
    unknown.slice(at * BATCH, (at + 1) * BATCH),
  );
  await mapParallel(batches, 8, async (batch) => {
    const paths = batch.map(([rel]) => join(dir, rel));
    const size = batch.reduce((sum, [, bytes]) => sum + bytes, 0);
    const results = await threads.run('hashAll', { paths }, { path: paths[0]!, size }).catch(() => []);
    for (const [at, [rel, size, mtimeMs]] of batch.entries()) {
      const result = results[at];
      if (result && 'hash' in result) hashes.set(paths[at]!, { size, mtimeMs, hash: result.hash });
      else if (result?.code !== 'ENOENT') unread.add(rel);
      else hashes.delete(paths[at]!);
    }
  });
  const files: Files = new Map();
  for (const [rel, size, mtimeMs] of found) {
    const known = hashes.get(join(dir, rel));
    const isSame = known?.size === size && known.mtimeMs === mtimeMs;
    if (isSame && !unread.has(rel)) files.set(rel, { h: known.hash, s: size, t: mtimeMs });
  }
  if (!files.has(lead)) return null;
  const isBehindLink = (rel: string) =>
    listing.links.some((link) => (link.endsWith('/') ? rel.startsWith(link) : rel === link));
  return { files, unread, isKnown: (rel) => !unread.has(rel) && !isBehindLink(rel) };
}
