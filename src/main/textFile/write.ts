import { chmod, rename, rm, stat, writeFile } from 'node:fs/promises';
import { retry } from '../disk.ts';

let writes = 0;

/** A new name beside a file, for what will take its place. */
export const temporaryFor = (file: string): string => `${file}.${process.pid}-${++writes}.tmp`;

/** The name of the file whose place a temporary file was to take; undefined for any other name. */
export const targetOfTemporary = (name: string): string | undefined => /^(.+)\.\d+-\d+\.tmp$/s.exec(name)?.[1];

/** Writes a whole file and flushes it to the disk before it is closed. */
export const writeFlushed = (file: string, data: string | Uint8Array, encoding: BufferEncoding = 'utf8') =>
  writeFile(file, data, { encoding, flush: true });

/** Gives what is to take a file's place the same permissions: a text that only its writer may read stays so. */
export async function takePermissions(temporary: string, file: string): Promise<void> {
  const status = await stat(file).catch(() => null);
  if (status) await chmod(temporary, status.mode).catch(() => {}); // some drives have none
}

export interface AtomicWriteOptions {
  encoding?: BufferEncoding;
  /** How often a busy target is tried. */
  tries?: number;
  /** Milliseconds to wait after the first refusal; after the second twice as long, and so on. */
  delay?: number;
}

/**
 * Writes a file in one piece: whatever happens, it holds its old content or the new one, whole. When it fails, the file
 * is as it was.
 */
export async function writeFileAtomic(
  file: string,
  data: string | Uint8Array,
  { encoding = 'utf8', tries = 6, delay = 100 }: AtomicWriteOptions = {},
): Promise<void> {
  const temporary = temporaryFor(file);
  try {
    await writeFlushed(temporary, data, encoding);
    await takePermissions(temporary, file);
    await retry(() => rename(temporary, file), tries, delay);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}
