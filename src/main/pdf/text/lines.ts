import { fromLeftToRight, withoutMarks } from '../direction.ts';
import { LinePiece } from '../linePiece.ts';
import type { LayoutLine, LayoutWord, SetWord } from '../pages.ts';
import { hasIdeographs } from './cuts.ts';
import { type Hyphenate, hyphenSplit, overflowSplit } from './hyphens.ts';
import type { Measurer } from './measurer.ts';

export type Align = 'justify' | 'left' | 'center' | 'right';

export interface BreakOptions {
  /** The line length, or that of each line by its index. */
  width: number | ((line: number) => number);
  /** Each line's horizontal shift. */
  dx?: ((line: number) => number) | undefined;
  firstIndent?: number;
  align?: Align;
  hyphenate?: Hyphenate | undefined;
  /** Hyphenates words that are wider than a line, where others are never hyphenated. */
  hyphenateLong?: Hyphenate | undefined;
  /** Size, family prefix and letter spacing of the space between words. */
  size: number;
  face?: string;
  cs?: number;
  M: Measurer;
}

/** What rounding may add to a line that is full. */
const TOLERANCE = 0.01;
/** The most hyphenated lines in a row. */
const MAX_HYPHENS = 2;
/** A word is hyphenated only when it would leave more room than this, in spaces. */
const WORTH_HYPHEN = 2.2;
/** A line is justified only when each gap grows by less than this, in spaces. */
const MAX_STRETCH = 3.5;

/** A line being filled: its words, and whether a space stands before each. */
interface OpenLine {
  words: SetWord[];
  spaces: boolean[];
  indent: number;
  natural: number;
  length: number;
}

/** Breaks the words of a paragraph into lines, each as full as it gets. */
export function breakLines(words: readonly LayoutWord[], options: BreakOptions): LayoutLine[] {
  const { width, dx, firstIndent = 0, align = 'justify', hyphenate, hyphenateLong = hyphenate } = options;
  const { size, M, face = '', cs = 0 } = options;
  // Letters that stand apart stand as far from a space, on both of its sides.
  const space = M.width(`${face}R`, size, ' ') + 2 * cs;
  const lengthOf = (line: number) => (typeof width === 'number' ? width : width(line));
  const lines: LayoutLine[] = [];
  // A passage in Hebrew or Arabic alone begins at the right. A single line of it does among justified ones; in a list, as
  // the index is, it stands where others do.
  const isFromRight = align !== 'center' && words.every((word) => word.br || word.pieces.every(({ level }) => level));
  let hyphensRunning = 0;
  // Beside a picture, half a line is left for the text at least.
  const indent = Math.min(firstIndent, lengthOf(0) / 2);
  let open: OpenLine = { words: [], spaces: [], indent, natural: indent, length: lengthOf(0) };

  const finish = (last: boolean) => {
    if (open.words.length === 0 && !last) return;
    const line = setLine(open, last && align === 'justify' ? 'left' : align, space, dx?.(lines.length) ?? 0);
    hyphensRunning = line.hyphen ? hyphensRunning + 1 : 0;
    const isPassage = align === 'justify' || open.words.length < words.length;
    lines.push(isFromRight && isPassage ? toTheRight(line, open) : line);
    open = { words: [], spaces: [], indent: 0, natural: 0, length: lengthOf(lines.length) };
  };
  const join = (word: SetWord, gap: number) => {
    open.words.push(word);
    open.spaces.push(gap > 0);
    open.natural += gap + word.width;
  };

  let next = 0;
  // The rest of a word whose head stands on the line before.
  let rest: SetWord | undefined;
  while (rest || next < words.length) {
    const word: LayoutWord = rest ?? words[next++]!;
    rest = undefined;
    if (word.br) {
      finish(true);
      continue;
    }
    const before = open.words.at(-1);
    const gap = before && !before.noSpaceAfter ? space : 0;
    const room = open.length - open.natural - gap;
    if (word.width <= room + TOLERANCE) {
      join(word, gap);
      continue;
    }
    const mayHyphenate = hyphensRunning < MAX_HYPHENS;
    const isWorthIt = next < words.length && (!before || room > WORTH_HYPHEN * space);
    const split =
      (mayHyphenate && isWorthIt && hyphenSplit(word, room, M, hyphenate)) ||
      (before ? undefined : overflowSplit(word, room, M, mayHyphenate ? hyphenateLong : undefined));
    if (split) {
      join(split[0], gap);
      finish(false);
      rest = split[1];
    } else if (before) {
      finish(false);
      rest = word;
    } else {
      join(word, 0);
    }
  }
  finish(true);
  return lines;
}

