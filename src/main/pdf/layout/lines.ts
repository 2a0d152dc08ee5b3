import type { Run } from '../../../shared/book/types.ts';
import type { LayoutLine, LayoutWord } from '../pages.ts';
import { type Align, breakLines, tokenize } from '../text/index.ts';
import { NotePages } from './footnotes.ts';

export interface LineOptions {
  /** The paragraph opens a passage: no first-line indent. */
  first?: boolean;
  align?: Align | undefined;
  /** The first-line indent, where it is not the book's. */
  indent?: number | undefined;
  width?: number | ((line: number) => number) | undefined;
  dx?: ((line: number) => number) | undefined;
}

export interface WordOptions {
  invertItalic?: boolean;
  /** How many words from the start are set in small capitals. */
  smallCaps?: number;
}

/**
 * How many of a paragraph's n lines still to place go on a page that has room for R of them. Neither its first line
 * stands alone at a page's foot (an orphan) nor its last one at a page's top (a widow). `start` says that the first
 * line is among them.
 */
export function takeLines(n: number, R: number, start: boolean, lpp: number): number {
  const k = Math.min(n, R);
  if (k === n) return k;
  const movesWhole = start && n <= lpp;
  if (k < 2 && movesWhole) return 0;
  if (n - k !== 1) return k;
  if (k - 1 >= (start ? 2 : 1)) return k - 1;
  return movesWhole ? 0 : k;
}

/** Sets text into lines and places them from the current slot on. */
export class LinePages extends NotePages {
  /** The words of body text. */
  paraWords(runs: readonly Run[], { invertItalic = false, smallCaps = 0 }: WordOptions = {}): LayoutWord[] {
    return tokenize(runs, { size: this.size, M: this.M, invertItalic, smallCapsWords: smallCaps });
  }

  /** Breaks words into lines as the book's text is set. */
  setLines(words: readonly LayoutWord[], { first, align, indent, width, dx }: LineOptions): LayoutLine[] {
    const { o } = this;
    return breakLines(words, {
      width: width ?? this.bw,
      dx,
      firstIndent: first ? 0 : (indent ?? this.indent),
      align: align ?? (o.justify ? 'justify' : 'left'),
      hyphenate: this.hyphenator,
      size: this.size,
      M: this.M,
    });
  }

  /**
   * Places set lines, each with the notes that it brings. The stanzas of a poem, which empty lines part, are kept as
   * paragraphs are. `simple` ignores widows and orphans: lines beside a picture were broken for the slots they stand at.
   */
  placeLines(lines: readonly LayoutLine[], xOffset = 0, { simple = false } = {}): void {
    let start = 0;
    for (const [at, { pieces }] of lines.entries()) {
      if (simple || pieces.length > 0) continue;
      this.#placeStanza(lines.slice(start, at), xOffset, simple);
      if (this.remaining() > 0 && this.line > 0) this.line += 1;
      start = at + 1;
    }
    this.#placeStanza(lines.slice(start), xOffset, simple);
  }

  #placeStanza(lines: readonly LayoutLine[], xOffset: number, simple: boolean): void {
    let placed = 0;
    while (placed < lines.length) {
      if (this.remaining() <= 0) this.continuePage();
      const left = lines.length - placed;
      let count = simple ? 1 : takeLines(left, this.fitCount(lines, placed), placed === 0, this.lpp);
      const isFresh = this.line === 0 && this.page.ops.length === 0;
      // A paragraph longer than a page begins with more than one line, too.
      if (!simple && count === 1 && placed === 0 && left > 1 && !isFresh) count = 0;
      // A page that cannot take even one line takes it anyway.
      if (count === 0 && isFresh) count = 1;
      if (count === 0) {
        this.continuePage();
        continue;
      }
      for (const line of lines.slice(placed, placed + count)) {
        this.addNotes(line, this.line);
        this.drawLine(line, this.line, xOffset);
        this.line += 1;
      }
      placed += count;
      if (!simple && placed < lines.length) this.continuePage();
    }
  }
}
