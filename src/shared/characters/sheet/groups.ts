import type { CastSummary, Importance } from '../types.ts';

/** The importance ranks of the display order; people without an importance come last. */
const RANK: Record<Importance, number> = { principal: 0, supporting: 1, minor: 2 };

type Grouped = Pick<CastSummary, 'name' | 'group' | 'importance'>;

const rankOf = ({ importance }: Grouped): number => (importance ? RANK[importance] : 3);

/** The cast in display order: the groups with the weightiest people first, the people without a group last. */
export function groupCast<C extends Grouped>(characters: C[]): { group: string; characters: C[] }[] {
  return [...Map.groupBy(characters, ({ group }) => group)]
    .map(([group, members]) => ({
      group,
      characters: members.sort((a, b) => rankOf(a) - rankOf(b) || a.name.localeCompare(b.name)),
    }))
    .sort(
      (a, b) =>
        Number(!a.group) - Number(!b.group) ||
        rankOf(a.characters[0]!) - rankOf(b.characters[0]!) ||
        a.group.localeCompare(b.group),
    );
}
