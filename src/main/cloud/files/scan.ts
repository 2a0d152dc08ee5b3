import { join } from 'node:path';
import { mapToEnd } from '../mapToEnd.ts';
import type { Hashes, KnownHash } from '../state/syncState.ts';
import { placeOf, SYNCED_DIRS } from './paths.ts';
import type { fileThreads } from './threads.ts';

/** One file in a scan or in a record. */
interface FileEntry {
  /** SHA-256 in hexadecimal; empty for a file that has not been read yet. */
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
  threads: typeof fileThreads;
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
 * name: such a folder has lost nothing. With `read` off, files are not read for it: for a folder that goes up whole.
 */
export async function scanFolder(
  { threads, hashes }: Scanner,
  { dir, lead, synced }: Scanned,
  { read = true }: { read?: boolean } = {},
): Promise<Scan | null> {
  const listing = await threads.run('list', { dir, folders: SYNCED_DIRS }, { path: dir }).catch(() => null);
  if (!listing) return null;
  const unread = new Set<string>();
  const found = listing.files.filter(([rel]) => synced(rel) && placeOf(dir, rel));
  const knownHash = ([rel, size, mtimeMs]: (typeof found)[number]): string | undefined => {
    const known = hashes.get(join(dir, rel));
    return known?.size === size && known.mtimeMs === mtimeMs ? known.hash : undefined;
  };
  const unknown = read ? found.filter((file) => knownHash(file) === undefined) : [];
  const batches = Array.from({ length: Math.ceil(unknown.length / BATCH) }, (_, at) =>
    unknown.slice(at * BATCH, (at + 1) * BATCH),
  );
  await mapToEnd(batches, 8, async (batch) => {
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
  for (const file of found) {
    const [rel, s, t] = file;
    const h = knownHash(file) ?? (read ? undefined : '');
    if (h !== undefined && !unread.has(rel)) files.set(rel, { h, s, t });
  }
  if (!files.has(lead)) return null;
  const isBehindLink = (rel: string) =>
    listing.links.some((link) => (link.endsWith('/') ? rel.startsWith(link) : rel === link));
  return { files, unread, isKnown: (rel) => !unread.has(rel) && !isBehindLink(rel) };
}
