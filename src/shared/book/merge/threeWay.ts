import { same } from '../json.ts';
import { textOf } from '../values.ts';

/**
 * What the merges have in common. Each takes what both sides had when they last agreed (`base`) and what each has now:
 * `local` is this computer or the window, `remote` the cloud or the disk.
 */

/** A record as another program may have left it. */
export type Fields = Record<string, unknown>;

/** A stored time in milliseconds; 0 when it is missing or unreadable. */
export const timeOf = (time: unknown): number => Date.parse(textOf(time)) || 0;

/** The value of the side that changed it; where both did, the tie-break side's. */
export function pick<T>(base: T, local: T, remote: T, remoteWins: boolean): T {
  if (same(local, remote)) return local;
  if (same(local, base)) return remote;
  if (same(remote, base)) return local;
  return remoteWins ? remote : local;
}

/** The keys of both sides, `local`'s first, each once. */
export const keysOf = (local: Fields, remote: Fields): string[] =>
  [...new Set([...Object.keys(local), ...Object.keys(remote)])].filter((key) => key !== '__proto__');

/** What a field said before. The program fills in blanks that a record lacks: these are no change, and win over no text. */
const before = (was: unknown, local: unknown, remote: unknown): unknown =>
  was === undefined && local !== undefined && remote !== undefined && (local === '' || remote === '') ? '' : was;

/** Picks every field but the excepted ones. A field that a side took away, and the other left alone, is gone. */
export const mergeFields = (
  base: Fields,
  local: Fields,
  remote: Fields,
  remoteWins: boolean,
  except: readonly string[] = [],
): Fields =>
  Object.fromEntries(
    keysOf(local, remote)
      .filter((key) => !except.includes(key))
      .map((key) => [key, pick(before(base[key], local[key], remote[key]), local[key], remote[key], remoteWins)])
      .filter(([, value]) => value !== undefined),
  );

/** Whether an item that only one side still has stays: it was added or changed there, not removed on the other side. */
export const outlives = (base: unknown, item: unknown): boolean => base === undefined || !same(base, item);

/** The ids that both sides have or one of them added, `local`'s first. */
export function mergeIds<Id>(
  base: readonly Id[] | null | undefined,
  local: readonly Id[] | null | undefined,
  remote: readonly Id[] | null | undefined,
): Id[] {
  const [was, here, there] = [new Set(base), new Set(local), new Set(remote)];
  return [...new Set([...here, ...there])].filter((id) => !was.has(id) || (here.has(id) && there.has(id)));
}

/** Whether `remote`'s order is the one to keep: it changed, and `local`'s did not or is older. */
export function remoteLeads(base: string[], local: string[], remote: string[], remoteNewer: boolean): boolean {
  return !same(remote, base) && (same(local, base) || remoteNewer);
}

/**
 * Puts an item into a list where it stands in a neighbouring one: right after the nearest item before it there that
 * the list holds as well, else at the start.
 */
export function insertBeside<Item>(
  list: Item[],
  item: Item,
  neighbours: readonly Item[],
  keyOf: (item: Item) => unknown,
): void {
  const places = new Map(list.map((entry, i) => [keyOf(entry), i]));
  const at = neighbours.findIndex((entry) => keyOf(entry) === keyOf(item));
  const before = neighbours.slice(0, at).findLast((entry) => places.has(keyOf(entry)));
  list.splice(before === undefined ? 0 : (places.get(keyOf(before)) ?? -1) + 1, 0, item);
}
