/**
 * Where bold, italic and struck text begins and ends.
 *
 * A reader pairs asterisks by rules of its own: a run of them between two letters can open and close at once, and two
 * runs do not pair when one can do both and their lengths add up to a multiple of three. So `**a*b****c*` does not
 * read as it was meant. The usual form is written wherever it reads back; else the shortest other nesting that does.
 */

export type Mark = 's' | 'b' | 'i';

export interface Piece {
  /** Markdown without white space at its ends. */
  md: string;
  /** The white space before it. */
  gap: string;
  /** Outermost first, as in `MARKS`. */
  marks: readonly Mark[];
  /** A note marker or a citation: it stands in the formatting around it and never opens any. */
  isMarker: boolean;
}

/** Outermost first. */
export const MARKS: readonly Mark[] = ['s', 'b', 'i'];
const DELIMITERS = { s: '~~', b: '**', i: '*' } as const;

/** An open mark, and what decides which asterisks close it. */
interface Open {
  mark: Mark;
  /** The length of the run of asterisks that it was opened in. */
  run: number;
  /** That run could have closed something, too: no white space stood before it. */
  closes: boolean;
}

type Stack = readonly Open[];

interface Path {
  stack: Stack;
  written: string;
}

/** What a piece may do with the open marks: keep so many of the outer ones, then open these. */
type Choice = [keep: number, open: readonly Mark[]];

/** The pieces of one line with their delimiters. */
export function emphasize(pieces: readonly Piece[]): string {
  let written = '';
  for (let at = 0; at < pieces.length; ) {
    const start = at;
    while (pieces[at]?.marks.length) at++;
    if (at > start) written += emphasizeGroup(pieces.slice(start, at), start === 0);
    for (; at < pieces.length && !pieces[at]!.marks.length; at++) written += pieces[at]!.gap + pieces[at]!.md;
  }
  return written;
}

/** Every row of formats has a nesting that reads back: `everyChoice` leads to no dead end. */
const emphasizeGroup = (group: readonly Piece[], isLineStart: boolean): string =>
  shortest(group, isLineStart, usualChoice) ?? shortest(group, isLineStart, everyChoice)!;

/** Formatted pieces in a row as the shortest text that reads back, among the given choices. */
function shortest(
  group: readonly Piece[],
  isLineStart: boolean,
  choices: (stack: Stack, piece: Piece) => Choice[],
): string | undefined {
  let paths: Path[] = [{ stack: [], written: '' }];
  group.forEach((piece, at) => {
    const isAfterSpace = piece.gap !== '' || (isLineStart && at === 0);
    const next = new Map<string, Path>();
    for (const { stack, written } of paths) {
      for (const [keep, open] of choices(stack, piece)) {
        const after = turn(stack, keep, open, isAfterSpace);
        if (!after) continue;
        const text = written + closers(stack, keep) + piece.gap + openers(open) + piece.md;
        const key = after.map(({ mark, run, closes }) => `${mark}${run % 3}${closes}`).join();
        const known = next.get(key);
        if (!known || text.length < known.written.length) next.set(key, { stack: after, written: text });
      }
    }
    paths = [...next.values()];
  });
  return paths
    .filter(({ stack }) => turn(stack, 0, [], false))
    .map(({ stack, written }) => written + closers(stack, 0))
    .sort((a, b) => a.length - b.length)[0];
}

const openers = (open: readonly Mark[]): string => open.map((mark) => DELIMITERS[mark]).join('');
const closers = (stack: Stack, keep: number): string =>
  openers(
    stack
      .slice(keep)
      .map(({ mark }) => mark)
      .reverse(),
  );

/** How many of the outer open marks a piece shares. */
function shared(stack: Stack, { marks }: Piece): number {
  const end = stack.findIndex(({ mark }) => !marks.includes(mark));
  return end < 0 ? stack.length : end;
}

const missing = (stack: Stack, keep: number, { marks }: Piece): Mark[] =>
  marks.filter((mark) => !stack.slice(0, keep).some((open) => open.mark === mark));

function usualChoice(stack: Stack, piece: Piece): Choice[] {
  const keep = shared(stack, piece);
  return [[keep, piece.isMarker ? [] : missing(stack, keep, piece)]];
}

/** Any nesting. Bold inside bold changes nothing but the number of asterisks, which can be what lets them pair. */
function everyChoice(stack: Stack, piece: Piece): Choice[] {
  if (piece.isMarker) return usualChoice(stack, piece);
  const choices: Choice[] = [];
  for (let keep = shared(stack, piece); keep >= 0; keep--) {
    const open = missing(stack, keep, piece);
    const isBoldTwice = stack.slice(0, keep).filter(({ mark }) => mark === 'b').length > 1;
    const sets = piece.marks.includes('b') && !isBoldTwice ? [open, [...open, 'b' as const]] : [open];
    for (const set of sets) for (const order of orders(set)) choices.push([keep, order]);
  }
  return choices;
}

const orders = (marks: readonly Mark[]): Mark[][] =>
  marks.length < 2
    ? [[...marks]]
    : marks.flatMap((mark, at) => orders(marks.toSpliced(at, 1)).map((rest) => [mark, ...rest]));

/**
 * The open marks after a change of formatting, or none when a reader would pair the delimiters in another way.
 * `isSpaced` tells that white space stands between the closing and the opening ones.
 */
function turn(stack: Stack, keep: number, open: readonly Mark[], isSpaced: boolean): Stack | undefined {
  const closing = stack.slice(keep).reverse();
  const opening = [...open];
  const next = stack.slice(0, keep);
  const written = closers(stack, keep) + (isSpaced ? ' ' : '') + openers(open);
  for (const { 0: run, index } of written.matchAll(/\*+|~+/g)) {
    if (run.startsWith('~')) {
      if (run.length > 2) return undefined;
      if (closing.length) closing.shift();
      else next.push({ mark: opening.shift()!, run: 0, closes: false });
      continue;
    }
    const closes = written[index - 1] !== ' ';
    const opens = written[index + run.length] !== ' ';
    const pairs = (opener: Open) =>
      opener.mark !== 's' && (opener.run % 3 === 0 || (opener.run + run.length) % 3 !== 0 || !(opener.closes || opens));
    let left = run.length;
    while (left > 0 && closing.length && closing[0]!.mark !== 's') {
      const opener = closing.shift()!;
      if (!pairs(opener)) return undefined;
      left -= DELIMITERS[opener.mark].length;
    }
    if (left > 0 && closes && next.some(pairs)) return undefined;
    while (left > 0 && opening.length && opening[0] !== 's') {
      const mark = opening.shift()!;
      next.push({ mark, run: run.length, closes });
      left -= DELIMITERS[mark].length;
    }
  }
  return next;
}
