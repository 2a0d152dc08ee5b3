import { rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { namesIn } from '../disk.ts';
import { targetOfTemporary } from './write.ts';

/** A temporary file that has rested for so long belongs to no write that is under way, on this computer or another. */
const RESTED_MS = 60_000;

/** The temporary files that writes left in a folder when they were cut off, as by a power cut. */
export async function cutOffWritesIn(folder: string): Promise<{ path: string; target: string }[]> {
  const found: { path: string; target: string }[] = [];
  for (const name of await namesIn(folder).catch(() => [])) {
    const target = targetOfTemporary(name);
    const path = join(folder, name);
    if (target && Date.now() - (await stat(path)).mtimeMs >= RESTED_MS) found.push({ path, target });
  }
  return found;
}

/** Removes what earlier writes of a file left beside it when they were cut off. */
export async function removeCutOffWrites(file: string): Promise<void> {
  for (const { path, target } of await cutOffWritesIn(dirname(file)).catch(() => []))
    if (target === basename(file)) await rm(path, { force: true }).catch(() => {});
}
