import type { Node as PmNode } from '@tiptap/pm/model';
import { commonPrefixLength, commonSuffixLength } from '../../../shared/book/values.ts';
import type { Range } from '../../editor/marks/anchors.ts';
import { quoteFinder } from '../../editor/text/textMap.ts';
import { type Finding, isOpen } from './editorRuns.ts';

interface FindingPlace extends Range {
  /** The first of several places, and perhaps not the one that is meant. */
  ambiguous: boolean;
}

/** Words of this length stand nowhere else by chance. */
const LONG_QUOTE = 24;
const BESIDE = 16;
/** So many signs beside the words must still be there. */
const FEWEST_ALIKE = 8;

type Beside = Required<Pick<Finding, 'before' | 'after'>>;

/** What stands beside a short passage in its paragraph. */
function besideOf(doc: PmNode, { from, to }: Range): Beside {
  if (to - from >= LONG_QUOTE) return { before: '', after: '' };
  const [start, end] = [doc.resolve(from), doc.resolve(to)];
  const textOf = ({ parent }: typeof start, first: number, last: number) =>
    parent.textBetween(Math.max(0, first), Math.min(last, parent.content.size), '', ' ');
  return {
    before: textOf(start, start.parentOffset - BESIDE, start.parentOffset),
    after: textOf(end, end.parentOffset, end.parentOffset + BESIDE),
  };
}

/** How many signs next to the words are the same. */
const alikeBeside = (one: Beside, other: Beside): number =>
  commonSuffixLength(one.before, other.before) + commonPrefixLength(one.after, other.after);

/** Whether it is known which of the same words are meant. */
export const isKnown = (finding: Finding): finding is Finding & Beside =>
  finding.before !== undefined && finding.after !== undefined;

/** The findings of a review with what tells their words from the same ones in the text as it becomes. */
export function withBeside(
  doc: PmNode,
  findings: readonly Finding[],
  reviewed: { from: number; to?: number },
): Finding[] {
  const places = findingPlaces(doc, findings, reviewed, () => null);
  return findings.map((finding) => {
    const place = places.get(finding);
    if (!place) return finding;
    return place.ambiguous ? { ...finding, ambiguous: true } : { ...finding, ...besideOf(doc, place) };
  });
}

/** Where the words of a finding stand now; nothing where the writer has put them right, whatever is written elsewhere. */
function knownPlace(
  doc: PmNode,
  finding: Finding & Beside,
  all: readonly Range[],
  others: ReadonlyMap<Finding, Range>,
): Range | undefined {
  const taken = new Set(Array.from(others.values(), ({ from }) => from));
  const free = all.filter(({ from }) => !taken.has(from));
  const needed = Math.min(FEWEST_ALIKE, finding.before.length + finding.after.length);
  const alike = free.map((place) => ({ place, count: alikeBeside(finding, besideOf(doc, place)) }));
  const most = Math.max(needed, ...alike.map(({ count }) => count));
  return alike.find(({ count }) => count === most)?.place;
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
      const place =
        placeNow(finding) ??
        all.find((place) => place.from === finding.at) ??
        (isKnown(finding) && knownPlace(doc, finding, all, places));
      if (place) places.set(finding, { from: place.from, to: place.to, ambiguous: finding.ambiguous === true });
    }
    const taken = new Set(alike.map((finding) => places.get(finding)?.from));
    const free = all.filter((place) => !taken.has(place.from));
    const hasWords = ({ applied }: Finding) => !applied || suggestion.includes(quote);
    const others = alike.filter((finding) => !places.has(finding) && !isKnown(finding) && hasWords(finding));
    for (const [at, finding] of others.entries()) {
      const ambiguous = finding.ambiguous || free.length > others.length;
      const place = (!ambiguous && (free[at] ?? free.at(-1))) || all[0];
      if (place && isOpen(finding)) places.set(finding, { from: place.from, to: place.to, ambiguous });
    }
  }
  return places;
}
