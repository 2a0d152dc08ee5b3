import { closeSync, fsyncSync, lstatSync, openSync, readdirSync, readFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { readJson } from '../../../shared/book/json.ts';
import { codeOf } from '../../libraryError.ts';
import { decodeText } from '../../textFile/index.ts';
import { cloudName, type FileKeys, sealInParts, sha256, unseal } from '../crypto/index.ts';
import { newFile, SIMPLE_LIMIT } from '../newFile.ts';
import type { KnownHash } from '../state/syncState.ts';

// What is done with files on threads of their own: there the quick calls that wait for the disk hold up nobody.

export interface Listing {
  /** By path in the folder. */
  files: [rel: string, size: number, mtimeMs: number][];
  /** Links, which lead to what belongs elsewhere; with a "/" at the end where a folder is expected. */
  links: string[];
}

/** What lies in a folder and in some folders inside it. Fails when one of them cannot be listed whole. */
export function list({ dir, folders }: { dir: string; folders: readonly string[] }): Listing {
  const found: Listing = { files: [], links: [] };
  const look = (folder: string) => {
    for (const entry of readdirSync(join(dir, folder), { withFileTypes: true })) {
      const rel = folder + entry.name;
      const isFolder = folders.includes(rel);
      // Windows marks what a cloud drive keeps in the same way as links: only a closer look tells.
      const status = entry.isFile() || entry.isSymbolicLink() ? statusOf(join(dir, rel)) : entry;
      if (!status) continue;
      if (status.isSymbolicLink()) found.links.push(isFolder ? `${rel}/` : rel);
      else if (status.isDirectory()) isFolder && look(`${rel}/`);
      else if ('mtimeMs' in status && status.isFile()) found.files.push([rel, status.size, status.mtimeMs]);
    }
  };
  look('');
  return found;
}

/** What a path is; undefined when it has gone since its folder was listed. */
const statusOf = (path: string) => lstatSync(path, { throwIfNoEntry: false });

/** The hash of each file, or the code of the failure to read it. */
export const hashAll = ({ paths }: { paths: string[] }): ({ hash: string } | { code: string })[] =>
  paths.map((path) => {
    try {
      return { hash: sha256(readFileSync(path)) };
    } catch (error) {
      return { code: codeOf(error) || 'UNREAD' };
    }
  });

/** Whether bytes are a JSON record in any text format. */
export function isJson(bytes: Uint8Array): boolean {
  try {
    readJson(decodeText(bytes).text);
    return true;
  } catch {
    return false;
  }
}

export interface SealJob {
  files: {
    path: string;
    compress: boolean;
    /** A broken data file would empty that data on every computer. */
    mustBeJson: boolean;
  }[];
  keys: FileKeys;
  kind: string;
}

/** A file as it is now: sealed, and ready for the request that makes it in the cloud. */
export interface SealedFile {
  hash: string;
  size: number;
  name: string;
  /** Where its bytes are among those of all files, and their type. Without one they are the sealed content alone. */
  from: number;
  to: number;
  type: string;
}

export interface Sealed {
  /** A word for a file that cannot be sent. */
  files: (SealedFile | 'unread' | 'broken')[];
  /** In one piece, which another thread can be given without copying it. */
  bytes: Uint8Array<ArrayBuffer>;
}

/** Reads files as they are now, and seals each for the cloud under the name that its content gives it. */
export function sealFiles({ files, keys, kind }: SealJob): Sealed {
  const parts: Uint8Array[] = [];
  let at = 0;
  const sealed = files.map(({ path, compress, mustBeJson }): SealedFile | 'unread' | 'broken' => {
    let plain: Buffer;
    try {
      plain = readFileSync(path);
    } catch {
      return 'unread';
    }
    if (mustBeJson && !isJson(plain)) return 'broken';
    const hash = sha256(plain);
    const name = cloudName(keys, kind, hash);
    const content = sealInParts(keys, plain, name, { compress });
    const isLarge = sizeOf(content) > SIMPLE_LIMIT;
    const request = isLarge ? { type: '', parts: content } : newFile(name, content, { t: kind });
    parts.push(...request.parts);
    const from = at;
    at += sizeOf(request.parts);
    return { hash, size: plain.length, name, from, to: at, type: request.type };
  });
  const bytes = new Uint8Array(at);
  at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return { files: sealed, bytes };
}

const sizeOf = (parts: readonly Uint8Array[]): number => parts.reduce((sum, { length }) => sum + length, 0);

export interface OpenJob {
  sealed: Uint8Array<ArrayBuffer>;
  keys: FileKeys;
  name: string;
  hash: string;
  /** A new file. */
  path: string;
}

/** Opens what came from the cloud, and writes it to the disk if it is what it should be. False when it is not. */
export function openTo({ sealed, keys, name, hash, path }: OpenJob): KnownHash | false {
  let bytes: Buffer;
  try {
    bytes = unseal(keys, sealed, name);
  } catch {
    return false;
  }
  if (sha256(bytes) !== hash) return false;
  const file = openSync(path, 'wx');
  try {
    for (let at = 0; at < bytes.length; ) at += writeSync(file, bytes, at);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
  const { size, mtimeMs } = lstatSync(path);
  return { size, mtimeMs, hash };
}
