/** How characters and paragraphs look, by the lists of changes that the document keeps for each stretch of its text. */

export interface CharacterLook {
  b: boolean;
  i: boolean;
  s: boolean;
  /** Deleted, or hidden. */
  isGone: boolean;
}

export interface ParagraphLook {
  center: boolean;
  pageBreakBefore: boolean;
  /** From 1 on; undefined for what its style says. */
  outline: number | undefined;
  /** The paragraph is the large first letter of the next one. */
  isDropCap: boolean;
  /** The place of its style in the list of styles. */
  istd: number;
}

const PLAIN: CharacterLook = { b: false, i: false, s: false, isGone: false };
const DEFAULT: ParagraphLook = { center: false, pageBreakBefore: false, outline: undefined, isDropCap: false, istd: 0 };

const OPERAND_SIZES = [1, 1, 2, 4, 2, 2, 0, 3];
/** These count the size of their operand in two bytes. */
const TABLE_DEFINITIONS = new Set([0xd608, 0xd606]);

/** Goes through a list of changes in its order. */
function eachSprm(grpprl: Buffer, visit: (code: number, operand: Buffer) => void): void {
  let at = 0;
  while (at + 2 <= grpprl.length) {
    const code = grpprl.readUInt16LE(at);
    at += 2;
    let size = OPERAND_SIZES[code >> 13]!;
    if (!size) {
      const width = TABLE_DEFINITIONS.has(code) ? 2 : 1;
      if (at + width > grpprl.length) return;
      size = width === 2 ? Math.max(0, grpprl.readUInt16LE(at) - 1) : grpprl[at]!;
      at += width;
    }
    visit(code, grpprl.subarray(at, at + size));
    at += size;
  }
}

/** Whether a look is on, when it would be `base` without the change. */
function toggle(value: number, base: boolean): boolean {
  if (value === 0x80) return base;
  return value === 0x81 ? !base : value !== 0;
}

function characterLook(grpprl: Buffer): CharacterLook {
  const look = { ...PLAIN };
  eachSprm(grpprl, (code, operand) => {
    const value = operand[0] ?? 0;
    if (code === 0x0835) look.b = toggle(value, false);
    else if (code === 0x0836) look.i = toggle(value, false);
    else if (code === 0x0837 || code === 0x2a53) look.s = toggle(value, false);
    else if (code === 0x0800 || code === 0x083c) look.isGone ||= toggle(value, false);
  });
  return look;
}

function paragraphLook(grpprl: Buffer, istd: number): ParagraphLook {
  const look = { ...DEFAULT, istd };
  eachSprm(grpprl, (code, operand) => {
    const value = operand[0] ?? 0;
    if (code === 0x2403 || code === 0x2461) look.center = value === 1;
    else if (code === 0x2407) look.pageBreakBefore = value !== 0;
    else if (code === 0x442c) look.isDropCap = (value & 7) !== 0;
    else if (code === 0x2640) look.outline = value < 9 ? value + 1 : undefined;
  });
  return look;
}

interface Run<Look> {
  from: number;
  to: number;
  look: Look;
}

/** Finds the look at a place of the document. */
export type Looks<Look> = (position: number) => Look;

function looksOf<Look>(unsorted: readonly Run<Look>[], none: Look): Looks<Look> {
  const runs = unsorted.toSorted((a, b) => a.from - b.from);
  let last: Run<Look> | undefined;
  return (position) => {
    if (last && position >= last.from && position < last.to) return last.look; // most often the same again
    let [low, high] = [0, runs.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (runs[middle]!.to <= position) low = middle + 1;
      else high = middle;
    }
    const found = runs[low];
    last = found && found.from <= position ? found : undefined;
    return last?.look ?? none;
  };
}

const PAGE = 512;

/** The pages of 512 bytes that a table names, each once. */
function pagesOf(document: Buffer, table: Buffer): Buffer[] {
  const count = Math.floor((table.length - 4) / 8);
  const numbers = new Set<number>();
  for (let at = 0; at < count; at++) numbers.add(table.readUInt32LE((count + 1 + at) * 4) & 0x3fffff);
  return [...numbers]
    .map((page) => document.subarray(page * PAGE, (page + 1) * PAGE))
    .filter(({ length }) => length === PAGE);
}

/** The stretches of text on a page, each with what `lookAt` makes of its entry behind the list of positions. */
function runsOf<Look>(page: Buffer, lookAt: (entries: number, at: number) => Look): Run<Look>[] {
  const count = page[PAGE - 1]!;
  const entries = (count + 1) * 4;
  return Array.from({ length: count }, (_, at) => ({
    from: page.readUInt32LE(at * 4),
    to: page.readUInt32LE(at * 4 + 4),
    look: lookAt(entries, at),
  }));
}

export function characterLooks(document: Buffer, table: Buffer): Looks<CharacterLook> {
  const runs = pagesOf(document, table).flatMap((page) =>
    runsOf(page, (entries, at) => {
      const offset = page.readUInt8(entries + at) * 2;
      return offset ? characterLook(page.subarray(offset + 1, offset + 1 + page.readUInt8(offset))) : PLAIN;
    }),
  );
  return looksOf(runs, PLAIN);
}

export function paragraphLooks(document: Buffer, table: Buffer): Looks<ParagraphLook> {
  const runs = pagesOf(document, table).flatMap((page) =>
    runsOf(page, (entries, at) => {
      const offset = page.readUInt8(entries + at * 13) * 2;
      if (!offset) return DEFAULT;
      const half = page.readUInt8(offset);
      const [start, size] = half ? [offset + 1, half * 2 - 1] : [offset + 2, page.readUInt8(offset + 1) * 2];
      return paragraphLook(page.subarray(start + 2, start + size), page.readUInt16LE(start));
    }),
  );
  return looksOf(runs, DEFAULT);
}
