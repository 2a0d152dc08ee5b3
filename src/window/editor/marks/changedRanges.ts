import type { Transaction } from '@tiptap/pm/state';
import type { Range } from './anchors.ts';

/** What a transaction changed, as it stands in the new document. */
export function changedRanges(tr: Transaction): Range[] {
  const ranges: Range[] = [];
  for (const [at, map] of tr.mapping.maps.entries()) {
    const rest = tr.mapping.slice(at + 1);
    map.forEach((_from, _to, newFrom, newTo) => {
      ranges.push({ from: rest.map(newFrom, -1), to: rest.map(newTo) });
    });
  }
  return ranges;
}
