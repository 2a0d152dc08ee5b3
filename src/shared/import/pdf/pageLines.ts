import type { TextRun } from '../../book/types.ts';
import { oneLine } from '../../book/values.ts';
import { addText, type ImportRun } from '../paragraphs.ts';
import type { PdfPage, PdfTextPages } from '../types.ts';
import { fontLook } from './fontLook.ts';
import { median, mode } from './measuring.ts';
import { hasTurnedBrackets, inReadingOrder, isPageFromRight, mirrored, withBracketsTurned } from './readingOrder.ts';

/** A line of a page. Its look is in its runs; `x0` and `x1` are where it begins and ends. */
export interface PdfLine {
  y: number;
  size: number;
  x0: number;
  x1: number;
  text: string;
  runs: TextRun[];
  /** It looks like an entry of a contents page. */
  tocLike: boolean;
}

/** A page number, in Arabic or Roman numerals. */
export const NUMBER_RE = /^\s*(?:[-–—]\s*)?(\d{1,4}|[ivxlcdm]{1,7})(?:\s*[-–—])?\s*$/i;
const DOT_LEADERS = /(?<![.…]\s?)(?:[.…]\s?){3,}\s*(?:\d{1,4}|[ivxlc]{1,7})$/i;
const SPACED_LETTERS = /(?<!\p{L})\p{L}(?: \p{L}){2,}(?!\p{L})/u;
/** A word all of whose signs stand apart. Beside a long one, a short one and a number are taken for one, too. */
const SPREAD_WORD = /^\s*\S(?: \S)+\s*$/;

type Piece = PdfPage['items'][number] & { isDropCap?: true };
interface Row {
  y: number;
  size: number;
  pieces: Piece[];
}

const isBlank = ({ s }: Piece): boolean => !s.trim();
const endOf = ({ x, w }: Piece): number => x + w;

/** The lines of a page from top to bottom. */
export function pageLines(page: PdfPage, fonts: PdfTextPages['fonts']): PdfLine[] {
  const isFromRight = isPageFromRight(page);
  const { items } = isFromRight ? mirrored(page) : page;
  const pieces = items.filter(({ s, h }) => s && h > 0);
  const body = mode(pieces.flatMap(({ s, h }) => (s.trim().length > 1 ? h : []))) || 10;
  const isDropCap = ({ s, h }: Piece) => s.trim().length <= 2 && /\p{L}/u.test(s) && h >= 1.8 * body;
  const rows = withRaisedSigns(rowsOf(pieces.filter((piece) => !isDropCap(piece) && !isBlank(piece))));
  for (const cap of pieces.filter(isDropCap)) placeDropCap(rows, cap);
  for (const blank of pieces.filter(isBlank)) rows.find((row) => isInRow(row, blank))?.pieces.push(blank);
  return rows
    .sort((a, b) => b.y - a.y)
    .map((row) => lineOf(row, fonts, isFromRight))
    .filter(({ text }) => text);
}

const isInRow = ({ y, size }: Row, piece: Piece): boolean => Math.abs(y - piece.y) < 0.45 * Math.min(size, piece.h);

function rowsOf(pieces: readonly Piece[]): Row[] {
  const rows: Row[] = [];
  for (const piece of pieces.toSorted((a, b) => b.y - a.y || a.x - b.x)) {
    const row = rows.find((candidate) => isInRow(candidate, piece));
    if (!row) rows.push({ y: piece.y, size: piece.h, pieces: [piece] });
    else {
      row.size = Math.max(row.size, piece.h);
      row.pieces.push(piece);
    }
  }
  return rows;
}

/** The sign as it is written small and high. */
export const RAISED: Record<string, string> = Object.fromEntries([...'⁰¹²³⁴⁵⁶⁷⁸⁹'].map((sign, digit) => [digit, sign]));

const touches = (a: Piece, b: Piece, distance: number): boolean =>
  endOf(a) > b.x - distance && a.x < endOf(b) + distance;

