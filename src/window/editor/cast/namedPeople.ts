import type { CastPerson, LoadedCast } from './bookCast.ts';
import type { NameHit } from './characterNames.ts';

export interface NamedPerson {
  person: CastPerson;
  /** How many times the chapter names them. */
  count: number;
}

/** Whom a chapter names, in the order in which they come into it. */
export function namedPeople({ byId }: Pick<LoadedCast, 'byId'>, found: readonly NameHit[]): NamedPerson[] {
  const counts = new Map<string, number>();
  for (const { ids } of found) for (const id of ids) counts.set(id, (counts.get(id) ?? 0) + 1);
  return [...counts].flatMap(([id, count]) => {
    const person = byId.get(id);
    return person ? { person, count } : [];
  });
}

export const countPeople = (found: readonly NameHit[]): number => new Set(found.flatMap(({ ids }) => ids)).size;
