import { setImmediate as nextTurn } from 'node:timers/promises';
import { borderInk, pictureBorder } from '../../../shared/book/pdfOptions/index.ts';
import type { Manifest } from '../../../shared/book/types.ts';
import { APP_NAME } from '../../../shared/brand.ts';
import { assignFolios } from '../../../shared/pdf/folios.ts';
import type { PdfBuildNotices } from '../../../shared/pdf/types.ts';
import type { BookReferences } from '../../../shared/references/bookReferences.ts';
import { addPage, type Ink, inkOf, newDocument } from '../conformance.ts';
import { type LayoutContext, type LayoutRun, registerBookFonts, runLayout } from '../layoutRun.ts';
import type { DrawOp, LayoutPage } from '../pages.ts';
import { type DecodePicture, type EncodeJpeg, type PreparedJpegs, picturePainter } from '../pictures/picturePainter.ts';
import { fillContents } from '../sections/contents.ts';
import { PT } from '../text/index.ts';
import { drawCover } from './cover.ts';
import { drawDraftLine, drawWatermark } from './draft.ts';
import { PdfFile } from './file.ts';
import { setFurniture } from './furniture.ts';
import { type Canvas, drawOps, type PageSide } from './operations.ts';
import { TextPainter } from './text.ts';

export interface PdfBuildOptions extends LayoutContext {
  /** Written into the file as the program that made it. */
  appName?: string;
  /** Without them, pictures that need preparing are missing, and JPEGs are stored without loss. */
  decodePicture?: DecodePicture;
  encodeJpeg?: EncodeJpeg;
}

/** A finished print PDF, with what its build met. */
export interface PdfBuildResult extends PdfBuildNotices {
  buffer: Uint8Array;
  /** The inside margin without the gutter, in inches like the gutter and their sum. */
  inside: number;
  /** The trim size in inches. */
  trim: { w: number; h: number };
}

/** Where the progress of drawing begins, and how much of the whole it is. */
const PROGRESS = { start: 0.72, share: 0.26 };
const PAGES_PER_TURN = 10;

/**
 * Makes the print PDF of a book. `texts` holds the chapters by id, `rawOpts` the book's saved PDF options. That a picture
 * is damaged shows when it is drawn: then the book is printed again without it, lest a gap is left over its caption.
 */
export async function buildPdf(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  rawOpts: unknown,
  options: PdfBuildOptions = {},
): Promise<PdfBuildResult> {
  const jpegs: PreparedJpegs = new Map();
  const { damaged, ...built } = await buildOnce(m, texts, rawOpts, options, jpegs);
  if (damaged.size === 0) return built;
  const onProgress: LayoutContext['onProgress'] = (fraction, stage) =>
    options.onProgress?.(Math.max(fraction, PROGRESS.start + PROGRESS.share), stage);
  const { damaged: _, ...whole } = await buildOnce(m, texts, rawOpts, { ...options, damaged, onProgress }, jpegs);
  return whole;
}

