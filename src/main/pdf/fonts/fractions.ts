import type { Font } from 'fontkit';
import { codePoints, currentFont, letterSpacing } from './faces.ts';

/**
 * Vulgar fractions for fonts that lack them, from the font's own figures. A font that has the character keeps it; one
 * that shapes numerator, fraction slash and denominator into a fraction of its own prints that.
 */

/** Code point to numerator and denominator. */
const FRACTIONS = new Map<number, readonly [string, string]>([
  [0xbc, ['1', '4']],
  [0xbd, ['1', '2']],
  [0xbe, ['3', '4']],
  [0x2150, ['1', '7']],
  [0x2151, ['1', '9']],
  [0x2152, ['1', '10']],
  [0x2153, ['1', '3']],
  [0x2154, ['2', '3']],
  [0x2155, ['1', '5']],
  [0x2156, ['2', '5']],
  [0x2157, ['3', '5']],
  [0x2158, ['4', '5']],
  [0x2159, ['1', '6']],
  [0x215a, ['5', '6']],
  [0x215b, ['1', '8']],
  [0x215c, ['3', '8']],
  [0x215d, ['5', '8']],
  [0x215e, ['7', '8']],
  [0x215f, ['1', '']],
  [0x2189, ['0', '3']],
]);
const ANY_FRACTION = /[\u00bc-\u00be\u2150-\u215f\u2189]/;

const FRACTION_SLASH = '\u2044';
/** The size of built figures, as a part of the text's size. */
const SCALE = 0.5;
/** The clearance between a figure's ink and the slash's, in ems of the text. */
const GAP = 0.03;
/** The slash's stroke, as a part of its ink's width. */
const STROKE = 0.15;

/** The ink and the advance of a string, in ems. */
interface Metrics {
  adv: number;
  l: number;
  r: number;
  top: number;
  bot: number;
}

interface BuiltPlan {
  num: string;
  den: string;
  slash: string;
  features: string[] | undefined;
  n: Metrics;
  d: Metrics | undefined;
  sl: Metrics;
  /** The height of the figures. */
  fig: number;
}

/** How a font prints a fraction that it lacks: a run that it shapes itself, or figures put together. */
type Plan = { run: string } | BuiltPlan;

/** A text to print at an offset from the fraction's start, raised above the baseline. */
interface Piece {
  text: string;
  x: number;
  rise: number;
  size: number;
  features: string[] | undefined;
}

const plans = new WeakMap<Font, Map<number, Plan | null>>();

/** The width of a text at the document's font and size, or null when it holds no fraction to build. */
export function widthWithFractions(doc: PDFKit.PDFDocument, text: string, cs = 0): number | null {
  const parts = split(doc, text);
  if (!parts) return null;
  const { size } = currentFont(doc);
  const widths = parts.map((part) =>
    typeof part === 'string' ? doc.widthOfString(part, letterSpacing(cs)) : pieces(doc, part, size).width,
  );
  return widths.reduce((sum, width) => sum + width, (parts.length - 1) * cs);
}

/** Prints a text that holds fractions to build; false, with nothing printed, when it holds none. */
export function textWithFractions(
  doc: PDFKit.PDFDocument,
  text: string,
  x: number,
  y: number,
  options: PDFKit.Mixins.TextOptions,
): boolean {
  const parts = split(doc, text);
  if (!parts) return false;
  const { size } = currentFont(doc);
  const cs = options.characterSpacing ?? 0;
  let pen = x;
  for (const part of parts) {
    if (typeof part === 'string') {
      doc.text(part, pen, y, options);
      pen += doc.widthOfString(part, options) + cs;
      continue;
    }
    const built = pieces(doc, part, size);
    for (const piece of built.pieces) {
      const features = piece.features as PDFKit.Mixins.OpenTypeFeatures[] | undefined;
      doc.fontSize(piece.size).text(piece.text, pen + piece.x, y - piece.rise, {
        ...options,
        characterSpacing: 0,
        features,
      });
    }
    doc.fontSize(size);
    pen += built.width + cs;
  }
  return true;
}

/** Whether a character is a fraction that is built in this font. */
export const drawsFraction = (font: Font | undefined, cp: number): boolean =>
  FRACTIONS.has(cp) && typeof font?.layout === 'function' && planOf(font, cp) !== null;

/** The text cut into plain strings and fractions to build; nothing when there are none. */
function split(doc: PDFKit.PDFDocument, text: string): (string | Plan)[] | undefined {
  if (!ANY_FRACTION.test(text)) return undefined;
  const { font } = currentFont(doc);
  if (!font) return undefined;
  const parts: (string | Plan)[] = [];
  let plain = '';
  for (const character of text) {
    const cp = character.codePointAt(0)!;
    const plan = FRACTIONS.has(cp) ? planOf(font, cp) : null;
    if (!plan) {
      plain += character;
      continue;
    }
    if (plain) parts.push(plain);
    plain = '';
    parts.push(plan);
  }
  if (plain) parts.push(plain);
  return parts.some((part) => typeof part !== 'string') ? parts : undefined;
}

