import { captionFace, captionTurn, type FigureBox, figureBox } from '../../../shared/book/images/index.ts';
import type { Figure } from '../../../shared/book/types.ts';
import { pathInside } from '../../pathInside.ts';
import type { FontKey, LayoutLine, LayoutPage } from '../pages.ts';
import { storedSize } from '../pictures/storedSize.ts';
import { breakLines, familyOf, inFace, SMALL_CAPS, tokenize } from '../text/index.ts';
import { LinePages } from './lines.ts';

/** A picture's file and its size in pixels, upright. */
export interface PictureInfo {
  readonly file: string;
  readonly w: number;
  readonly h: number;
}

/** A picture measured for a width, with its caption. */
export interface FigureMeasure {
  readonly box: FigureBox;
  readonly lines: readonly LayoutLine[];
  /** The width that the caption is set over. */
  readonly capW: number;
  /** The caption's height with the gap above it, its line height, and that gap. */
  readonly capH: number;
  readonly capLead: number;
  readonly gap: number;
  /** The slots that both take. */
  readonly slots: number;
  /** 1 when the picture's top points right, -1 when it points left; 0 for a caption under the picture. */
  readonly turn: 1 | -1 | 0;
  /** Picture and caption together. */
  readonly w: number;
  readonly h: number;
}

/** The picture that text runs beside. */
export interface FloatState {
  readonly page: LayoutPage;
  readonly startLine: number;
  /** The slot after its last. */
  readonly endLine: number;
  readonly side: 'left' | 'right';
  /** Its width with the gap to the text. */
  readonly w: number;
  /** The slot from which its caption stands beside the text, and that width there: a slender picture's is wider. */
  readonly captionLine: number;
  readonly captionW: number;
}

/** A picture with text beside it that waits for room. */
export interface PendingFigure {
  readonly fig: Figure;
  readonly info: PictureInfo;
  readonly m: FigureMeasure;
  readonly side: 'left' | 'right';
}

/** The widest picture, in percent of the text, that text still runs beside. */
const WIDEST_FLOAT = 75;

/** A picture that is made smaller to fit may get more lines of caption; it is measured again, at most so often. */
const ROUNDS = 4;
/** What rounding may do to a height. */
const TOLERANCE = 0.01;

/** A picture with a turned caption that gets a page of its own. */
const isPlate = (fig: Figure): boolean => fig.turnCaption === 'page' && captionTurn(fig) !== 0;
const hasTextBeside = ({ wrap, width }: Figure): boolean => wrap !== 'none' && width <= WIDEST_FLOAT;

/** Pictures: centred between paragraphs, beside the text, or on a page of their own. */
export class FigurePages extends LinePages {
  float: FloatState | undefined;
  pendingFloat: PendingFigure | undefined;
  floatQueue: PendingFigure[] = [];
  readonly imageInfo = new Map<string, PictureInfo | undefined>();
  readonly missingImages: string[] = [];

  /** Places a picture at the current position. */
  figure(fig: Figure): void {
    const info = this.image(fig.src);
    if (!info) return;
    if (isPlate(fig)) {
      this.plateFigure(fig, info);
      return;
    }
    // The text that stands beside a picture passes it before the next one that it is to stand beside.
    if (!hasTextBeside(fig) || !this.activeFloat()) this.clearFloat();
    this.placePendingFloat();
    const m = this.measureFigure(fig, info, this.#widthOf(fig));
    if (!hasTextBeside(fig)) {
      this.clearFloat();
      this.#centredFigure(fig, info, m);
      return;
    }
    const pend: PendingFigure = { fig, info, m, side: fig.wrap === 'right' ? 'right' : 'left' };
    if (this.pendingFloat) this.queueFloat(pend);
    else if (this.activeFloat() || this.line + m.slots > this.bottom()) this.pendingFloat = pend;
    else this.startFloat(pend);
  }

  /**
   * Whether a picture fits on a page between two slots; nothing for one that cannot be used and for one that waits while
   * the text after it goes on.
   */
  figureFits(fig: Figure, from: number, to: number): boolean | undefined {
    const info = this.image(fig.src);
    if (!info) return undefined;
    if (isPlate(fig)) return true;
    const space = from === 0 || hasTextBeside(fig) ? 0 : 1;
    const fits = from + space + this.measureFigure(fig, info, this.#widthOf(fig)).slots <= to;
    return fits || !hasTextBeside(fig) ? fits : undefined;
  }

  #widthOf(fig: Figure): number {
    return (fig.width / 100) * this.bw;
  }

  #centredFigure(fig: Figure, info: PictureInfo, m: FigureMeasure): void {
    const space = this.line === 0 ? 0 : 1;
    if (this.line + space + m.slots > this.bottom()) {
      this.continuePage();
      // Notes going on from the page before may have taken the room.
      if (m.slots > this.bottom()) {
        this.flushNotes();
        this.continuePage();
      }
    } else {
      this.line += space;
    }
    this.drawFigure(fig, info, m, this.line, (this.bw - m.w) / 2);
    this.line += m.slots;
    if (this.line < this.bottom()) this.line += 1;
    if (this.remaining() <= 0) this.continuePage();
  }

