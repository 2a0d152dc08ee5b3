/** A stretch of a list, and the one that another list has in its place. Either may be empty. */
export interface Change {
  from: number;
  to: number;
  newFrom: number;
  newTo: number;
}

/** So long a program may take to write a file. Afterwards the writer is where they see themselves. */
export const WRITING_MS = 10_000;

/** Where more than so many items were taken out or added, to find out which would hold the page up. */
const MOST = 2000;

/** The fewest changes that make one list the other, in their order. What differs too much counts as one change. */
function changesBetween(before: readonly string[], after: readonly string[]): Change[] {
  // Each round takes out or adds one item more. For each way to do so it knows how far into the old list that leads.
  const rounds: Int32Array[] = [];
  for (let round = 0; round <= MOST; round++) {
    const reached = new Int32Array(2 * round + 1);
    const last = rounds.at(-1);
    for (let way = -round; way <= round; way += 2) {
      let at = last ? Math.max(taken(last, round, way), added(last, round, way)) : 0;
      while (at < before.length && before[at] === after[at - way]) at++;
      reached[way + round] = at;
      if (at >= before.length && at - way >= after.length) return changesOf(rounds, way);
    }
    rounds.push(reached);
  }
  const from = rounds[0]![0]!;
  let [to, newTo] = [before.length, after.length];
  while (to > from && newTo > from && before[to - 1] === after[newTo - 1]) [to, newTo] = [to - 1, newTo - 1];
  return [{ from, to, newFrom: from, newTo }];
}

/** How far the round before leads when one item is taken out; -1 where it has no way to. */
const taken = (last: Int32Array, round: number, way: number): number =>
  way > -round ? last[way + round - 2]! + 1 : -1;

/** The same when one is added. */
const added = (last: Int32Array, round: number, way: number): number => (way < round ? last[way + round]! : -1);

/** Goes back from the end of the way that was found. */
function changesOf(rounds: readonly Int32Array[], lastWay: number): Change[] {
  const changes: Change[] = [];
  let way = lastWay;
  for (let round = rounds.length; round > 0; round--) {
    const [ifTaken, ifAdded] = [taken, added].map((step) => step(rounds[round - 1]!, round, way)) as [number, number];
    const isTaken = ifTaken >= ifAdded;
    const to = Math.max(ifTaken, ifAdded);
    const newTo = to - way;
    const [from, newFrom] = isTaken ? [to - 1, newTo] : [to, newTo - 1];
    const next = changes.at(-1);
    if (next?.from === to && next.newFrom === newTo) changes[changes.length - 1] = { ...next, from, newFrom };
    else changes.push({ from, to, newFrom, newTo });
    way += isTaken ? -1 : 1;
  }
  return changes.reverse();
}

/** A word, or something else that stands as one, and where it is. */
export interface Token {
  key: string;
  from: number;
  to: number;
}

/** Words, and each blank and sign by itself. */
export const WORDS = /[\p{L}\p{N}\p{M}]+|./gsu;

/** Whether a character belongs to a word; an empty text does not. */
export const isInWord = (character: string): boolean => /[\p{L}\p{N}\p{M}]/u.test(character);

/** Two lists of tokens, each without gaps, and what differs between them. */
export interface Comparison<Item extends Token> {
  before: readonly Item[];
  after: readonly Item[];
  changes: readonly Change[];
}

/** The places in both lists of what stands unchanged, and at last their ends. */
export function* unchangedPlaces({
  before,
  after,
  changes,
}: Comparison<Token>): Generator<[at: number, newAt: number]> {
  let [at, newAt] = [0, 0];
  for (const { from, to, newTo } of changes) {
    for (; at < from; at++, newAt++) yield [at, newAt];
    [at, newAt] = [to, newTo];
  }
  for (; at < before.length; at++, newAt++) yield [at, newAt];
  yield [before.length, after.length];
}

const compareAll = <Item extends Token>(before: readonly Item[], after: readonly Item[]): Comparison<Item> => {
  const keys = (tokens: readonly Item[]) => tokens.map(({ key }) => key);
  return { before, after, changes: changesBetween(keys(before), keys(after)) };
};

/** Keys that a list has exactly once. */
function singleKeys(tokens: readonly Token[]): Set<string> {
  const [once, more] = [new Set<string>(), new Set<string>()];
  for (const { key } of tokens) (once.has(key) ? more : once).add(key);
  for (const key of more) once.delete(key);
  return once;
}

/** What stands in both texts just once finds itself first: no number of blanks and small words may part a sentence. */
export function compareTokens<Item extends Token>(before: readonly Item[], after: readonly Item[]): Comparison<Item> {
  const [single, newSingle] = [singleKeys(before), singleKeys(after)];
  const isFirm = ({ key }: Item) => single.has(key) && newSingle.has(key);
  const placesIn = (tokens: readonly Item[]) => [...tokens.keys()].filter((at) => isFirm(tokens[at]!));
  const [places, newPlaces] = [placesIn(before), placesIn(after)];
  const firm = compareAll(
    places.map((at) => before[at]!),
    newPlaces.map((at) => after[at]!),
  );
  const changes: Change[] = [];
  let [start, newStart] = [0, 0];
  for (const [at, newAt] of unchangedPlaces(firm)) {
    const [end, newEnd] = [places[at] ?? before.length, newPlaces[newAt] ?? after.length];
    for (const { from, to, newFrom, newTo } of compareAll(before.slice(start, end), after.slice(newStart, newEnd))
      .changes)
      changes.push({ from: start + from, to: start + to, newFrom: newStart + newFrom, newTo: newStart + newTo });
    [start, newStart] = [end + 1, newEnd + 1];
  }
  return { before, after, changes };
}

/** Where the token of a number begins; after the last one, where that ends. */
export const startOf = (tokens: readonly Token[], at: number): number => tokens[at]?.from ?? tokens.at(-1)?.to ?? 0;

/**
 * Where a place is after the changes. It stays with the token before it, or with a `side` of 1 with the one behind it; when
 * that one is gone, it is as far into what has come instead, and never inside a word.
 */
export function placeAfter({ before, after, changes }: Comparison<Token>, place: number, side: -1 | 1 = -1): number {
  const at = side < 0 ? before.findIndex(({ to }) => to >= place) : before.findLastIndex(({ from }) => from <= place);
  const token = before[at];
  if (!token || (side < 0 ? place <= token.from : place >= token.to))
    return side < 0 ? 0 : startOf(after, after.length);
  const change = changes.findLast(({ from }) => from <= at);
  if (!change) return place;
  const { from, to, newFrom, newTo } = change;
  if (at >= to) {
    const now = after[at - to + newTo]!;
    return Math.min(now.from + place - token.from, now.to);
  }
  const share = (newTo - newFrom) / (to - from);
  return startOf(after, newFrom + (side < 0 ? Math.ceil((at + 1 - from) * share) : Math.floor((at - from) * share)));
}

/** Whether a selection still begins and ends with the same words. If not, the next letter would take others than were selected. */
export function isStillSelected(before: string, after: string): boolean {
  const [words, now] = [before, after].map((text) => text.match(WORDS));
  return words?.[0] === now?.[0] && words?.at(-1) === now?.at(-1);
}

/** The words of a text that is not formatted. */
export const tokensOfText = (text: string): Token[] =>
  Array.from(text.matchAll(WORDS), ({ 0: key, index }) => ({ key, from: index, to: index + key.length }));
