import type { TextOp, WordPiece } from './pages.ts';

/** Where a line begins: `x` on its baseline `y`. At 0 until the line is drawn. */
export interface LineOrigin {
  x: number;
  y: number;
}

/**
 * A piece of a word on a line, and the operation that draws it. A novel has 200,000 of them at a time, so it holds
 * nothing that its word or its line knows. What it says is worked out when it is asked, so a spread copy is empty.
 */
export class LinePiece implements TextOp {
  #piece: WordPiece;
  readonly #line: LineOrigin;
  #offset: number;

  constructor(piece: WordPiece, line: LineOrigin, offset: number) {
    this.#piece = piece;
    this.#line = line;
    this.#offset = offset;
  }

  get t() {
    return 'text' as const;
  }
  get font() {
    return this.#piece.font;
  }
  get size() {
    return this.#piece.size;
  }
  get text() {
    return this.#piece.text;
  }
  set text(text) {
    this.#piece = { ...this.#piece, text };
  }
  get cs() {
    return this.#piece.cs ?? 0;
  }
  get ref() {
    return this.#piece.ref;
  }
  get label() {
    return this.#piece.label;
  }
  get width() {
    return this.#piece.w;
  }
  get level() {
    return this.#piece.level ?? 0;
  }
  get x() {
    return this.#line.x + this.#offset;
  }
  get y() {
    return this.#line.y - (this.#piece.rise ?? 0);
  }

  /** Puts it elsewhere on its line. */
  moveTo(offset: number): void {
    this.#offset = offset;
  }
}