/** Puts numbers of notes, exponents and what else stands small and high back into the line that they belong to. */
function withRaisedSigns(rows: readonly Row[]): Row[] {
  const lines = rows.map((row) => {
    const main = row.pieces.reduce((a, b) => (b.h * b.s.length > a.h * a.s.length ? b : a));
    return { ...row, y: main.y };
  });
  const raised = new Set<Row>();
  for (const row of lines) {
    const base = lines.find(
      ({ y, size, pieces }) =>
        row.size < 0.75 * size &&
        row.y > y &&
        row.y - y < 0.7 * size &&
        row.pieces.every((sign) => pieces.some((piece) => touches(sign, piece, size / 2))),
    );
    if (!base) continue;
    raised.add(row);
    base.pieces.push(...row.pieces);
  }
  const kept = lines.filter((row) => !raised.has(row));
  for (const row of kept)
    row.pieces = row.pieces.map((piece) => {
      const isSign = piece.h < 0.75 * row.size && piece.y - row.y > 0.2 * row.size && /^\s*\d+\s*$/.test(piece.s);
      return isSign ? { ...piece, s: piece.s.replace(/\d/g, (digit) => RAISED[digit]!) } : piece;
    });
  return kept;
}

/** A large first letter belongs to the highest line beside it. */
function placeDropCap(rows: Row[], cap: Piece): void {
  const beside = rows.filter(
    ({ y, pieces }) => y >= cap.y - 0.2 * cap.h && y <= cap.y + cap.h && pieces.some(({ x }) => x > cap.x),
  );
  if (!beside.length) rows.push({ y: cap.y, size: cap.h, pieces: [cap] });
  else {
    const row = beside.reduce((a, b) => (b.y > a.y ? b : a));
    row.pieces.push({ ...cap, y: row.y, h: row.size, isDropCap: true });
  }
}

function lineOf(row: Row, fonts: PdfTextPages['fonts'], isMirrored: boolean): PdfLine {
  const placed = row.pieces.toSorted((a, b) => a.x - b.x);
  const all = inReadingOrder(placed, isMirrored);
  const pieces = all.filter((piece) => !isBlank(piece));
  const gapBefore = (at: number) => {
    const [before, piece] = [pieces[at - 1]!, pieces[at]!];
    return Math.max(piece.x - endOf(before), before.x - endOf(piece));
  };
  const letters = pieces.filter(({ s }) => s.trim().length === 1).length;
  const isSpaced = pieces.length >= 4 && letters >= 0.6 * pieces.reduce((sum, { s }) => sum + s.trim().length, 0);
  const gaps = pieces.flatMap((_, at) => (at && gapBefore(at) >= 0 ? gapBefore(at) : []));
  const letterGap = isSpaced ? median(gaps) : 0;
  const hasSpreadWord = pieces.some(({ s }) => SPREAD_WORD.test(s) && SPACED_LETTERS.test(s));
  const closed = (text: string) =>
    hasSpreadWord && SPREAD_WORD.test(text)
      ? text.replace(/(?<=\S) (?=\S)/g, '')
      : text.replaceAll(new RegExp(SPACED_LETTERS, 'gu'), (word) => word.replaceAll(' ', ''));

  const runs: ImportRun[] = [];
  let text = '';
  for (const [at, piece] of pieces.entries()) {
    const before = pieces[at - 1];
    const own = closed(isSpaced ? piece.s.trim() : piece.s);
    const isApart = () => {
      if (!before || before.isDropCap) return false;
      const size = Math.min(before.h, piece.h);
      if (isSpaced) return gapBefore(at) > letterGap + 0.18 * size;
      return gapBefore(at) > 0.15 * size || isBlank(all[all.indexOf(piece) - 1]!);
    };
    const space = isApart() && !/\s$/.test(text) && !/^\s/.test(own) ? ' ' : '';
    addText(runs, space + own, fontLook(fonts[piece.f]));
    text += space + own;
  }
  if (isMirrored && hasTurnedBrackets(text)) {
    text = withBracketsTurned(text);
    for (const run of runs) if (run.text) run.text = withBracketsTurned(run.text);
  }
  const [first, last] = [placed.find((piece) => !isBlank(piece))!, placed.findLast((piece) => !isBlank(piece))!];
  const isNumberApart = pieces.length > 1 && NUMBER_RE.test(last.s) && gapBefore(pieces.length - 1) > 3 * row.size;
  const line = oneLine(text);
  return {
    y: row.y,
    size: row.size,
    x0: first.x,
    x1: endOf(last),
    text: line,
    runs: trimRuns(runs as TextRun[]),
    tocLike: isNumberApart || DOT_LEADERS.test(line),
  };
}

/** Runs without white space at both ends, and with single spaces inside. */
export function trimRuns(runs: readonly TextRun[]): TextRun[] {
  const kept = runs.map((run) => ({ ...run, text: run.text.replace(/\s+/g, ' ') })).filter(({ text }) => text);
  const [first, last] = [kept[0], kept.at(-1)];
  if (first) first.text = first.text.trimStart();
  if (last) last.text = last.text.trimEnd();
  return kept.filter(({ text }) => text);
}