function planOf(font: Font, cp: number): Plan | null {
  let known = plans.get(font);
  if (!known) {
    known = new Map();
    plans.set(font, known);
  }
  let plan = known.get(cp);
  if (plan === undefined) {
    plan = makePlan(font, cp);
    known.set(cp, plan);
  }
  return plan;
}

function makePlan(font: Font, cp: number): Plan | null {
  const [num, den] = FRACTIONS.get(cp)!;
  const has = (text: string) => codePoints(text).every((character) => font.hasGlyphForCodePoint(character));
  const slash = [FRACTION_SLASH, '/'].find(has);
  if (font.hasGlyphForCodePoint(cp) || !slash || !has(num + den)) return null;
  const run = num + slash + den;
  if (slash === FRACTION_SLASH && shapesOwn(font, run)) return { run };
  const features = font.availableFeatures.includes('lnum') ? ['lnum'] : undefined;
  return {
    num,
    den,
    slash,
    features,
    n: metrics(font, num, features),
    d: den ? metrics(font, den, features) : undefined,
    sl: metrics(font, slash),
    fig: metrics(font, '1', features).top,
  };
}

/** Whether shaping makes anything else of a text than its characters one by one. */
function shapesOwn(font: Font, text: string): boolean {
  const { glyphs } = font.layout(text);
  const plain = codePoints(text).map((character) => font.glyphForCodePoint(character).id);
  return glyphs.length !== plain.length || glyphs.some((glyph, at) => glyph.id !== plain[at]);
}

function metrics(font: Font, text: string, features?: string[]): Metrics {
  const { glyphs, positions } = font.layout(text, features);
  const em = font.unitsPerEm;
  const ink = { l: Number.POSITIVE_INFINITY, r: Number.NEGATIVE_INFINITY, top: 0, bot: 0 };
  let adv = 0;
  for (const [at, { bbox }] of glyphs.entries()) {
    const { xAdvance, xOffset } = positions[at]!;
    if (bbox.maxX > bbox.minX) {
      const first = ink.l === Number.POSITIVE_INFINITY;
      const left = adv + (xOffset ?? 0);
      ink.l = Math.min(ink.l, left + bbox.minX);
      ink.r = Math.max(ink.r, left + bbox.maxX);
      ink.top = first ? bbox.maxY : Math.max(ink.top, bbox.maxY);
      ink.bot = first ? bbox.minY : Math.min(ink.bot, bbox.minY);
    }
    adv += xAdvance;
  }
  if (ink.l === Number.POSITIVE_INFINITY) return { adv: adv / em, l: 0, r: adv / em, top: 0, bot: 0 };
  return { adv: adv / em, l: ink.l / em, r: ink.r / em, top: ink.top / em, bot: ink.bot / em };
}

/** The pieces of a fraction at a text size, and the width they take together. */
function pieces(doc: PDFKit.PDFDocument, plan: Plan, size: number): { width: number; pieces: Piece[] } {
  if ('run' in plan) {
    return {
      width: doc.widthOfString(plan.run),
      pieces: [{ text: plan.run, x: 0, rise: 0, size, features: undefined }],
    };
  }
  const { num, den, slash, features, n, d, sl, fig } = plan;
  const small = size * SCALE;
  const gap = GAP * size;
  // The numerator's figures reach as high as full-size ones.
  const rise = fig * (size - small);

  // The slash leans from the bottom left of its ink to the top right.
  const bottom = sl.bot * size;
  const top = sl.top * size;
  const inkWidth = (sl.r - sl.l) * size;
  const stroke = STROKE * inkWidth;
  const along = (y: number) => {
    const part = top > bottom ? Math.min(1, Math.max(0, (y - bottom) / (top - bottom))) : 0.5;
    return part * (inkWidth - stroke);
  };

  let slashX = n.r * small + gap - sl.l * size - along(rise + Math.max(0, n.bot) * small);
  const lead = Math.max(0, -(slashX + sl.l * size));
  slashX += lead;
  const made: Piece[] = [
    { text: num, x: lead, rise, size: small, features },
    { text: slash, x: slashX, rise: 0, size, features: undefined },
  ];
  let width = slashX + sl.r * size + gap;
  if (d) {
    const x = slashX + sl.l * size + stroke + along(d.top * small) + gap - d.l * small;
    made.push({ text: den, x, rise: 0, size: small, features });
    width = Math.max(width, x + d.adv * small);
  }
  return { width, pieces: made };
}
