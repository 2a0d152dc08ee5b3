import type { Manifest } from '../../../shared/book/types.ts';
import { type MarginText, marginBaseline, pageFurniture } from '../../../shared/pdf/furniture.ts';
import type { LayoutRun } from '../layoutRun.ts';
import type { LayoutPage } from '../pages.ts';
import { shortened } from '../sections/contents.ts';
import type { SetText } from './text.ts';

/** A text of a running head or a page number, `x` from the text block's left edge. */
export interface PlacedText extends SetText {
  readonly x: number;
  readonly y: number;
}

/** Type sizes, as parts of the text's size. */
const SMALL = 0.85;
const SMALL_CAPS = 0.72;
const SMALL_CAPS_SPACING = 1.4;
/** The widest running head, as a part of the text block. */
const WIDEST_HEAD = 0.7;

/** The page number `label`, unless empty, and the running head of a page, as they are drawn. */
export function setFurniture(
  { o, M, H, base, result }: LayoutRun,
  m: Manifest,
  page: LayoutPage,
  isRecto: boolean,
  label: string,
): { number: PlacedText | undefined; head: PlacedText | undefined } {
  const { bw: width, size } = result.L;
  const widthOf = (set: SetText) => M.width(set.font, set.size, set.text, set.cs);
  const place = (text: SetText, { edge, side }: MarginText): PlacedText => {
    const free = width - widthOf(text);
    return { ...text, x: { left: 0, centre: free / 2, right: free }[side], y: marginBaseline(edge, { ...base, H }) };
  };

  const { number, head } = pageFurniture(o, m, page, isRecto, label);
  const setNumber = number && { font: 'R', size: SMALL * size, text: number.text };
  const style =
    o.running.style === 'smallcaps'
      ? { font: 'R', size: SMALL_CAPS * size, cs: SMALL_CAPS_SPACING }
      : { font: o.running.style === 'italic' ? 'I' : 'R', size: SMALL * size, cs: 0 };
  // Beside a number in the middle, less than half of the line is left.
  const isBeside = setNumber && head?.side !== 'centre';
  const widest = isBeside ? (width - widthOf(setNumber)) / 2 - size : WIDEST_HEAD * width;
  const fits = (text: string) => widthOf({ ...style, text }) <= widest;
  return {
    number: number && setNumber && place(setNumber, number),
    head: head && place({ ...style, text: shortened(head.text, fits) }, head),
  };
}
