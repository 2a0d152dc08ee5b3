import type { Binding, PdfOptions } from '../types.ts';
import { numberOr, positiveOr } from '../values.ts';
import { BINDING_TRIMS, TRIM_SIZES } from './choices.ts';
import { DEFAULT_PDF } from './defaults.ts';

/** The page size in inches. */
export function trimInches({ trim, customW, customH }: PdfOptions): { w: number; h: number } {
  const { w, h } = trim === 'custom' ? { w: customW, h: customH } : (TRIM_SIZES.find(({ id }) => id === trim) ?? {});
  return { w: positiveOr(w, DEFAULT_PDF.customW), h: positiveOr(h, DEFAULT_PDF.customH) };
}

/** The binding in effect: only some trims can be punched. */
export const bindingFor = ({ trim, binding }: PdfOptions): Binding =>
  BINDING_TRIMS.includes(trim) && (binding === 'spiral' || binding === 'ring') ? binding : 'perfect';

/**
 * What the holes of a punched binding need: `total` is the least inside margin with its gutter, `gutter` the least
 * gutter. Coil holes sit about 1/4 in from the edge; 3-ring holes of 5/16 in are centred about 3/8 in from it.
 */
const PUNCHED: Record<Exclude<Binding, 'perfect'>, { total: number; gutter: number }> = {
  spiral: { total: 0.75, gutter: 0.25 },
  ring: { total: 1, gutter: 0.5 },
};

/** Perfect bound books curve more into the spine the thicker they are: the usual guidance of print-on-demand. */
const SPINE_BANDS = [
  { upTo: 150, total: 0.375, gutter: 0.125 },
  { upTo: 300, total: 0.5, gutter: 0.25 },
  { upTo: 500, total: 0.625, gutter: 0.375 },
  { upTo: 700, total: 0.75, gutter: 0.5 },
];
const THICKEST = { total: 0.875, gutter: 0.625 };
const spineBand = (pages: number): { total: number; gutter: number } =>
  SPINE_BANDS.find(({ upTo }) => pages <= upTo) ?? THICKEST;

/** The least inside margin, with its gutter, that the binding of so many pages needs. */
export function minInsideFor(options: PdfOptions, pages: number): number {
  const binding = bindingFor(options);
  return (binding === 'perfect' ? spineBand(pages) : PUNCHED[binding]).total;
}

/** The space to add at the spine on top of the inside margin, to a thousandth of an inch. */
export function autoGutter(
  pages: number,
  inside: number = DEFAULT_PDF.marginInside,
  binding: Binding = 'perfect',
): number {
  const { total, gutter } = binding === 'perfect' ? spineBand(pages) : PUNCHED[binding];
  return Math.round(Math.max(gutter, total - inside) * 1000) / 1000;
}

/** The gutter that a book of so many pages gets. */
export const gutterFor = (options: PdfOptions, pages: number): number =>
  options.gutterMode === 'auto'
    ? autoGutter(pages, numberOr(options.marginInside, 0), bindingFor(options))
    : Math.max(0, numberOr(options.gutter, 0));

/** The gutter that a rough estimate assumes while the page count is what it looks for. */
function assumedGutter(options: PdfOptions): number {
  if (options.gutterMode !== 'auto') return numberOr(options.gutter, 0);
  const binding = bindingFor(options);
  return binding === 'perfect' ? 0.375 : autoGutter(0, numberOr(options.marginInside, 0), binding);
}

const POINTS_PER_INCH = 72;

/** A rough page count from the words, before anything is laid out. */
export function estimatePages(options: PdfOptions, words: number, chapters = 1): number {
  const { w, h } = trimInches(options);
  const margin = (key: 'marginInside' | 'marginOutside' | 'marginTop' | 'marginBottom'): number =>
    numberOr(options[key], 0);
  const width = (w - margin('marginInside') - assumedGutter(options) - margin('marginOutside')) * POINTS_PER_INCH;
  const height = (h - margin('marginTop') - margin('marginBottom')) * POINTS_PER_INCH;
  const size = positiveOr(options.fontSize, DEFAULT_PDF.fontSize);
  const leading = positiveOr(options.leading, DEFAULT_PDF.leading);
  // An average letter is 0.47 of the type size wide, an average word 6.1 characters long with its space.
  const lineLength = Math.max(10, width / (size * 0.47));
  const lines = Math.max(5, Math.floor(height / (size * leading)));
  const wordsPerPage = (lineLength * lines) / 6.1;
  return Math.max(1, Math.round(words / wordsPerPage + chapters * 0.6 + 6));
}
