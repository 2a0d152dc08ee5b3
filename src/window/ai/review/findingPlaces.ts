import type { Node as PmNode } from '@tiptap/pm/model';
import type { Range } from '../../editor/marks/anchors.ts';
import { quoteFinder } from '../../editor/text/textMap.ts';
import { type Finding, isOpen } from './editorRuns.ts';

export interface FindingPlace extends Range {
  /** The first of several places, and perhaps not the one that is meant. */
  ambiguous: boolean;
}

/**
 * Where the open findings of a review stand in the text that was reviewed, or else outside it. One that has its place keeps
 * it. Of those that would change the same words alike each takes one of the other places, unless there are more of these than
 * findings: then some of the words are right.
 */
export function findingPlaces(
  doc: PmNode,
  findings: readonly Finding[],
  { from, to = doc.content.size }: { from: number; to?: number },
  placeNow: (finding: Finding) => Range | null,
): Map<Finding, FindingPlace> {
  const find = quoteFinder(doc);
  const places = new Map<Finding, FindingPlace>();
  const groups = Map.groupBy(findings, ({ quote, suggestion }) => JSON.stringify([quote, suggestion]));
  for (const alike of groups.values()) {
    const { quote, suggestion } = alike[0]!;
    const found = alike.some(isOpen) ? find(quote, from) : null;
    const anywhere: Range[] = found ? [found, ...found.others] : [];
    const reviewed = anywhere.filter((place) => place.from >= from && place.to <= to);
    const all = reviewed.length ? reviewed : anywhere;
    for (const finding of alike.filter(isOpen)) {
      const place = placeNow(finding) ?? all.find((place) => place.from === finding.at);
      if (place) places.set(finding, { from: place.from, to: place.to, ambiguous: finding.ambiguous === true });
    }
    const taken = new Set(alike.map((finding) => places.get(finding)?.from));
    const free = all.filter((place) => !taken.has(place.from));
    const hasWords = ({ applied }: Finding) => !applied || suggestion.includes(quote);
    const others = alike.filter((finding) => !places.has(finding) && hasWords(finding));
    for (const [at, finding] of others.entries()) {
      const ambiguous = finding.ambiguous || free.length > others.length;
      const place = (!ambiguous && (free[at] ?? free.at(-1))) || all[0];
      if (place && isOpen(finding)) places.set(finding, { from: place.from, to: place.to, ambiguous });
    }
  }
  return places;
}