  /** A picture's file and size, or nothing when it cannot be used; it is then reported as missing. */
  image(src: string): PictureInfo | undefined {
    if (!this.imageInfo.has(src)) {
      const info = this.#readPicture(src);
      if (!info) this.missingImages.push(src);
      this.imageInfo.set(src, info);
    }
    return this.imageInfo.get(src);
  }

  #readPicture(src: string): PictureInfo | undefined {
    const file = this.imageDir && !this.damaged?.has(src) && pathInside(this.imageDir, src);
    const size = file ? storedSize(file) : undefined;
    if (!file || (size?.type !== 'png' && size?.type !== 'jpeg')) return undefined;
    const { width, height, isTurned } = size;
    return isTurned ? { file, w: height, h: width } : { file, w: width, h: height };
  }

  captionFont(): FontKey {
    const { font, style } = this.caption;
    const prefix = font === 'body' ? '' : font === 'display' ? 'D' : 'C';
    return prefix + captionFace(style);
  }

  captionLines(text: string, width: number): LayoutLine[] {
    if (!text) return [];
    const { M } = this;
    const { size, style, align } = this.caption;
    const font = this.captionFont();
    const isSmallCaps = style === 'smallcaps';
    const words = tokenize([{ text }], { size, M, smallCapsWords: isSmallCaps ? Number.POSITIVE_INFINITY : 0 });
    return breakLines(
      words.map((word) => inFace(word, font, M)),
      { width, align, size, M, face: familyOf(font), cs: isSmallCaps ? SMALL_CAPS.spacing : 0 },
    );
  }

  /** Measures a picture for a width; a `plate` may fill the page. */
  measureFigure(fig: Figure, info: PictureInfo, maxW: number, { plate = false } = {}): FigureMeasure {
    const turn = captionTurn(fig);
    const turned = turn !== 0 && this.#measureTurned(fig, info, maxW, turn, plate ? this.bh : this.bh - this.lh);
    // A long caption along a short side would take more than the page: it stands under the picture after all.
    return turned && turned.w < this.bw + 1 ? turned : this.#measureUpright(fig, info, maxW);
  }

  /** A picture with its caption along its side, whose length changes with the width that the caption leaves. */
  #measureTurned(fig: Figure, info: PictureInfo, maxW: number, turn: 1 | -1, maxH: number): FigureMeasure {
    let box = figureBox(maxW, info.w, info.h, fig.rotate);
    let lines = this.captionLines(fig.caption, box.boxH);
    for (let round = 0; round < ROUNDS; round++) {
      const fit = Math.min(1, (this.bw - this.#captionHeight(lines)) / box.boxW, maxH / box.boxH);
      if (fit > 0.999) break;
      box = figureBox(Math.max(this.#leastWidth, box.boxW * fit), info.w, info.h, fig.rotate);
      lines = this.captionLines(fig.caption, box.boxH);
    }
    const { boxW, boxH } = box;
    const w = boxW + this.#captionHeight(lines);
    return this.#measured({ box, lines, capW: boxH, turn, w, h: boxH });
  }

  #measureUpright(fig: Figure, info: PictureInfo, maxW: number): FigureMeasure {
    let box = figureBox(maxW, info.w, info.h, fig.rotate);
    let capW = box.boxW;
    let lines = this.captionLines(fig.caption, capW);
    for (let round = 0; round < ROUNDS; round++) {
      const room = this.bh - this.lh - this.#captionHeight(lines);
      if (box.boxH < room + TOLERANCE) break;
      const width = Math.max(this.#leastWidth, (box.boxW * room) / box.boxH);
      box = figureBox(width, info.w, info.h, fig.rotate);
      // A caption may be wider than so slender a picture, but no wider than its words.
      lines = this.captionLines(fig.caption, Math.max(box.boxW, this.bw / 2));
      capW = Math.max(box.boxW, ...lines.map((line) => line.width));
      lines = this.captionLines(fig.caption, capW);
    }
    const h = box.boxH + this.#captionHeight(lines);
    return this.#measured({ box, lines, capW, turn: 0, w: box.boxW, h });
  }

  #measured(figure: Pick<FigureMeasure, 'box' | 'lines' | 'capW' | 'turn' | 'w' | 'h'>): FigureMeasure {
    // A picture as tall as the page takes the whole page.
    const slots = Math.min(this.lpp, Math.ceil((figure.h + 0.4 * this.size) / this.lh));
    return { ...figure, slots, capH: this.#captionHeight(figure.lines), capLead: this.#captionLead, gap: this.#gap };
  }

  /** The least width of a picture that is made smaller to fit. */
  get #leastWidth(): number {
    return 3 * this.size;
  }

  get #gap(): number {
    return 0.5 * this.size;
  }

  get #captionLead(): number {
    return 1.3 * this.caption.size;
  }

  #captionHeight({ length }: readonly LayoutLine[]): number {
    return length === 0 ? 0 : this.#gap + (length - 1) * this.#captionLead + this.caption.size;
  }

  /** Draws a measured picture in the middle of its slots, its left edge at x. */
  drawFigure(fig: Figure, info: PictureInfo, m: FigureMeasure, line: number, x: number): void {
    this.#drawAt(fig, info, m, x, this.g.top + line * this.lh + this.#spaceAbove(m));
  }

  #spaceAbove({ slots, h }: FigureMeasure): number {
    return Math.max(0, (slots * this.lh - h) / 2);
  }

  #drawAt(fig: Figure, info: PictureInfo, m: FigureMeasure, x: number, y: number): void {
    if (m.turn !== 0) {
      this.drawTurnedFigure(fig, info, m, x, y);
      return;
    }
    this.#drawPicture(fig, info, m.box, x, y);
    // A caption wider than its picture is centred on it, inside the text block.
    const left = Math.max(0, Math.min(this.bw - m.capW, x + (m.box.boxW - m.capW) / 2));
    let baseline = y + m.box.boxH + m.gap + 0.8 * this.caption.size;
    for (const one of m.lines) {
      this.drawPieces(one, left, baseline);
      baseline += m.capLead;
    }
  }

  #drawPicture({ src, rotate, flipH, flipV }: Figure, { file }: PictureInfo, box: FigureBox, x: number, y: number) {
    this.page.ops.push({ t: 'image', file, src, x, y, ...box, rotate, flipH, flipV });
  }

  /** Draws a picture whose caption turns with it: set upright about the middle of its band, then turned. */
  drawTurnedFigure(fig: Figure, info: PictureInfo, m: FigureMeasure, x: number, y: number): void {
    const { boxW, boxH } = m.box;
    const onLeft = m.turn === 1;
    this.#drawPicture(fig, info, m.box, onLeft ? x + m.capH : x, y);
    const ox = (onLeft ? x : x + boxW) + m.capH / 2;
    const oy = y + boxH / 2;
    let baseline = oy - m.capH / 2 + m.gap + 0.8 * this.caption.size;
    for (const { pieces } of m.lines) {
      for (const { font, size, text, cs, x: at } of pieces) {
        const turned = { rot: 90 * m.turn, ox, oy };
        this.page.ops.push({ t: 'text', font, size, text, cs, x: ox - boxH / 2 + at, y: baseline, ...turned });
      }
      baseline += m.capLead;
    }
  }

  /** Places a picture with a turned caption on a page of its own. */
  plateFigure(fig: Figure, info: PictureInfo): void {
    this.finishFigures();
    this.flushNotes();
    if (!this.emptyText()) this.continuePage();
    const m = this.measureFigure(fig, info, this.#widthOf(fig), { plate: true });
    const y = this.g.top + Math.max(0, (this.bh - m.h) / 2);
    this.#drawAt(fig, info, m, (this.bw - m.w) / 2, y);
    this.continuePage();
  }

  queueFloat(pend: PendingFigure): void {
    this.floatQueue.push(pend);
  }

  /** Draws a picture at the current slot; the text after it is set beside it. */
  startFloat({ fig, info, m, side }: PendingFigure): void {
    const { page, line } = this;
    this.drawFigure(fig, info, m, line, side === 'left' ? 0 : this.bw - m.w);
    const gap = 1.1 * this.size;
    this.float = {
      page,
      startLine: line,
      endLine: line + m.slots,
      side,
      w: m.w + gap,
      captionLine: line + Math.floor((this.#spaceAbove(m) + m.box.boxH + m.gap) / this.lh),
      captionW: Math.max(m.w, m.turn === 0 ? m.capW : 0) + gap,
    };
    page.floor = Math.max(page.floor ?? 0, this.float.endLine);
  }

  /** The picture that text at the current slot runs beside. */
  activeFloat(): FloatState | undefined {
    const { float } = this;
    return float && float.page === this.page && float.endLine > this.line ? float : undefined;
  }

  /** Starts the picture that waits for room, when there is room now; `force` makes room for all that wait. */
  placePendingFloat({ force = false } = {}): void {
    while (this.pendingFloat && !this.activeFloat()) {
      if (this.remaining() <= 0) this.continuePage();
      if (this.line + this.pendingFloat.m.slots > this.bottom()) {
        if (!force) return;
        // A picture that fits on no page is placed on an empty one.
        const isFresh = this.line === 0 && !this.page.footLines;
        if (!isFresh) {
          if (this.line === 0) this.flushNotes();
          this.continuePage();
          continue;
        }
      }
      this.startFloat(this.pendingFloat);
      this.pendingFloat = this.floatQueue.shift();
      if (!force) return;
      this.clearFloat();
    }
  }

  /** Lets the text go on below the picture that it ran beside. */
  clearFloat(): void {
    const active = this.activeFloat();
    if (active) this.line = active.endLine;
    this.float = undefined;
    if (this.remaining() <= 0) this.continuePage();
  }

  /** Places every picture that waits, and ends the text beside the last. */
  finishFigures(): void {
    if (this.pendingFloat) {
      this.clearFloat();
      this.placePendingFloat({ force: true });
    }
    this.clearFloat();
    this.floatQueue = [];
  }
}
