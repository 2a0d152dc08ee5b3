import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { codeOf } from '../libraryError.ts';
import { type DecodedText, isPlainUtf8, ORIGINAL_RE, originalName } from '../textFile/index.ts';
import { reasonOf } from './disk.ts';

/**
 * The folder of a book that keeps earlier texts: copies of chapters in their stored form, and byte-for-byte copies of
 * files that a write would change in ways the editor cannot show. Each kind is thinned out on its own, when a copy of
 * that kind is added.
 */
export const VERSIONS = '.versions';

const ORIGINALS_PER_CHAPTER = 10;
const CONVERTED_PER_CHAPTER = 20;

const STAMP = String.raw`\d{8}-\d{6}-\d{3}Z`;
const UNLABELLED_ORIGINAL_RE = /--original(?:-\d+)?\.md$/;

/** The current time in a file name; such names sort by time. */
export const versionStamp = (): string =>
  new Date().toISOString().replaceAll(/[-:]/g, '').replace('T', '-').replace('.', '-');

/** Keeps a file's bytes exactly. Gives the copy's path inside the folder, or the empty text when it failed. */
export async function keepOriginalBytes(
  dir: string,
  chapterFile: string,
  bytes: Uint8Array,
  label = '',
): Promise<string> {
  try {
    const stem = stemOf(chapterFile);
    const copies = async () => (await copiesOf(dir, stem)).filter((name) => ORIGINAL_RE.test(name));
    const newest = (await copies()).at(-1);
    if (newest && (await holds(dir, newest, bytes))) return pathOf(newest);

    const labelled = label ? [label] : [];
    const made = await addFile(join(dir, VERSIONS), bytes, (n) =>
      originalName(stem, versionStamp(), [...labelled, ...n].join('-')),
    );
    await thinOut(dir, async () => {
      const isUnlabelled = UNLABELLED_ORIGINAL_RE.test(made);
      const others = (await copies()).filter((name) => name !== made);
      const sameKind = others.filter((name) => UNLABELLED_ORIGINAL_RE.test(name) === isUnlabelled);
      return sameKind.slice(0, 1 - (isUnlabelled ? ORIGINALS_PER_CHAPTER : CONVERTED_PER_CHAPTER));
    });
    return pathOf(made);
  } catch (error) {
    console.error('[library] could not keep the original of', chapterFile, messageOf(error));
    return '';
  }
}

/** What kind of file a byte copy holds; empty for a UTF-8 file that was saved over formatting the editor cannot keep. */
export function originalLabel(disk: DecodedText): string {
  if (isPlainUtf8(disk)) return '';
  return disk.partial ? `${disk.encoding}-partial` : disk.encoding;
}

/** A file as it was read: its text, and its very bytes. */
export type TextOnDisk = DecodedText & { bytes: Uint8Array };

const stemOf = (chapterFile: string) => parse(chapterFile).name;
const pathOf = (name: string) => `${VERSIONS}/${name}`;
const messageOf = (error: unknown) => (error instanceof Error ? error.message : reasonOf(error));

/** The names of a chapter's copies, oldest first. The copies of "ch1--alt" are none of "ch1". */
async function copiesOf(dir: string, stem: string): Promise<string[]> {
  const folder = join(dir, VERSIONS);
  await mkdir(folder, { recursive: true });
  const rest = new RegExp(`^--${STAMP}--.*\\.md$`);
  return (await readdir(folder)).filter((name) => name.startsWith(stem) && rest.test(name.slice(stem.length))).sort();
}

async function holds(dir: string, name: string, bytes: Uint8Array): Promise<boolean> {
  const kept = await readFile(join(dir, VERSIONS, name)).catch(() => Buffer.alloc(0));
  return kept.equals(bytes);
}

/**
 * Adds a file to a folder under the first free name; from the second try on `nameFor` gets a number to add. It is on the
 * disk before this returns: what it was copied from is written over next.
 */
export async function addFile(
  folder: string,
  content: string | Uint8Array,
  nameFor: (number: number[]) => string,
): Promise<string> {
  await mkdir(folder, { recursive: true });
  for (let n = 1; ; n++) {
    const name = nameFor(n === 1 ? [] : [n]);
    const path = join(folder, name);
    try {
      await writeFile(path, content, { flag: 'wx', flush: true });
      return name;
    } catch (error) {
      if (codeOf(error) === 'EEXIST') continue;
      await rm(path, { force: true }).catch(() => {});
      throw error;
    }
  }
}

/** Removes old copies. A failure leaves them for the next time: the new copy is made, and that is what counts. */
export async function thinOut(dir: string, surplus: () => Promise<string[]>): Promise<void> {
  try {
    for (const name of await surplus()) await rm(join(dir, VERSIONS, name), { force: true });
  } catch {}
}
