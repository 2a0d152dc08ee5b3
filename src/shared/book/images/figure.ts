import type { Figure } from '../types.ts';
import { clamp, numberOr, oneLine, textOf, toNumber } from '../values.ts';

export const WRAPS = ['none', 'left', 'right'] as const;
const CAPTION_TURNS = ['none', 'flow', 'page'] as const;

export const figureDefaults = (): Figure => ({
  src: '',
  caption: '',
  wrap: 'none',
  width: 60,
  rotate: 0,
  flipH: false,
  flipV: false,
  turnCaption: 'none',
});

/** What is given of a picture, from any source: `normalizeFigure` brings each field to its rule. */
export type FigureInput = { [field in keyof Figure]?: unknown };

/** A whole picture record: what is missing or out of range gives way to the defaults, other keys stay. */
export function normalizeFigure(given: FigureInput): Figure {
  const defaults = figureDefaults();
  return {
    ...defaults,
    ...given,
    src: textOf(given.src),
    caption: oneLine(given.caption),
    wrap: WRAPS.find((wrap) => wrap === given.wrap) ?? defaults.wrap,
    width: Math.round(clamp(numberOr(given.width, 0) || defaults.width, 10, 100)),
    rotate: normalizeTurn(given.rotate),
    flipH: Boolean(given.flipH),
    flipV: Boolean(given.flipV),
    turnCaption: CAPTION_TURNS.find((turn) => turn === given.turnCaption) ?? defaults.turnCaption,
  };
}

/** Whole degrees in -179 to 180. */
function normalizeTurn(value: unknown): number {
  const turn = Math.round(numberOr(value, 0)) % 360;
  if (turn > 180) return turn - 360;
  // Adding 0 turns -0 into 0.
  return turn <= -180 ? turn + 360 : turn + 0;
}

/** The layout options in an image's title. Each pair sets its field as written; other text is ignored. */
export function parseFigureTitle(title: string | undefined): FigureInput {
  const options: FigureInput = {};
  for (const [, key, value = ''] of (title ?? '').matchAll(/\b(\w+)=(\S+)/g)) {
    if (key === 'wrap') options.wrap = value;
    else if (key === 'width' || key === 'rotate') options[key] = leadingNumber(value);
    else if (key === 'turncaption') options.turnCaption = value;
    else if (key === 'flip') {
      options.flipH = value.includes('h');
      options.flipV = value.includes('v');
    }
  }
  return options;
}

const leadingNumber = (text: string): number => toNumber(/^[+-]?(?:\d+\.?\d*|\.\d+)/.exec(text)?.[0]);

/** The options text in which a picture's layout is stored. */
export function figureTitle({ wrap, width, rotate, flipH, flipV, turnCaption }: Figure): string {
  const parts = [`wrap=${wrap}`, `width=${width}`];
  if (rotate) parts.push(`rotate=${rotate}`);
  if (flipH || flipV) parts.push(`flip=${flipH ? 'h' : ''}${flipV ? 'v' : ''}`);
  if (turnCaption !== 'none') parts.push(`turncaption=${turnCaption}`);
  return parts.join(' ');
}

/** A picture as the one line of its paragraph. */
export const figureToMd = (given: FigureInput): string => pictureLine(given, addressToMd(textOf(given.src)));

/** The same with another address, which is to be safe in a link. */
export function pictureLine(given: FigureInput, address: string): string {
  const figure = normalizeFigure(given);
  const caption = figure.caption.replace(/[\\[\]`*_~<]|&(?=#?\w+;)/g, '\\$&');
  return `![${caption}](${address} "${figureTitle(figure)}")`;
}

/** The start of an escape that reading an address resolves: any but those of the reserved signs. */
const RESOLVED_ESCAPE = /%(?!2[346BCF]|3[ABDF]|40)(?=[\da-f]{2})/gi;

/** Besides blanks and parentheses, what a reader would resolve or stop at is encoded, so that the address comes back. */
const addressToMd = (src: string): string =>
  src
    .replace(RESOLVED_ESCAPE, '%25')
    .replace(/[\s\\<>]/g, encodeURIComponent)
    .replaceAll('(', '%28')
    .replaceAll(')', '%29')
    .replace(/&(?=#?\w+;)/g, '\\&');

/** A picture's attributes on its element in the editor's HTML. */
export const figureAttributes = ({ src, wrap, width, rotate, flipH, flipV, turnCaption }: Figure) => ({
  'data-type': 'figure',
  'data-src': src,
  'data-wrap': wrap,
  'data-width': width,
  'data-rotate': rotate,
  'data-flip': `${flipH ? 'h' : ''}${flipV ? 'v' : ''}`,
  ...(turnCaption !== 'none' && { 'data-turncaption': turnCaption }),
});
