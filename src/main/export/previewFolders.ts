import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { userData } from '../settings/paths.ts';

const previews = (): string => join(userData(), 'previews');

/** A folder for the PDF of a preview. The book is not published yet: no other user of the computer may read it. */
export async function newPreviewFolder(): Promise<string> {
  await mkdir(previews(), { recursive: true });
  return mkdtemp(join(previews(), 'book-'));
}

/** Removes what was left by a program that was killed: a preview goes with its window, and there is none at the start. */
export const removeOldPreviews = (): Promise<void> => rm(previews(), { recursive: true, force: true }).catch(() => {});