/** Places the words of a full line. */
function setLine({ words, spaces, indent, natural, length }: OpenLine, align: Align, space: number, dx: number) {
  const slack = length - natural;
  let pen = indent;
  let stretch = 0;
  // Chinese and Japanese have few spaces or none: their lines are spread between the characters.
  const spaced = spaces.filter(Boolean).length;
  const isSolid = words.length - 1 > 2 * spaced && words.some(isIdeographic);
  if (align === 'justify') {
    const gaps = isSolid ? words.length - 1 : spaced;
    if (gaps > 0 && slack > 0 && slack / gaps < MAX_STRETCH * space) stretch = slack / gaps;
  } else if (align !== 'left') {
    pen += Math.max(0, align === 'center' ? slack / 2 : slack);
  }
  let pieces: LinePiece[] = [];
  const origin = { x: 0, y: 0 };
  const refs: string[] = [];
  let texts: string[] = [];
  let isDirected = false;
  for (let at = 0; at < words.length; at++) {
    if (spaces[at]) {
      pen += space + stretch;
      texts.push(' ');
    } else if (isSolid && at > 0) {
      pen += stretch;
    }
    for (const piece of words[at]!.pieces) {
      pieces.push(new LinePiece(piece, origin, pen));
      pen += piece.w;
      if (!piece.rise) texts.push(piece.text);
      if (piece.ref) refs.push(piece.ref);
      if (piece.level) isDirected = true;
    }
  }
  if (isDirected) {
    pieces = inVisualOrder(pieces);
    texts = texts.map(withoutMarks);
  }
  const { hyphen = false, noSpaceAfter = false } = words.at(-1) ?? {};
  const line: LayoutLine = { pieces, origin, width: natural, text: texts.join(''), hyphen, noSpaceAfter, dx };
  return refs.length > 0 ? { ...line, refs } : line;
}

const isIdeographic = ({ pieces }: SetWord): boolean => pieces.some(({ text }) => hasIdeographs(text));

/** A line moved to the right end of its room, with its indent there. */
function toTheRight(line: LayoutLine, { length, indent }: OpenLine): LayoutLine {
  const last = line.pieces.at(-1);
  return last ? { ...line, dx: line.dx + length - indent - last.x - last.width } : line;
}

/** The pieces of a line, which stand in their reading order, moved to where they are read. */
function inVisualOrder(pieces: readonly LinePiece[]): LinePiece[] {
  // Whether the piece before belongs to a phrase of other letters in Hebrew text, such as a name of two words.
  let isInPhrase = false;
  const spans = pieces.flatMap((piece, at) => {
    const { level, width } = piece;
    const before = pieces[at - 1];
    const space = before ? piece.x - before.x - before.width : 0;
    isInPhrase = before !== undefined && before.level > 1 && (isInPhrase || /\p{L}/u.test(before.text));
    // A space between two numbers alone belongs to the words around them.
    const spaceLevel = Math.min(isInPhrase ? 2 : 1, level, before?.level ?? 0);
    return [
      ...(space > TOLERANCE ? [{ piece: undefined, level: spaceLevel, width: space }] : []),
      { piece, level, width },
    ];
  });
  let pen = pieces[0]!.x;
  return fromLeftToRight(spans).flatMap(({ piece, width }) => {
    piece?.moveTo(pen);
    pen += width;
    return piece ?? [];
  });
}
