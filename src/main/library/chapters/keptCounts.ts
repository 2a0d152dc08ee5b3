import { join } from 'node:path';
import packageJson from '../../../../package.json' with { type: 'json' };
import { readWhole } from '../../disk.ts';
import { writeFileAtomic } from '../../textFile/index.ts';
import type { Bookshelf, WordCacheEntry } from '../bookshelf.ts';

/** Another version of the program may count in another way. */
const { version } = packageJson;
/** Fewer chapters are sooner read again than all the counts are written. */
const WORTH_WRITING = 200;

type Counts = ReadonlyMap<string, WordCacheEntry>;
const kept = new WeakMap<Bookshelf, Promise<Counts>>();

const fileOf = ({ host: { userData } }: Bookshelf) => userData && join(userData(), 'word-counts.json');

/**
 * The word counts that an earlier run has left, so that a start does not read the texts of a whole life's work again.
 * Like those of this run, each holds only while its file has the same time and size.
 */
export function keptCounts(shelf: Bookshelf): Promise<Counts> {
  const counts = kept.get(shelf) ?? readCounts(shelf);
  kept.set(shelf, counts);
  return counts;
}

async function readCounts(shelf: Bookshelf): Promise<Counts> {
  const file = fileOf(shelf);
  if (!file) return new Map();
  try {
    const stored = JSON.parse(await readWhole(file, 'utf8'));
    return new Map(stored.version === version ? stored.counts : []);
  } catch {
    return new Map(); // all are counted again
  }
}

/** Leaves the word counts of this run to the next one. Files that are gone drop out. */
export async function keepCounts(shelf: Bookshelf): Promise<void> {
  const file = fileOf(shelf);
  if (!file) return;
  const before = await keptCounts(shelf);
  const counts = [...shelf.wordCache];
  if (counts.filter(([path, count]) => before.get(path) !== count).length < WORTH_WRITING) return;
  kept.set(shelf, Promise.resolve(new Map(counts)));
  await writeFileAtomic(file, JSON.stringify({ version, counts }), { tries: 1 }).catch(() => {});
}
