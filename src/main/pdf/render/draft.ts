import { setText } from '../../../shared/book/values.ts';
import type { Canvas } from './operations.ts';

/** Type sizes and baselines as parts of the page, of the text's size and of the margins. */
const WATERMARK = { size: 0.24, spacing: 0.08, below: 0.35, black: 10 };
const LINE = { size: 0.8, spacing: 3, black: 45, top: 0.25, below: 0.6, bottom: 0.15 };

/** A large light text across the page, from the lower left to the upper right. */
export function drawWatermark(canvas: Canvas): void {
  const { doc, texts, ink, run } = canvas;
  const { o, W, H } = run;
  if (o.draft.mode !== 'diagonal') return;
  const size = WATERMARK.size * Math.min(W, H);
  doc.save().rotate((-Math.atan2(H, W) * 180) / Math.PI, { origin: [W / 2, H / 2] });
  doc.fillColor(ink(WATERMARK.black));
  drawCentred(canvas, { size, cs: WATERMARK.spacing * size }, H / 2 + WATERMARK.below * size);
  texts.end();
  doc.restore();
}

/** A small line of text at the top or the bottom edge of the page. */
export function drawDraftLine(canvas: Canvas): void {
  const { doc, texts, ink, run } = canvas;
  const { mode } = run.o.draft;
  if (mode !== 'top' && mode !== 'bottom') return;
  const { H, top, bottom } = run.base;
  const { size } = run.result.L;
  texts.end();
  doc.save().fillColor(ink(LINE.black));
  const y = mode === 'top' ? LINE.top * top + LINE.below * size : H - LINE.bottom * bottom;
  drawCentred(canvas, { size: LINE.size * size, cs: LINE.spacing }, y);
  texts.end();
  doc.restore();
}

/** Draws the draft's words in the middle of the page's width. */
function drawCentred({ texts, run }: Canvas, { size, cs }: { size: number; cs: number }, y: number): void {
  const text = setText(run.o.draft.text, 'DRAFT');
  texts.draw({ font: 'B', size, text, cs }, (run.W - run.M.width('B', size, text, cs)) / 2, y);
}
