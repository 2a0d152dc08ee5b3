import { isPdfX } from '../../../shared/book/pdfOptions/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { oneLine, shorten, textOf } from '../../../shared/book/values.ts';
import type { Ink } from '../conformance.ts';
import type { LayoutRun } from '../layoutRun.ts';
import type { BannerOp, CommentOp, DrawOp, ImageOp, PageComment, RuleOp, TextOp } from '../pages.ts';
import type { PicturePainter } from '../pictures/picturePainter.ts';
import { drawLogo } from './logo.ts';
import type { TextPainter } from './text.ts';

/** A document that a laid-out book is drawn into. */
export interface Canvas {
  readonly doc: PDFKit.PDFDocument;
  readonly run: LayoutRun;
  readonly m: Manifest;
  readonly texts: TextPainter;
  readonly ink: (k: number) => Ink;
  readonly pictures: PicturePainter;
  /** The line around pictures. */
  readonly border: { width: number; ink: Ink } | undefined;
  /** The pictures that could not be drawn, by their path in the chapter. */
  readonly missingImages: Set<string>;
}

/** A page's side, and the left edge of its text block. */
export interface PageSide {
  readonly isRecto: boolean;
  readonly left: number;
}

/** Draws the operations of a page onto the current one. */
export async function drawOps(canvas: Canvas, ops: readonly DrawOp[], side: PageSide): Promise<void> {
  // In an async function, an iterator would make an object for each of a book's 200,000 words.
  for (let at = 0; at < ops.length; at++) {
    const op = ops[at]!;
    if (op.t === 'image') await drawPicture(canvas, op, side);
    else drawOp(canvas, op, side);
  }
}

function drawOp(canvas: Canvas, op: Exclude<DrawOp, ImageOp>, side: PageSide): void {
  if (op.t === 'text') {
    drawText(canvas, op, side);
    return;
  }
  canvas.texts.end();
  if (op.t === 'rule') drawRule(canvas, op, side);
  else if (op.t === 'note') drawComment(canvas, op, side);
  else drawBanner(canvas, op, side);
}

function drawText({ doc, texts }: Canvas, op: TextOp, { left }: PageSide): void {
  if (!op.rot) {
    texts.drawWords(op, left + op.x, op.y);
    return;
  }
  texts.end();
  doc.save().rotate(op.rot, { origin: [left + (op.ox ?? 0), op.oy ?? 0] });
  texts.drawWords(op, left + op.x, op.y);
  texts.end();
  doc.restore();
}

const drawRule = ({ doc }: Canvas, { x1, x2, y, w = 0.6 }: RuleOp, { left }: PageSide): void => {
  doc
    .lineWidth(w)
    .moveTo(left + x1, y)
    .lineTo(left + x2, y)
    .stroke();
};

async function drawPicture(canvas: Canvas, op: ImageOp, { left }: PageSide): Promise<void> {
  const { doc, border, pictures, missingImages } = canvas;
  const { w, h, boxW, boxH, rotate, flipH, flipV } = op;
  canvas.texts.end();
  doc.save();
  doc.translate(left + op.x + boxW / 2, op.y + boxH / 2);
  doc.scale(flipH ? -1 : 1, flipV ? -1 : 1).rotate(rotate);
  try {
    await pictures.paint(op, -w / 2, -h / 2);
    if (border) {
      const line = Math.min(border.width, w / 2, h / 2);
      doc.lineWidth(line).strokeColor(border.ink);
      doc.rect((line - w) / 2, (line - h) / 2, w - line, h - line).stroke();
    }
  } catch {
    missingImages.add(op.src);
  }
  doc.restore();
}

/** The side of a comment's icon, how far its top is above the line's baseline, and how far off the text it stands. */
const COMMENT = { size: 12, above: 11, gap: 14 };
const COMMENT_COLOURS = new Map([
  ['yellow', [255, 214, 10]],
  ['blue', [74, 144, 217]],
  ['green', [76, 159, 56]],
  ['pink', [214, 96, 154]],
]);
const LONGEST_QUOTE = 120;

function drawComment({ doc, run, m }: Canvas, { y, note }: CommentOp, { isRecto, left }: PageSide) {
  const gap = Math.min(COMMENT.gap, 0.25 * run.base.outside);
  const x = isRecto ? left + run.result.L.bw + gap : Math.max(2, left - gap - COMMENT.size);
  const color = COMMENT_COLOURS.get(textOf(note.color)) ?? COMMENT_COLOURS.get('yellow');
  // The PDF writer takes an author, and channels as a colour, without saying so in its types.
  const options = { color, T: new String(textOf(m.author) || 'Author') } as object;
  doc.note(x, y - COMMENT.above, COMMENT.size, COMMENT.size, commentText(note), options);
}

function commentText({ text, quote }: PageComment): string {
  const passage = oneLine(quote);
  if (!passage) return textOf(text);
  const shown = shorten(passage, LONGEST_QUOTE, LONGEST_QUOTE - 2);
  return `${textOf(text)}\n\n— on “${shown}”`;
}

/** The middle of the small letters above the baseline, as a part of the type size. */
const LETTER_MIDDLE = 0.33;

function drawBanner({ doc, texts, run, ink }: Canvas, op: BannerOp, { left }: PageSide): void {
  const top = op.y - LETTER_MIDDLE * op.size - op.logo / 2;
  drawLogo(doc, left + op.x, top, op.logo, ink);
  texts.draw({ font: 'R', size: op.size, text: op.text }, left + op.tx, op.y);
  texts.end();
  if (!isPdfX(run.o)) doc.link(left + op.x, top, op.w, op.logo, op.url);
}
