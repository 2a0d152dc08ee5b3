import {
  autoGutter,
  bindingFor,
  DEFAULT_PDF,
  estimatePages,
  minInsideFor,
  trimInches,
} from '../../../shared/book/pdfOptions/index.ts';
import type { Binding, PdfOptions } from '../../../shared/book/types.ts';
import { numberOr, positiveOr } from '../../../shared/book/values.ts';
import { formatCount } from '../../app/format.ts';

/** What the last preview of the whole book told. */
export interface LastBuild {
  pages: number;
  gutter: number;
}

export interface MarginFacts {
  w: number;
  h: number;
  top: number;
  bottom: number;
  outside: number;
  inside: number;
  gutter: number;
  binding: Binding;
  hasRoom: boolean;
  /** The distance of text lines in inches. */
  pitch: number;
  /** The holes of a punched binding by their height on the page, in inches. */
  holes: number[];
  /** In one line, what remains for the text. */
  summary: string;
}

/** Less than this is no room for text. */
const LEAST_TEXT = 0.5;
/** Of sums such as 0.7 + 0.1 */
const ROUNDING = 1e-6;

/** Inches as they are written: "4.025″". */
export const inches = (length: number): string => `${Math.round(length * 1000) / 1000}″`;

export function marginFacts(o: PdfOptions, words: number, chapters: number, lastBuild?: LastBuild | null): MarginFacts {
  const { w, h } = trimInches(o);
  const [top, bottom, outside, inside] = [o.marginTop, o.marginBottom, o.marginOutside, o.marginInside].map((margin) =>
    Math.max(0, numberOr(margin, 0)),
  ) as [number, number, number, number];
  const binding = bindingFor(o);
  const pages = lastBuild?.pages || estimatePages(o, words, chapters);
  const isAutomatic = o.gutterMode === 'auto';
  const gutter = isAutomatic ? autoGutter(pages, inside, binding) : Math.max(0, numberOr(o.gutter, 0));
  const text = { w: w - outside - inside - gutter, h: h - top - bottom };
  const hasRoom = text.w > LEAST_TEXT && text.h > LEAST_TEXT;
  const length = `${lastBuild?.pages ? '' : '≈'}${formatCount(pages)} pages`;
  const punched = binding !== 'perfect' && `${binding === 'ring' ? '3-ring' : 'spiral'} binding`;
  const automatic = isAutomatic ? `, automatic for ${punched || length}` : '';
  const needed = minInsideFor(o, pages);
  const isNarrow = !isAutomatic && inside + gutter < needed - ROUNDING;
  const needs = isNarrow ? ` · a ${punched || `binding of ${length}`} needs ${inches(needed)}` : '';
  return {
    ...{ w, h, top, bottom, outside, inside, gutter, binding, hasRoom },
    pitch: (positiveOr(o.fontSize, DEFAULT_PDF.fontSize) * positiveOr(o.leading, DEFAULT_PDF.leading)) / 72,
    holes: holesOf(binding, h),
    summary: hasRoom
      ? `Text block ${inches(text.w)} × ${inches(text.h)} · inside total ${inches(inside + gutter)} (inside ${inches(inside)} + gutter ${inches(gutter)}${automatic})${needs}`
      : 'The margins leave no room for text — reduce them.',
  };
}

const RING_REACH = 4.25;
const COIL_PITCH = 0.5;

function holesOf(binding: Binding, height: number): number[] {
  if (binding === 'ring') return [-RING_REACH, 0, RING_REACH].map((offset) => height / 2 + offset);
  if (binding !== 'spiral') return [];
  const count = Math.floor((height - COIL_PITCH) / COIL_PITCH) + 1;
  return Array.from({ length: count }, (_, at) => COIL_PITCH / 2 + at * COIL_PITCH);
}

/** Radius of a hole and its distance from the spine, in inches. */
export const HOLE = { ring: { r: 0.156, x: 0.375 }, spiral: { r: 0.08, x: 0.22 } } as const;