async function buildOnce(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  rawOpts: unknown,
  options: PdfBuildOptions,
  jpegs: PreparedJpegs,
): Promise<PdfBuildResult & { damaged: ReadonlySet<string> }> {
  const { coverPath, onProgress, refs, decodePicture, encodeJpeg } = options;
  const run = await runLayout(m, texts, rawOpts, options);
  const { result, o, M, W, H, base, gutterIn, insideIn } = run;
  const { L } = result;
  const { labels, show } = assignFolios(L.pages, o);
  fillContents(result, labels, o, M);

  onProgress?.(PROGRESS.start, 'render');
  const canvas = newCanvas(run, m, options, jpegs);
  const { doc } = canvas;
  const file = new PdfFile(doc);
  const inside = (insideIn + gutterIn) * PT;
  for (const [at, page] of L.pages.entries()) {
    // While one page waits for its pictures, those of the next are decoded.
    preparePictures(canvas, L.pages[at + 1]?.ops);
    addPage(doc, o, W, H);
    if (page.role === 'cover') {
      if (coverPath) await drawCover(canvas, coverPath, decodePicture, encodeJpeg);
      file.closePage();
      continue;
    }
    const isRecto = at % 2 === 0;
    await drawPage(canvas, page, { isRecto, left: isRecto ? inside : base.outside }, show[at] ? labels[at]! : '');
    file.closePage();
    if (at % PAGES_PER_TURN === 0) {
      onProgress?.(PROGRESS.start + (PROGRESS.share * at) / L.pages.length, 'render');
      await nextTurn();
    }
  }

  return {
    buffer: await file.finish(),
    pages: L.pages.length,
    gutter: gutterIn,
    inside: insideIn,
    insideTotal: insideIn + gutterIn,
    trim: run.trim,
    indexEntries: result.indexCount,
    missingImages: missingPictures(L, canvas),
    damaged: new Set([...canvas.missingImages].filter((src) => L.imageInfo.get(src))),
    missingChars: [...canvas.texts.missing],
    ...(run.missingFont !== undefined && { missingFont: run.missingFont }),
    notesIncluded: run.notesIncluded,
    copyrightFit: L.copyrightFit ?? null,
    picturesReduced: canvas.pictures.reduced.size,
    picturesRaised: canvas.pictures.raised.size,
    references: refs ? referenceCounts(L.pages, refs) : null,
  };
}

function newCanvas(
  run: LayoutRun,
  m: Manifest,
  { appName = APP_NAME, decodePicture, encodeJpeg }: PdfBuildOptions,
  jpegs: PreparedJpegs,
): Canvas {
  const { o } = run;
  const doc = newDocument(m, o, appName);
  registerBookFonts(doc, run);
  const ink = inkOf(o);
  const border = pictureBorder(o);
  return {
    doc,
    run,
    m,
    texts: new TextPainter(doc),
    ink,
    pictures: picturePainter(doc, o, decodePicture, encodeJpeg, jpegs),
    border: border ? { width: border.width, ink: borderInk(border.color, o.output, ink(100)) as Ink } : undefined,
    missingImages: new Set(),
  };
}

function preparePictures({ pictures }: Canvas, ops: readonly DrawOp[] = []): void {
  for (const op of ops) if (op.t === 'image') pictures.prepare(op);
}

async function drawPage(canvas: Canvas, page: LayoutPage, side: PageSide, label: string): Promise<void> {
  const { doc, texts, ink, run, m } = canvas;
  const black = ink(100);
  drawWatermark(canvas);
  doc.fillColor(black).strokeColor(black);
  await drawOps(canvas, page.ops, side);
  const { number, head } = setFurniture(run, m, page, side.isRecto, label);
  if (head) texts.drawWords(head, side.left + head.x, head.y);
  if (number) texts.draw(number, side.left + number.x, number.y);
  texts.end();
  drawDraftLine(canvas);
}

/** What the layout left out and what could not be drawn, in the order of first use. */
function missingPictures(L: LayoutRun['result']['L'], { missingImages }: Canvas): string[] {
  const missing = new Set([...missingImages, ...L.missingImages]);
  const cover = [...missingImages].filter((src) => !L.imageInfo.has(src));
  return [...cover, ...[...L.imageInfo.keys()].filter((src) => missing.has(src))];
}

/** How many notes and sources a book prints. A note that goes on over pages counts once. */
function referenceCounts(
  pages: readonly LayoutPage[],
  { back, list }: Pick<BookReferences, 'back' | 'list'>,
): { footnotes: number; endnotes: number; sources: number } {
  const sum = (counts: number[] = []) => counts.reduce((all, count) => all + count, 0);
  return {
    footnotes: sum(pages.map(({ foot = [] }) => foot.filter(({ first }) => first).length)),
    endnotes: sum(back?.groups.map(({ notes }) => notes.length)),
    sources: sum(list?.groups.map(({ entries }) => entries.length)),
  };
}
