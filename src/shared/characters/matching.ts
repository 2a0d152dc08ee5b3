import { bookOfHeading, isEstablished, nameKey, parseEntry } from './entry.ts';
import { renamedEntry } from './merge.ts';
import type { CastSummary } from './types.ts';

type Named = Pick<CastSummary, 'id' | 'name' | 'aliases' | 'unnamed'> & { text?: string };

export interface EntryMatch {
  id: string;
  /** The entry that may be the same person. */
  matchId: string | null;
  reason: 'name' | 'alias' | '';
}

/** Finds somebody in a cast by a key. Of several with one key, the first counts. */
export function finder<Person>(cast: Person[], keysOf: (person: Person) => string[]) {
  const places = new Map<string, number>();
  for (const [place, person] of cast.entries())
    for (const key of keysOf(person)) if (!places.has(key)) places.set(key, place);
  return (keys: string[]): Person | undefined =>
    cast[keys.reduce((first, key) => Math.min(first, places.get(key) ?? first), cast.length)];
}

const keyOf = ({ name }: Named): string => nameKey(name);

/** The keys of all that somebody is called by name. */
const callsOf = ({ name, aliases, unnamed }: Named): string[] => (unnamed ? [] : [name, ...aliases].map(nameKey));

/** Tells who of a series' cast a book's person may be. */
export function entryMatcher(series: Named[]): (person: Named) => EntryMatch {
  const named = finder(series, (person) => [keyOf(person)]);
  const called = finder(series, callsOf);
  return (person) => {
    const { id } = person;
    const byName = named([keyOf(person)]);
    if (byName) return { id, matchId: byName.id, reason: 'name' };
    const byAlias = called(callsOf(person));
    return byAlias ? { id, matchId: byAlias.id, reason: 'alias' } : { id, matchId: null, reason: '' };
  };
}

/** An entry's text whatever its id, by which a copy is known. */
export const textWithoutId = (text: string): string => renamedEntry(text, { id: '' });

/** What only an earlier merge that stopped can have brought into the series: the whole entry, or what it tells of its book. */
function signsOfMerging(person: Named): string[] {
  const { preamble, sections } = parseEntry(person.text);
  if (![preamble, ...sections.map(({ body }) => body)].some(isEstablished)) return [];
  const tellings = sections.filter(({ heading, body }) => bookOfHeading(heading) !== undefined && isEstablished(body));
  const calls = new Set([keyOf(person), ...callsOf(person)]);
  return [
    textWithoutId(person.text!),
    ...[...calls].flatMap((call) => tellings.map(({ heading, body }) => `${call}\n${heading}\n${body}`)),
  ];
}

/** By what two entries are known to be of one person, the surest signs first. */
function signsOf(person: Named): string[][] {
  const [id, name, merging] = [nameKey(person.id), keyOf(person), signsOfMerging(person)];
  return [merging.map((sign) => `${id}\n${sign}`), merging, [`${id}\n${name}`], [name]];
}

/** Pairs a book's people with those of a series, nobody twice. Gives the series' ids by the book's. */
function pairUp(book: Named[], series: Named[]): Map<string, string> {
  const signed = (cast: Named[]) => cast.map((person) => ({ id: person.id, signs: signsOf(person) }));
  const [people, others] = [signed(book), signed(series)];
  const pairs = new Map<string, string>();
  const taken = new Set<string>();
  for (const level of people[0]?.signs.keys() ?? []) {
    const bearers = Map.groupBy(
      others.flatMap(({ id, signs }) => signs[level]!.map((sign) => ({ id, sign }))),
      ({ sign }) => sign,
    );
    for (const { id, signs } of people) {
      if (pairs.has(id)) continue;
      const found = signs[level]!.flatMap((sign) => bearers.get(sign) ?? []).find((bearer) => !taken.has(bearer.id));
      if (!found) continue;
      pairs.set(id, found.id);
      taken.add(found.id);
    }
  }
  return pairs;
}

/** Who of a series' cast each of a book's people may be. People of one name get one each, while there are any left. */
export function matchEntries(book: Named[], series: Named[], pairs = pairUp(book, series)): EntryMatch[] {
  const matchOf = entryMatcher(series);
  const names = new Map(series.map((person) => [person.id, keyOf(person)]));
  return book.map((person) => {
    const matchId = pairs.get(person.id);
    if (matchId === undefined) return matchOf(person);
    return { id: person.id, matchId, reason: names.get(matchId) === keyOf(person) ? 'name' : 'alias' };
  });
}

export interface MergeProposal extends EntryMatch {
  /** The others of the series who are called the same. */
  others: string[];
  /** For all that can be told, the book's person is nobody of the series. */
  isSeparate: boolean;
}

/** What is proposed to the writer before two casts are merged. It never makes one person of two of the book. */
export function proposeMerges(book: Named[], series: Named[]): MergeProposal[] {
  const byId = new Map(series.map((person) => [person.id, person]));
  const named = Map.groupBy(series, keyOf);
  const called = Map.groupBy(
    series.flatMap((person) => callsOf(person).map((call) => ({ call, person }))),
    ({ call }) => call,
  );
  const pairs = pairUp(book, series);
  const taken = new Set(pairs.values());
  return matchEntries(book, series, pairs).map((match, at) => {
    const person = book[at]!;
    const matched = match.matchId === null ? undefined : byId.get(match.matchId);
    if (!matched) return { ...match, others: [], isSeparate: false };
    const othersOf = (alike: Named[]) => [...new Set(alike)].filter((one) => one !== matched).map(({ id }) => id);
    if (match.reason === 'name')
      return { ...match, others: othersOf(named.get(keyOf(person))!), isSeparate: !pairs.has(person.id) };

    const others = othersOf(callsOf(person).flatMap((call) => called.get(call)?.map(({ person }) => person) ?? []));
    const isCalledByName = callsOf(person).includes(keyOf(matched)) || callsOf(matched).includes(keyOf(person));
    const isSeparate = !pairs.has(person.id) && (others.length > 0 || !isCalledByName || taken.has(matched.id));
    if (!isSeparate) taken.add(matched.id);
    return { ...match, others, isSeparate };
  });
}
