import type { Run } from '../../../shared/book/types.ts';
import type { BackNotes, SourceList } from '../../../shared/references/bookReferences.ts';
import { LinePiece } from '../linePiece.ts';
import type { LayoutLine, LayoutPage } from '../pages.ts';
import type { IndexGroup } from '../sections/indexRefs.ts';
import { breakLines, tokenize } from '../text/index.ts';
import { DisplayPages } from './displayPages.ts';

/** What rounding may do to a position on the page. */
const TOLERANCE = 0.01;
/** A note or entry of so many lines is never split, and a longer one leaves no single line on a page. */
const WHOLE_LINES = 3;
const LEAST_LINES = 2;

/**
 * The sections at the end of the book. The Notes section and the list of sources flow in the notes' smaller type from
 * the top of each page, off the text's grid; the index stands on it in two columns.
 */
export class BackMatterPages extends DisplayPages {
  /** The baseline of the next line of a flowing section. */
  flowY = 0;
  /** The first page of the last such section. */
  flowOpener: LayoutPage | undefined;

  #openSection(title: string): LayoutPage {
    this.ctx = { section: 'back', chapter: title, part: '' };
    this.opener({ title, recto: this.o.chapterStart === 'recto' });
    return this.page;
  }

  flowStart(title: string): void {
    this.flowOpener = this.#openSection(title);
    this.flowY = this.baseline(this.line);
  }

  flowNewPage(): void {
    this._push('text');
    this.flowY = this.#flowTop();
  }

  #flowTop(): number {
    return this.g.top + 0.9 * this.fs;
  }

  flowAtTop(): boolean {
    return this.flowY <= this.#flowTop() + TOLERANCE;
  }

  /** Whether n more lines fit on the page. */
  flowFits(n: number): boolean {
    return this.flowY + (n - 1) * this.flh <= this.baseline(this.lpp - 1) + TOLERANCE;
  }

  flowLine(line: LayoutLine, x = 0): void {
    this.drawPieces(line, x, this.flowY);
    this.flowY += this.flh;
  }

  /** Places a note or an entry; it is split only when it is long, with two lines at least on each page. */
  flowBlock(lines: readonly LayoutLine[], x = 0): void {
    let placed = 0;
    while (placed < lines.length) {
      const left = lines.length - placed;
      let fit = left;
      while (fit > 0 && !this.flowFits(fit)) fit -= 1;
      let count = fit;
      if (fit < left) {
        if (left <= WHOLE_LINES || fit < LEAST_LINES) count = 0;
        else if (left - fit < LEAST_LINES) count = left - LEAST_LINES;
      }
      if (count === 0) {
        if (!this.flowAtTop()) {
          this.flowNewPage();
          continue;
        }
        count = Math.max(1, fit);
      }
      for (const line of lines.slice(placed, placed + count)) this.flowLine(line, x);
      placed += count;
      if (placed < lines.length) this.flowNewPage();
    }
  }

  /** A chapter's or a part's heading over its notes or sources; two lines at least stand under it. */
  flowHeading(text: string): void {
    const { M, size } = this;
    const words = tokenize([{ text, i: true }], { size, M, face: 'D' });
    if (words.length === 0) return;
    const lines = breakLines(words, { width: this.bw, align: 'left', size, M, face: 'D' });
    if (!this.flowAtTop()) {
      this.flowY += 0.7 * this.flh;
      const end = this.flowY + lines.length * this.lh + this.flh;
      if (end > this.baseline(this.lpp - 1) + TOLERANCE) this.flowNewPage();
    }
    if (this.flowAtTop()) this.flowY = this.g.top + 0.9 * size;
    for (const line of lines) {
      this.drawPieces(line, 0, this.flowY);
      this.flowY += this.lh;
    }
  }

  notesSection({ title, data }: { title: string; data: BackNotes }): void {
    this.flowStart(title);
    for (const { heading, notes } of data.groups) {
      if (heading) this.flowHeading(heading);
      for (const id of notes) this.flowBlock(this.noteLines(id));
    }
    this.line = this.lpp;
  }

  sourcesSection({ title, data }: { title: string; data: SourceList }): void {
    const { M, fs: size } = this;
    this.flowStart(title);
    const labels = data.groups.flatMap(({ entries }) => entries.map(({ label }) => label));
    const column = data.numbered ? Math.max(0, ...labels.map((label) => M.width('R', size, label))) + 0.8 * size : 0;
    const hanging = data.numbered ? 0 : 2 * size;
    const indent = (line: number) => (line === 0 ? 0 : hanging);
    for (const { heading, entries } of data.groups) {
      if (heading) this.flowHeading(heading);
      for (const { label, runs } of entries) {
        const lines = breakLines(tokenize(runs, { size, M, urls: true }), {
          width: (line) => this.bw - column - indent(line),
          dx: indent,
          align: 'left',
          size,
          M,
        });
        const numbered = data.numbered ? withLabel(lines, label, size, -column) : lines;
        this.flowBlock(numbered, column);
      }
    }
    this.line = this.lpp;
  }

  /** The index, in two columns on the text's grid. */
  indexSection(groups: readonly IndexGroup[]): void {
    this.#openSection('Index').isIndex = true;
    const { M, size: s } = this;
    const size = 0.86 * s;
    const gap = 1.6 * s;
    const columnWidth = (this.bw - gap) / 2;
    const hanging = 1.1 * size;

    const linesOf = (runs: readonly Run[], indent: number): LayoutLine[] =>
      breakLines(tokenize(runs, { size, M }), {
        width: columnWidth - indent - hanging,
        dx: (line) => indent + (line === 0 ? 0 : hanging),
        align: 'left',
        size,
        M,
      });

    let top = this.line;
    let row = top;
    let left = 0;
    const nextColumn = () => {
      if (left === 0) {
        left = columnWidth + gap;
      } else {
        this._push('text').isIndex = true;
        left = 0;
        top = 0;
      }
      row = top;
    };

    for (const { letter, entries } of groups) {
      const lines = entries.flatMap(({ runs, subs }) => [
        ...linesOf(runs, 0),
        ...subs.flatMap((sub) => linesOf(sub.runs, hanging)),
      ]);
      if (lines.length === 0) continue;
      if (row > top) row += 1;
      if (this.lpp - row < 2) nextColumn();
      this.text('DB', s, letter, left, this.baseline(row), 0.5);
      row += 1;
      for (const line of lines) {
        if (row >= this.lpp) nextColumn();
        this.drawPieces(line, left, this.baseline(row));
        row += 1;
      }
    }
    this.line = this.lpp;
  }
}

/** The lines of an entry with its number before the first. */
const withLabel = ([first, ...others]: LayoutLine[], text: string, size: number, x: number): LayoutLine[] =>
  first
    ? [
        { ...first, pieces: [new LinePiece({ font: 'R', size, text, w: 0 }, first.origin, x), ...first.pieces] },
        ...others,
      ]
    : [];
