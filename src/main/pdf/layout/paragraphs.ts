import type { Block, HeadingBlock, Run, TextRun } from '../../../shared/book/types.ts';
import type { LayoutLine, LayoutWord } from '../pages.ts';
import { type Align, type BreakOptions, breakLines, familyOf, inFace, tokenize } from '../text/index.ts';
import { FigurePages } from './figures.ts';
import { takeLines } from './lines.ts';

export interface ParagraphOptions {
  first?: boolean;
  align?: Align;
  /** The first-line indent, where it is not the book's. */
  indent?: number;
  /** The line length, and how far the lines stand from the text block's left edge. */
  width?: number;
  xOffset?: number;
  invertItalic?: boolean;
  /** How many words from the start are set in small capitals. */
  smallCaps?: number;
}

/** What the marks of a scene break are; the asterism is drawn from single asterisks. */
const ASTERISKS = '*   *   *';
const SCENE = new Map([
  ['dots', '•   •   •'],
  ['blank', ''],
]);
/** A subheading stands with at least so many free slots. */
const HEADING_SLOTS = 4;
/** The shortest line beside a picture, in type sizes. */
const SHORTEST_LINE = 4;

/** A page that a run of blocks might begin on: its first free slot, the slot after its last, and what fits from a slot on. */
interface Trial {
  readonly slot: number;
  readonly cap: number;
  fitting(lines: readonly LayoutLine[], slot: number): number;
}

const isText = (run: Run): run is TextRun => Boolean(run.text?.trim());

/** Whether every run with visible text is italic; a note marker stands upright. */
const allItalic = (runs: readonly Run[]): boolean => {
  const texts = runs.filter(isText);
  return texts.length > 0 && texts.every((run) => run.i && !run.ref);
};

/** A text in the chosen case; small capitals of display pages are spaced capitals. */
export const caseText = (text: string, mode: string, language = 'en'): string =>
  mode === 'upper' || mode === 'smallcaps' ? text.toLocaleUpperCase(language) : text;

/** The flow of a chapter: paragraphs, subheadings, scene breaks, page breaks and blank lines. */
export class TextPages extends FigurePages {
  /** The lines that a paragraph sets into with no picture beside it. */
  measureLines(runs: readonly Run[], options: ParagraphOptions = {}): LayoutLine[] {
    const words = this.paraWords(runs, options);
    return words.length > 0 ? this.setLines(words, options) : [];
  }

  /** Sets and places a paragraph. */
  paragraph(runs: readonly Run[], options: ParagraphOptions = {}): void {
    const words = this.paraWords(runs, options);
    if (words.length === 0) return;
    this.placePendingFloat();
    const { width = this.bw, xOffset = 0 } = options;
    const beside = this.#besideFloat(width, xOffset);
    this.placeLines(this.setLines(words, { ...options, ...beside }), xOffset, { simple: beside !== undefined });
  }

