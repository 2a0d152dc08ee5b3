import { mapParallel } from '../parallel.ts';

/**
 * Maps a list with so many pieces of work at once. After a failure nothing more begins, and it is passed on when all that
 * had begun has ended: nothing goes on behind the back of whoever tidies up.
 */
export async function mapToEnd<Item, Result>(
  items: readonly Item[],
  width: number,
  work: (item: Item, place: number) => Promise<Result>,
): Promise<Result[]> {
  const failures: unknown[] = [];
  const results = await mapParallel(items, width, async (item, place) => {
    if (failures.length) return undefined;
    return work(item, place).catch((error) => {
      failures.push(error);
      return undefined;
    });
  });
  if (failures.length) throw failures[0];
  return results as Result[];
}
