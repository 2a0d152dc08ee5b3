import { readFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { readIfThere } from './disk.ts';
import { inTime } from './inTime.ts';
import type { Bookshelf } from './library/bookshelf.ts';
import { keepOriginalBytes } from './library/copies/textCopies.ts'; // and no more: a first start waits for this
import { requireShelf } from './library/shelfFolder.ts';
import { sha1 } from './sha1.ts';
import { writeFileAtomic } from './textFile/index.ts';

/** The guides at the bookshelf's root: they tell people and AI agents how to work in the folder. */

const textOf = (name: string) =>
  readFileSync(join(import.meta.dirname, 'guides', name), 'utf8').replaceAll('\r\n', '\n');

export const README_TEXT = textOf('README.md');
export const AGENTS_TEXT = textOf('AGENTS.md');
export const CLAUDE_TEXT = textOf('CLAUDE.md');

/**
 * SHA-1 digests of the texts that earlier versions wrote. Such a file is no one's own work, so it is brought up to date.
 * When a guide changes after a release, the digest of its released text joins the list.
 */
const OLD_README_HASHES: readonly string[] = ['559e3f8493ab04255246961b2e2acb051fee121d'];
const OLD_AGENTS_HASHES: readonly string[] = ['ec769ee728e36bf6354cfb237da42f994f33db00'];
const OLD_CLAUDE_HASHES: readonly string[] = [];

/** Makes the folder of a bookshelf that the writer begins. One that was opened before is never made again by itself. */
export async function beginShelf(root: string): Promise<void> {
  await inTime(root, () => mkdir(root, { recursive: true }));
  await refreshGuides(root);
}

/** Sees to the bookshelf's guides. Those that someone has edited stay as they are. */
export async function ensure(shelf: Bookshelf): Promise<void> {
  await requireShelf(shelf);
  await refreshGuides(shelf.root());
}

async function refreshGuides(root: string): Promise<void> {
  await refreshOwnFile(join(root, 'README.md'), README_TEXT, OLD_README_HASHES, 'managed by **Tallowmark**');
  await refreshOwnFile(join(root, 'AGENTS.md'), AGENTS_TEXT, OLD_AGENTS_HASHES);
  await refreshOwnFile(join(root, 'CLAUDE.md'), CLAUDE_TEXT, OLD_CLAUDE_HASHES);
}

/**
 * Writes a guide that is missing or out of date. One that is known only by a sign in its text may have been added to, so
 * it is kept first. A bookshelf that takes no guide works without.
 */
async function refreshOwnFile(file: string, text: string, earlier: readonly string[], oldSign?: string): Promise<void> {
  try {
    const bytes = await readIfThere(file);
    if (bytes) {
      const found = bytes.toString('utf8');
      const hasOldSign = oldSign !== undefined && found.includes(oldSign);
      const isOurs = () =>
        earlier.includes(sha1(found)) || (hasOldSign && keepOriginalBytes(dirname(file), file, bytes));
      if (found === text || !(await isOurs())) return;
    }
    await writeFileAtomic(file, text, { tries: 1 });
  } catch {}
}
