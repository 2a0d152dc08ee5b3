import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { SERIES_ROOT } from '../../shared/characters/set.ts';
import { namesIn } from '../disk.ts';
import { targetOfTemporary } from '../textFile/index.ts';
import type { Bookshelf } from './bookshelf.ts';
import { DISPENSABLE_RE } from './moveFolder.ts';
import { recycle } from './trash.ts';

/** What has rested for so long is not being made any more, on this computer or another. */
const RESTED_MS = 86_400_000;

/**
 * Takes away what a run that was cut off was making on the bookshelf: copies and new books that never appeared, and
 * guides. Once in each run, and never for good, since someone else may have given a file such a name.
 */
export async function clearUnfinished(shelf: Bookshelf): Promise<void> {
  const root = shelf.root();
  if (shelf.lookedThrough.has(root)) return;
  shelf.lookedThrough.add(root);
  for (const folder of [root, shelf.archiveRoot(), join(root, SERIES_ROOT)])
    for (const name of await namesIn(folder).catch(() => [])) {
      const path = join(folder, name);
      const isUnfinished = DISPENSABLE_RE.test(name) || targetOfTemporary(name) !== undefined;
      // Not `mtimeMs`, which a copy has of what it was made from.
      if (!isUnfinished || Date.now() - (await stat(path)).ctimeMs < RESTED_MS) continue;
      await recycle(shelf, path);
    }
}