  /**
   * The length and the shift of each line of a paragraph that begins beside a picture. Where the picture leaves too
   * little room for text, the paragraph begins below it.
   */
  #besideFloat(width: number, xOffset: number) {
    const float = this.activeFloat();
    if (!float) return undefined;
    const beside = (taken: number) => {
      const left = float.side === 'left' ? Math.max(xOffset, taken) : xOffset;
      const right = float.side === 'left' ? xOffset + width : Math.min(xOffset + width, this.bw - taken);
      return { width: right - left, dx: left - xOffset };
    };
    const picture = beside(float.w);
    const caption = beside(float.captionW);
    if (caption.width < SHORTEST_LINE * this.size) {
      this.clearFloat();
      return undefined;
    }
    const start = this.remaining() > 0 ? this.line : this.lpp;
    const at = (line: number) => {
      const slot = start + line;
      if (slot < float.startLine || slot >= float.endLine) return { width, dx: 0 };
      return slot < float.captionLine ? picture : caption;
    };
    return { width: (line: number) => at(line).width, dx: (line: number) => at(line).dx };
  }

  /** The runs of a text block and the options that it is set with. */
  paraArgs(block: Block, first: boolean, leadIn: number): [readonly Run[], ParagraphOptions] {
    const { list, quote, runs } = block;
    if (list) {
      const indent = 1.4 * this.size * list.depth;
      const options: ParagraphOptions = { width: this.bw - indent, xOffset: indent, align: 'left' };
      if (list.continued) return [runs, options];
      // The no-break space keeps the marker with the first word.
      const marker = { text: `${list.ordered ? `${list.index}.` : '•'}\u00a0` };
      return [[marker, ...runs], { ...options, first: true }];
    }
    if (quote) {
      const indent = 1.8 * this.size;
      return [runs, { first: true, width: this.bw - 2 * indent, xOffset: indent }];
    }
    return [runs, { first, smallCaps: first ? leadIn : 0 }];
  }

  /** Whether a block is a one-line italic paragraph, such as a line of verse; it stays with what follows it. */
  isNote(block: Block, first: boolean, leadIn: number): boolean {
    if (block.type !== 'p' || block.list || block.quote || !allItalic(block.runs)) return false;
    return this.measureLines(...this.paraArgs(block, first, leadIn)).length === 1;
  }

  /**
   * Starts a new page before a run of subheadings and one-line italic paragraphs that would be parted from what they
   * introduce.
   */
  keepWithNext(blocks: readonly Block[], j: number, first: boolean, leadIn: number): void {
    if (this.line === 0 || this.pendingFloat || this.activeFloat()) return;
    // A long passage of verse starts where it falls.
    const keepsVerse = this.remaining() <= this.lpp / 2;
    const here: Trial = {
      slot: this.line,
      cap: this.bottom(),
      fitting: (lines, slot) => this.fitCount(lines, 0, slot),
    };
    const onNextPage: Trial = { slot: 0, cap: this.lpp, fitting: (_, slot) => this.lpp - slot };
    const fits = (trial: Trial) => this.#fitsFrom(blocks.slice(j), trial, { first, leadIn, keepsVerse });
    if (!fits(here) && fits(onNextPage)) this.continuePage();
  }

  /** Whether a run can begin on a page with what it introduces. */
  #fitsFrom(
    blocks: readonly Block[],
    { slot, cap, fitting }: Trial,
    { first, leadIn, keepsVerse }: { first: boolean; leadIn: number; keepsVerse: boolean },
  ): boolean {
    let at = slot;
    let opens = first;
    let capitals = leadIn;
    let afterNote = false;
    for (const block of blocks) {
      if (block.type === 'h') {
        if (afterNote) return true;
        if (cap - at < HEADING_SLOTS) return false;
        at += (at === 0 ? 0 : 1) + this.headingLines(block.runs, block.level).length;
        opens = true;
      } else if (block.type === 'p') {
        const lines = this.measureLines(...this.paraArgs(block, opens, capitals));
        const isNote = lines.length === 1 && this.isNote(block, opens, capitals);
        if (isNote && !keepsVerse) return true;
        if (lines.length > 0 && !isNote) {
          const taken = takeLines(lines.length, fitting(lines, at), true, this.lpp);
          return taken > 1 || taken === lines.length;
        }
        at += lines.length;
        afterNote ||= isNote;
        if (opens && !block.list && !block.quote) capitals = 0;
        opens = false;
      } else if (block.type === 'blank') {
        if (at > 0) at += 1;
        opens = true;
      } else if (block.type === 'figure') {
        // Verse introduces no picture.
        const isPlaced = afterNote || this.figureFits(block.figure, at, cap);
        if (isPlaced !== undefined) return isPlaced;
      } else {
        return true;
      }
      if (at >= cap) return false;
    }
    return true;
  }

  headingLines(runs: readonly Run[], level: HeadingBlock['level']): LayoutLine[] {
    const size = this.size * (level <= 1 ? 1.25 : 1.1);
    const bold = runs.map((run) => ({ ...run, b: true }));
    return this.#centredLines(tokenize(bold, { size, M: this.M }), size, this.bw);
  }

  subheading(runs: readonly Run[], level: HeadingBlock['level']): void {
    this.clearFloat();
    if (this.remaining() < HEADING_SLOTS) this.continuePage();
    const sub = runs
      .map((run) => (run.br ? ' ' : run.text === undefined || run.sup ? '' : run.text))
      .join('')
      .trim();
    this.ctx = { ...this.ctx, sub };
    if (this.line === 0) this.page.sub = sub;
    this.blankLines(1);
    this.placeLines(this.headingLines(runs, level));
  }

  sceneBreak(): void {
    this.clearFloat();
    const { sceneBreak, sceneBreakSpace } = this.o;
    const space = sceneBreakSpace ? 1 : 0;
    if (this.remaining() < 1 + 2 * space + 1) this.continuePage();
    if (this.line > 0) this.line += space;
    const y = this.baseline(this.line);
    if (sceneBreak === 'dinkus') {
      this.asterism('R', this.size, y);
    } else {
      const glyph = SCENE.get(sceneBreak) ?? ASTERISKS;
      if (glyph) this.centered('R', this.size, glyph, y);
    }
    this.line += 1 + space;
    if (this.remaining() <= 0) this.continuePage();
  }

  pageBreak(): void {
    this.finishFigures();
    if (this.line > 0) this.continuePage();
  }

  /** Leaves slots empty; no page starts with blank space. */
  blankLines(n: number): void {
    if (this.line > 0) this.line = Math.min(this.bottom(), this.line + n);
  }

  /** A text broken into lines that are centred in the text block. No word stands alone below a long line. */
  wrapCentered(text: string, font: string, size: number, maxWidth: number, cs = 0): LayoutLine[] {
    const { M } = this;
    const words = tokenize([{ text }], { size, M }).map((word) => inFace(word, font, M, cs));
    if (words.length === 0) return [];
    const linesIn = (width: number) => this.#centredLines(words, size, width, { face: familyOf(font), cs });
    let lines = linesIn(maxWidth);
    // The narrowest lines, as many as there are, are about as long as each other.
    let width = maxWidth;
    let tooNarrow = Math.max(...words.map((word) => (word.br ? 0 : word.width)));
    while (lines.length > 1 && width - tooNarrow > size / 8) {
      const between = (tooNarrow + width) / 2;
      const tried = linesIn(between);
      if (tried.length > lines.length) tooNarrow = between;
      else [lines, width] = [tried, between];
    }
    const left = (this.bw - width) / 2;
    return lines.map((line) => ({ ...line, dx: line.dx + left }));
  }

  /** Words of a heading: only one that is wider than a line is hyphenated. */
  #centredLines(
    words: readonly LayoutWord[],
    size: number,
    width: number,
    spaces: Pick<BreakOptions, 'face' | 'cs'> = {},
  ): LayoutLine[] {
    const { M, hyphenator } = this;
    return breakLines(words, { width, align: 'center', hyphenateLong: hyphenator, size, M, ...spaces });
  }
}
