import { normalizeCaptionStyle } from '../../../shared/book/captions.ts';
import { copyrightSize } from '../../../shared/book/pdfOptions/index.ts';
import type { CaptionStyle, PdfOptions, StickyNote } from '../../../shared/book/types.ts';
import { clamp, numberOr, positiveOr } from '../../../shared/book/values.ts';
import type { BookReferences } from '../../../shared/references/bookReferences.ts';
import type {
  DrawOp,
  FontKey,
  LayoutLine,
  LayoutPage,
  PageContext,
  PageGeometry,
  PageRole,
  PageSection,
} from '../pages.ts';
import { type Hyphenate, type Measurer, NOTE_SIZE, PT } from '../text/index.ts';

export interface LayoutOptions {
  M: Measurer;
  o: PdfOptions;
  geom: PageGeometry;
  /** The book's folder; pictures outside it are never read. */
  imageDir?: string | undefined;
  /** Pictures by their source that have turned out to be damaged: they take no room. */
  damaged?: ReadonlySet<string> | undefined;
  caption?: CaptionStyle | undefined;
  hyphenator?: Hyphenate | undefined;
  /** The family prefix and the wanted size of the copyright page's text. */
  copyright?: { face: '' | 'D' | 'K'; size: number } | undefined;
  /** Without them, the book prints without notes and citations. */
  refs?: BookReferences | null | undefined;
  /** The markers of notes that are numbered again on each page. */
  markerOf?: ((noteId: string) => string | undefined) | undefined;
}

/**
 * The pages of a layout and their baseline grid. Every line of body text takes one slot of the grid, so the lines of
 * facing pages stand level.
 *
 * A `Layout` is built in layers: each is a class in a file of its own and knows only the layers below it. This is the
 * ground.
 */
export class PageGrid {
  readonly M: Measurer;
  readonly o: PdfOptions;
  readonly g: PageGeometry;
  readonly caption: CaptionStyle;
  readonly imageDir: string | undefined;
  readonly damaged: ReadonlySet<string> | undefined;
  /** None where the book is set without hyphens. */
  readonly hyphenator: Hyphenate | undefined;
  readonly copyright: { face: '' | 'D' | 'K'; size: number };
  readonly refs: BookReferences | undefined;
  readonly markerOf: ((noteId: string) => string | undefined) | undefined;

  /** The body type size, and the line height: the pitch of the grid. */
  readonly size: number;
  readonly lh: number;
  /** The first-line indent of paragraphs. */
  readonly indent: number;
  /** The text block. */
  readonly bw: number;
  readonly bh: number;
  /** From the text block's top to its first baseline. */
  readonly firstBase: number;
  /** Line slots on a page. */
  readonly lpp: number;
  /** The type size and the line height of notes, which stand on no grid. */
  readonly fs: number;
  readonly flh: number;
  /** From the last text line's slot to the first note's baseline, at least. */
  readonly footGap: number;

  readonly pages: LayoutPage[] = [];
  /** The next free slot of the current page. */
  line: number;
  ctx: PageContext = { section: 'front', chapter: '', part: '' };
  /** The writer's comments on the block being placed; they go beside its first line. */
  pendingNotes: readonly StickyNote[] = [];

  constructor({ M, o, geom, imageDir, damaged, caption, hyphenator, copyright, refs, markerOf }: LayoutOptions) {
    this.M = M;
    this.o = o;
    this.g = geom;
    this.imageDir = imageDir;
    this.damaged = damaged;
    this.caption = caption ?? normalizeCaptionStyle(undefined);
    this.hyphenator = o.hyphenate ? hyphenator : undefined;
    this.copyright = copyright ?? { face: '', size: copyrightSize(o) };
    this.refs = refs ?? undefined;
    this.markerOf = markerOf;

    const leading = positiveOr(o.leading, 1.4);
    this.size = positiveOr(o.fontSize, 11.5);
    this.lh = this.size * leading;
    this.indent = numberOr(o.indent, 0) * PT;
    this.bw = geom.W - geom.inside - geom.outside;
    this.bh = geom.H - geom.top - geom.bottom;
    this.firstBase = 0.9 * this.size;
    this.lpp = Math.max(4, Math.floor((this.bh - this.firstBase - 0.25 * this.size) / this.lh) + 1);
    this.fs = Math.round(this.size * NOTE_SIZE * 10) / 10;
    this.flh = this.fs * clamp(leading, 1.15, 1.3);
    this.footGap = 1.1 * this.fs + 0.6 * this.size;
    // Without a page there is no room: the first text makes one.
    this.line = this.lpp;
  }

  /** The current page: always the last one. */
  get page(): LayoutPage {
    return this.pages.at(-1)!;
  }

  /** The baseline of a line slot, from the page's top. */
  baseline(slot: number): number {
    return this.g.top + this.firstBase + slot * this.lh;
  }

  /** Adds a page and makes it the current one. */
  _push(role: PageRole, section: PageSection = this.ctx.section): LayoutPage {
    const { chapter, part, partInfo, sub = '' } = this.ctx;
    const page: LayoutPage = { role, section, chapter, part, partInfo, sub, ops: [], text: '' };
    this.pages.push(page);
    this.line = 0;
    return page;
  }

  /** Whether a page is a text page with nothing on it. */
  emptyText(page: LayoutPage | undefined = this.page): boolean {
    return page?.role === 'text' && page.ops.length === 0 && !page.footLines;
  }

  /** Removes the empty page that text leaves when it fills the page before it exactly. */
  dropEmptyPage(): void {
    if (!this.emptyText()) return;
    this.pages.pop();
    this.line = this.lpp;
  }

  /** Draws a set line at a slot of the grid. */
  drawLine(line: LayoutLine, slot: number, xOffset = 0): void {
    const { page } = this;
    const y = this.baseline(slot);
    for (const note of this.pendingNotes) page.ops.push({ t: 'note', y, note });
    this.pendingNotes = [];
    if (line.text) page.text += line.hyphen ? line.text.slice(0, -1) : line.text + (line.noSpaceAfter ? '' : '\n');
    this.drawPieces(line, xOffset, y);
    if (line.refs) page.markers = [...(page.markers ?? []), ...line.refs];
  }

  /** Draws the pieces of a set line on a baseline, wherever it is. */
  drawPieces(line: LayoutLine, x: number, y: number, ops: DrawOp[] = this.page.ops): void {
    line.origin.x = x + line.dx;
    line.origin.y = y;
    for (const piece of line.pieces) ops.push(piece);
  }

  text(font: FontKey, size: number, text: string, x: number, y: number, cs = 0): void {
    this.page.ops.push({ t: 'text', font, size, text, x, y, cs });
  }

  /** Draws a text centred in the text block. */
  centered(font: FontKey, size: number, text: string, y: number, cs = 0): void {
    this.text(font, size, text, (this.bw - this.M.width(font, size, text, cs)) / 2, y, cs);
  }

  /** Three asterisks, one over two: few fonts have the character. */
  asterism(font: FontKey, size: number, y: number): void {
    const width = this.M.width(font, size, '*');
    const middle = this.bw / 2;
    this.text(font, size, '*', middle - width / 2, y - 0.22 * size);
    this.text(font, size, '*', middle - width - 0.03 * size, y + 0.2 * size);
    this.text(font, size, '*', middle + 0.03 * size, y + 0.2 * size);
  }
}
