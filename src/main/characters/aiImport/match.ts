import { entrySummary, nameKey } from '../../../shared/characters/entry.ts';
import { entryMatcher, finder } from '../../../shared/characters/matching.ts';
import type { TidiedEntry } from '../../../shared/characters/reply/index.ts';
import type { CharacterEntry } from '../../../shared/characters/types.ts';
import type { SetEntry } from '../casts.ts';

export interface Match {
  target: SetEntry;
  /** What makes an unsure match possible; sure ones have no reason to give. */
  reason?: 'alias' | 'id';
}

const namesOf = (header: CharacterEntry['header']): string[] =>
  [header.get('name') ?? [], header.get('aliases') ?? []].flat(2).filter((name) => name.trim());

/** Tells whom of a set an AI's entry is about, as far as names can. */
export function matcherOf(current: SetEntry[]): (entry: Pick<TidiedEntry, 'header'>) => Match | undefined {
  const withId = finder(current, ({ id }) => [nameKey(id)]);
  const named = finder(current, ({ name }) => [nameKey(name)]);
  const mayBe = entryMatcher(current);
  return ({ header }) => {
    const id = nameKey(header.get('id'));
    const names = namesOf(header);
    const keys = new Set(names.map(nameKey));
    const sameId = id ? withId([id]) : undefined;
    if (sameId && [sameId.name, ...sameId.aliases].some((name) => keys.has(nameKey(name)))) return { target: sameId };

    const name = nameKey(header.get('name'));
    const sameName = name ? named([name]) : undefined;
    if (sameName) return { target: sameName };

    const { unnamed } = entrySummary({ header } as CharacterEntry, id);
    const [first = '', ...aliases] = names;
    const found = first ? mayBe({ id, name: first, aliases, unnamed }).matchId : null;
    const byAlias = found === null ? undefined : current.find((person) => person.id === found);
    if (byAlias) return { target: byAlias, reason: 'alias' };
    return sameId && { target: sameId, reason: 'id' };
  };
}
