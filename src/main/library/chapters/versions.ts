import { rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { dropsUnkept, normalizeMd } from '../../../shared/book/markdown/index.ts';
import { makeFolder, namesIn, readWhole } from '../../disk.ts';
import { extendedName, shortName } from '../../fittingName.ts';
import { codeOf, messageOf } from '../../libraryError.ts';
import {
  type DecodedText,
  isPlainUtf8,
  ORIGINAL_RE,
  originalName,
  STAMP,
  writeFileAtomic,
} from '../../textFile/index.ts';

/**
 * The folder of a book that keeps earlier texts: copies of chapters in their stored form, and byte-for-byte copies of
 * files that a write would change in ways the editor cannot show. Each kind is thinned out on its own, when a copy of
 * that kind is added.
 */
export const VERSIONS = '.versions';

/** Texts that a save replaced, and files whose formatting it dropped: the newest of each chapter stay. */
const VERSIONS_PER_CHAPTER = 20;
const ORIGINALS_PER_CHAPTER = 10;
const CONVERTED_PER_CHAPTER = 20;
/** The writer's own texts stay for so long. */
export const WRITER_COPY_DAYS = 30;

/** The reason for a copy of what the writer had saved, and then left or lost to another program. */
export const SAVED = 'saved';

/** What the writer had saved, or could not save yet: a later copy of the same text takes its place. */
const SAVED_RE = /--(?:un)?saved(?:-\d+)?\.md$/;
const REPLACED_RE = /--replaced(?:-\d+)?\.md$/;
const UNLABELLED_ORIGINAL_RE = /--original(?:-\d+)?\.md$/;

/** The current time in a file name; such names sort by time. */
export const versionStamp = (): string =>
  new Date().toISOString().replaceAll(/[-:]/g, '').replace('T', '-').replace('.', '-');

/**
 * Keeps a text of a chapter. The writer's own text takes the place of the copy that it goes on `from`, so that there is
 * one of a chapter that nobody else has written to. Gives the copy's path inside the book's folder, or the empty text when
 * there is none.
 */
export async function keepVersion(
  dir: string,
  chapterFile: string,
  text: string,
  reason: string,
  from = '',
): Promise<string> {
  const body = normalizeMd(text);
  if (!body.trim()) return '';
  try {
    const stem = stemOf(chapterFile);
    const isReplaced = (name: string) => REPLACED_RE.test(name);
    const copies = async () => (await copiesOf(dir, stem)).filter((name) => !ORIGINAL_RE.test(name));
    // A replaced text is pushed out by the next ones, so the writer's own needs a copy beside it.
    const newest = (await copies()).findLast((name) => reason === 'replaced' || !isReplaced(name));
    const isKept = newest !== undefined && (await holds(dir, newest, Buffer.from(body)));
    const now = new Date();
    if (isKept) await utimes(join(dir, VERSIONS, newest), now, now).catch(() => {}); // Its 30 days begin again.
    const made = isKept
      ? newest
      : await addCopy(dir, body, (n) => extendedName(stem, `--${versionStamp()}--${[reason, ...n].join('-')}.md`));

    await thinOut(dir, async () => {
      const others = (await copies()).filter((name) => name !== made);
      const replaced = others.filter(isReplaced);
      const writers = others.filter((name) => !isReplaced(name));
      const room = VERSIONS_PER_CHAPTER - (isReplaced(made) ? 1 : 0);
      return [
        ...replaced.slice(0, -room),
        ...(await olderThan(dir, writers, WRITER_COPY_DAYS)),
        ...(await savedWith(dir, writers, normalizeMd(from))),
      ];
    });
    return pathOf(made);
  } catch (error) {
    console.error('[library] could not keep a version of', chapterFile, messageOf(error));
    return '';
  }
}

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
    const made = await addCopy(dir, bytes, (n) => originalName(stem, versionStamp(), [...labelled, ...n].join('-')));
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

/** Whether writing a text over a chapter's file would lose formatting that the editor cannot keep. */
export const dropsFormatting = (disk: TextOnDisk, content: string): boolean =>
  normalizeMd(disk.text) !== normalizeMd(content) && dropsUnkept(disk.text, content);

/**
 * Keeps a chapter's file before a text from another computer is written over it. Gives null when nothing would be lost,
 * else the copy's path, which is empty when the copy failed: then the file must stay.
 */
export async function keepUnkeptOriginal(
  dir: string,
  file: string,
  disk: TextOnDisk | null,
  content: string,
): Promise<string | null> {
  return disk && dropsFormatting(disk, content) ? keepOriginalBytes(dir, file, disk.bytes, originalLabel(disk)) : null;
}

const stemOf = (chapterFile: string) => parse(chapterFile).name;
const pathOf = (name: string) => `${VERSIONS}/${name}`;

/** The names of a chapter's copies, oldest first. The copies of "ch1--alt" are none of "ch1". */
async function copiesOf(dir: string, stem: string): Promise<string[]> {
  const isEnding = new RegExp(`^--${STAMP}--.*\\.md$`);
  const stems = [stem, shortName(stem)];
  const endingOf = (name: string) =>
    stems.map((each) => (name.startsWith(each) ? name.slice(each.length) : '')).find((rest) => isEnding.test(rest));
  const found = (await namesIn(join(dir, VERSIONS))).map((name) => ({ name, ending: endingOf(name) }));
  const copies = found.filter((copy): copy is { name: string; ending: string } => copy.ending !== undefined);
  return copies.sort((a, b) => (a.ending < b.ending ? -1 : 1)).map(({ name }) => name);
}

async function holds(dir: string, name: string, bytes: Uint8Array): Promise<boolean> {
  const kept = await readWhole(join(dir, VERSIONS, name)).catch(() => Buffer.alloc(0));
  return kept.equals(bytes);
}

/** Those of the writer's copies that hold what they had saved when it read like this. */
async function savedWith(dir: string, names: string[], text: string): Promise<string[]> {
  const saved = text.trim() ? names.filter((name) => SAVED_RE.test(name)) : [];
  const hold = await Promise.all(saved.map((name) => holds(dir, name, Buffer.from(text))));
  return saved.filter((_, i) => hold[i]);
}

/** Adds a copy to the versions in a folder, under the first free name. Gives that name. */
export async function addCopy(
  dir: string,
  content: string | Uint8Array,
  nameFor: (number: number[]) => string,
): Promise<string> {
  const folder = join(dir, VERSIONS);
  await makeFolder(folder);
  await keepFromGit(folder);
  return addFile(folder, content, nameFor);
}

/**
 * Git neither takes the copies along nor clears them away when somebody starts over. The file comes whole or not at all:
 * an empty one that git has taken in would come back with each checkout, and the copies would go.
 */
async function keepFromGit(folder: string): Promise<void> {
  const file = join(folder, '.gitignore');
  const length = await stat(file).then(
    ({ size }) => size,
    () => 0,
  );
  if (!length) await writeFileAtomic(file, '*\n', { tries: 1, flush: false }).catch(() => {});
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

export async function olderThan(dir: string, names: string[], days: number): Promise<string[]> {
  const limit = Date.now() - days * 86_400_000;
  const times = await Promise.all(names.map((name) => stat(join(dir, VERSIONS, name))));
  return names.filter((_, i) => times[i]!.mtimeMs < limit);
}
