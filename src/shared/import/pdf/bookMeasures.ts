import { median, mode, pct } from './measuring.ts';
import type { PdfLine } from './pageLines.ts';

/** The left and right edge of the text on a page. */
interface TextBlock {
  left: number;
  right: number;
}

/** The layout of a whole book, by which its lines are judged. */
export interface BookMeasures {
  /** The size of its type. */
  body: number;
  spacing: number;
  /** Where the first and the last line of a page usually stand. */
  top: number;
  bottom: number;
  hasIndents: boolean;
  /** Left and right pages have their text in different places. */
  blockOf(page: number): TextBlock;
  /** The level of a heading in type of this size; null for text. */
  levelOf(size: number): number | null;
  /** That of headings which are only bold. */
  boldLevel: number;
  /** Words that have a hyphen inside a line, in small letters. */
  hyphenated: ReadonlySet<string>;
  /** Words are broken at the ends of lines. Where they are not, a hyphen there is the word's own. */
  breaksWords: boolean;
}

/** The type size in which most of the text is set. */
export const bodySize = (lines: readonly PdfLine[]): number =>
  mode(lines.flatMap(({ size, text }) => Array<number>(Math.min(40, Math.ceil(text.length / 10))).fill(size))) || 10;

export function measureBook(pages: readonly (readonly PdfLine[])[], body: number): BookMeasures {
  const isBody = ({ size }: PdfLine) => Math.abs(size - body) < body * 0.15;
  const blocks = [0, 1].map((side): TextBlock => {
    const lines = pages.flatMap((page, at) => (at % 2 === side ? page.filter(isBody) : []));
    return {
      left: pct(
        lines.map(({ x0 }) => x0),
        0.1,
      ),
      right: pct(
        lines.map(({ x1 }) => x1),
        0.9,
      ),
    };
  });
  const blockOf = (page: number) => blocks[page % 2]!;

  const distances = pages.flatMap((page) =>
    page.flatMap((line, at) => {
      const above = page[at - 1];
      return above && isBody(above) && isBody(line) && above.y > line.y ? above.y - line.y : [];
    }),
  );
  const indents = pages.flatMap((page, at) => page.filter(isBody).map(({ x0 }) => x0 - blockOf(at).left));
  const indented = indents.filter((indent) => indent > body * 0.8 && indent < body * 5).length / indents.length;

  const filled = pages.filter((page) => page.length);
  const lines = pages.flat();
  const large = lines.flatMap(({ size, text }) => (size >= body * 1.25 && text.length <= 120 ? toHalf(size) : []));
  const headingSizes = [...new Set(large)].sort((a, b) => b - a);
  return {
    body,
    spacing: median(distances) || body * 1.2,
    top: pct(
      filled.map((page) => page[0]!.y),
      0.8,
    ),
    bottom: pct(
      filled.map((page) => page.at(-1)!.y),
      0.2,
    ),
    hasIndents: indented >= 0.03 && indented <= 0.5,
    blockOf,
    levelOf(size) {
      const level = headingSizes.indexOf(toHalf(size)) + 1;
      return level ? Math.min(3, level) : null;
    },
    boldLevel: Math.min(3, headingSizes.length + 1),
    hyphenated: new Set(
      lines.flatMap(({ text }) => text.match(/(?<!\p{L})\p{L}+-\p{L}+/gu) ?? []).map((word) => word.toLowerCase()),
    ),
    breaksWords: breaksWords(pages),
  };
}

/** Of the words that a book breaks, many stand whole elsewhere; of those like "lemon-yellow" hardly any without a hyphen. */
function breaksWords(pages: readonly (readonly PdfLine[])[]): boolean {
  const broken = pages.flatMap((page) =>
    page.flatMap(({ text }, at) => {
      const [, head] = /(\p{L}+)-$/u.exec(text.slice(-50)) ?? [];
      const [tail] = /^\p{Ll}+/u.exec(page[at + 1]?.text ?? '') ?? [];
      return head && tail ? head.toLowerCase() + tail : [];
    }),
  );
  const unmet = new Set(broken);
  for (const { text } of pages.flat()) for (const [word] of text.toLowerCase().matchAll(/\p{L}+/gu)) unmet.delete(word);
  const met = broken.filter((word) => !unmet.has(word)).length;
  return broken.length < 5 || met >= broken.length * 0.25;
}

const toHalf = (size: number): number => Math.round(size * 2) / 2;
