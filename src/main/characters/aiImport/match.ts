import { entrySummary, nameKey } from '../../../shared/characters/entry.ts';
import { matchEntries } from '../../../shared/characters/merge.ts';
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

/** The person of the set whom an AI's entry is about, as far as names can tell. */
export function matchCurrent({ header }: Pick<TidiedEntry, 'header'>, current: SetEntry[]): Match | undefined {
  const id = nameKey(header.get('id'));
  const names = namesOf(header);
  const keys = new Set(names.map(nameKey));
  const sameId = id ? current.find((person) => nameKey(person.id) === id) : undefined;
  if (sameId && [sameId.name, ...sameId.aliases].some((name) => keys.has(nameKey(name)))) return { target: sameId };

  const name = nameKey(header.get('name'));
  const sameName = name ? current.find((person) => nameKey(person.name) === name) : undefined;
  if (sameName) return { target: sameName };

  const { unnamed } = entrySummary({ header } as CharacterEntry, id);
  const [first = '', ...aliases] = names;
  const found = first && matchEntries([{ id, name: first, aliases, unnamed }], current)[0];
  const byAlias = found ? current.find((person) => person.id === found.matchId) : undefined;
  if (byAlias) return { target: byAlias, reason: 'alias' };
  return sameId && { target: sameId, reason: 'id' };
}
