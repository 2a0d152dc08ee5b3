import type { Manifest, PdfOptions } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import { runningText } from '../folios.ts';
import type { LayoutRun } from '../layoutRun.ts';
import type { LayoutPage } from '../pages.ts';
import { shortened } from '../sections/contents.ts';
import type { SetText } from './text.ts';

/** A text of a running head or a page number, `x` from the text block's left edge. */
export interface PlacedText extends SetText {
  readonly x: number;
  readonly y: number;
}

export interface PageFurniture {
  readonly number: PlacedText | undefined;
  readonly head: PlacedText | undefined;
}

/** How far from the edge the baselines stand, as parts of the margins. */
const HEADER = 0.55;
const FOOTER = 0.45;
/** Type sizes, as parts of the text's size. */
const SMALL = 0.85;
const SMALL_CAPS = 0.72;
const SMALL_CAPS_SPACING = 1.4;
/** The widest running head, as a part of the text block. */
const WIDEST_HEAD = 0.7;

/** What stands in the margins of a page besides its text: the page number `label`, unless empty, and a running head. */
export function pageFurniture(
  { o, M, H, base, result }: LayoutRun,
  m: Manifest,
  page: LayoutPage,
  isRecto: boolean,
  label: string,
): PageFurniture {
  const { bw: width, size } = result.L;
  const header = HEADER * base.top;
  const footer = H - FOOTER * base.bottom;
  const place = (text: SetText, y: number, where: 'left' | 'centre' | 'right'): PlacedText => {
    const free = width - M.width(text.font, text.size, text.text, text.cs);
    return { ...text, x: { left: 0, centre: free / 2, right: free }[where], y };
  };

  const position = textOf(o.folio.position);
  const isOnTop = position.startsWith('top');
  const goesToFoot = isOnTop && (page.role === 'opener' || page.role === 'toc');
  const isOutside = position.endsWith('outside') && !goesToFoot;
  const numberY = isOnTop && !goesToFoot ? header : footer;
  const number: SetText | undefined = label ? { font: 'R', size: SMALL * size, text: label } : undefined;

  const head = hasRunningHead(page, o) ? runningHead(o, m, page, isRecto, size, M.language) : undefined;
  const headY = o.running.position === 'bottom' ? footer : header;
  const isCrowded = number && !isOutside && Math.abs(headY - numberY) < 1;
  // A number in the middle leaves less than half of the line.
  const widest = isCrowded ? (width - M.width(number.font, number.size, number.text)) / 2 - size : WIDEST_HEAD * width;
  const fits = (text: string) => M.width(head!.font, head!.size, text, head!.cs) <= widest;
  return {
    number: number && place(number, numberY, isOutside ? (isRecto ? 'right' : 'left') : 'centre'),
    head:
      head &&
      place({ ...head, text: shortened(head.text, fits) }, headY, isCrowded ? (isRecto ? 'left' : 'right') : 'centre'),
  };
}

const hasRunningHead = ({ role, section }: LayoutPage, { running }: PdfOptions): boolean =>
  role === 'text' &&
  running.position !== 'none' &&
  (section === 'body' || (section === 'front' && running.inFront) || (section === 'back' && running.inBack));

function runningHead(
  { running }: PdfOptions,
  m: Manifest,
  page: LayoutPage,
  isRecto: boolean,
  size: number,
  language: string,
) {
  const [kind, custom] = isRecto ? [running.recto, running.rectoCustom] : [running.verso, running.versoCustom];
  const text = runningText(kind, custom, m, page, running);
  if (!text) return undefined;
  return running.style === 'smallcaps'
    ? { font: 'R', size: SMALL_CAPS * size, text: text.toLocaleUpperCase(language), cs: SMALL_CAPS_SPACING }
    : { font: running.style === 'italic' ? 'I' : 'R', size: SMALL * size, text, cs: 0 };
}
