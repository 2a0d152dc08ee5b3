import { chmod, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { move } from '../disk.ts';
import { extendedName, shortName, splitName } from '../fittingName.ts';

let writes = 0;

/** A new name beside a file, for what will take its place. */
export function temporaryFor(file: string): string {
  const [name, type] = splitName(basename(file));
  return join(dirname(file), extendedName(name, `${type}.${process.pid}-${++writes}.tmp`));
}

/** The short form of a file's path, which stands in the names of its temporary files where there is no room for it. */
export function shortFileName(file: string): string {
  const [name, type] = splitName(basename(file));
  return file.slice(0, file.length - basename(file).length) + shortName(name) + type;
}

/** The name of the file whose place a temporary file was to take, or its short form; undefined for any other name. */
export const targetOfTemporary = (name: string): string | undefined => /^(.+)\.\d+-\d+\.tmp$/s.exec(name)?.[1];

export interface SuccessorOptions {
  encoding?: BufferEncoding;
  /** Who may read and write it; those of the file itself when left out. */
  mode?: number;
  /** Off for what can be made again: a crash may leave it empty. */
  flush?: boolean;
}

/**
 * Writes what is to take a file's place, and flushes it to the disk. It has the file's permissions: a text that only its
 * writer may read stays so.
 */
export async function writeSuccessor(
  temporary: string,
  file: string,
  data: string | Uint8Array | readonly Uint8Array[],
  { encoding = 'utf8', mode, flush = true }: SuccessorOptions = {},
): Promise<void> {
  const permissions = mode ?? (await stat(file).catch(() => null))?.mode;
  await writeFile(temporary, data, { encoding, flush, mode: permissions });
  // The system takes some away from a new file; some drives have none.
  if (permissions !== undefined) await chmod(temporary, permissions).catch(() => {});
}

export interface AtomicWriteOptions extends SuccessorOptions {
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
  data: string | Uint8Array | readonly Uint8Array[],
  { tries = 6, delay = 100, ...options }: AtomicWriteOptions = {},
): Promise<void> {
  const temporary = temporaryFor(file);
  try {
    await writeSuccessor(temporary, file, data, options);
    await move(temporary, file, tries, delay);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}
