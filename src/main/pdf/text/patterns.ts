import { createRequire } from 'node:module';

/**
 * A tree of patterns by their letters. A number is the place of a pattern's levels in the list of them; a pair is a
 * node that ends a pattern and goes on.
 */
type Patterns = number | readonly [Branches, number] | Branches;
interface Branches {
  readonly [letter: string]: Patterns;
}

/** The list of levels, the tree as JSON, and words with their hyphens that the patterns would get wrong. */
type PatternSet = readonly [levels: string, tree: string, exceptions?: readonly string[]];

/** German has several sets; this is today's spelling. */
const FILES = new Map([['de', 'de-1996']]);
const requireSet = createRequire(import.meta.url);
/** The shortest word that is split. */
const SHORTEST = 5;
/** The fewest letters before and after a break. */
const MARGIN = 2;

/**
 * The break points of a word by a TeX pattern set, each as the number of letters before it. The package that brings the
 * sets has a function for it, which is made for whole pages of HTML and takes ten times as long.
 */
export function breakPoints(set: string): (word: string) => readonly number[] {
  const [levelList, tree, exceptions = []] = requireSet(`hyphen/patterns/${FILES.get(set) ?? set}.js`) as PatternSet;
  const levels = levelList.split(',').map((digits) => Array.from(digits, Number));
  const root = JSON.parse(tree) as Branches;
  const known = new Map(exceptions.map((word) => [word.replaceAll('-', '').toLowerCase(), breaksIn(word)]));

  return (word) => {
    if (word.length < SHORTEST) return [];
    const lower = word.toLowerCase();
    let places = known.get(lower);
    if (!places) {
      places = oddPlaces(placeLevels(`.${lower}.`, root, levels), lower.length);
      known.set(lower, places);
    }
    return places;
  };
}

const breaksIn = (hyphenated: string): number[] => {
  const parts = hyphenated.split('-');
  return parts.slice(1).map((_, at) => parts.slice(0, at + 1).join('').length);
};

/** For each place in a word the highest level that a pattern gives it. */
function placeLevels(dotted: string, root: Branches, levels: readonly (readonly number[])[]): Uint8Array {
  const highest = new Uint8Array(2 * dotted.length);
  for (let start = 0; start < dotted.length - 2; start++) {
    // Levels count from the word's first letter, those of a pattern that begins with its dot as well.
    const first = Math.max(0, start - 1);
    let node: Branches | undefined = root;
    for (let at = start; node && at < dotted.length; at++) {
      const next: Patterns | undefined = node[dotted[at]!];
      let ended = -1;
      if (typeof next === 'number') [node, ended] = [undefined, next];
      else if (Array.isArray(next)) [node, ended] = next as [Branches, number];
      else node = next as Branches | undefined;
      if (ended < 0) continue;
      const given = levels[ended]!;
      for (let k = 0; k < given.length; k++) highest[first + k] = Math.max(highest[first + k]!, given[k]!);
    }
  }
  return highest;
}

/** A word may break where the highest level is odd. */
const oddPlaces = (levels: Uint8Array, length: number): number[] => {
  const places: number[] = [];
  for (let at = MARGIN; at <= length - MARGIN; at++) if (levels[at]! % 2 === 1) places.push(at);
  return places;
};
