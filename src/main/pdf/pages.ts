/**
 * What the layout hands to the renderer: pages, and on each page the operations that draw it.
 *
 * Lengths are points (72 to the inch). Horizontal positions run from the text block's left edge, vertical ones from
 * the page's top edge, downward. Pages count from 0, so an even page is a recto.
 */

import type { PageRole, PageSection, PartInfo } from '../../shared/pdf/types.ts';
import type { LineOrigin, LinePiece } from './linePiece.ts';

export type { PageRole, PageSection, PartInfo };

/**
 * A face of the book by a short key: a family prefix (none for the body font, `D` display, `C` captions, `K` the
 * copyright page's own font) and a face (`R`, `I`, `B`, `BI`). The families are registered under these keys with every
 * document of the PDF writer, the measuring one and the printed one alike.
 */
export type FontKey = string;

/** One styled stretch of a word. */
export interface WordPiece {
  readonly font: FontKey;
  readonly size: number;
  readonly text: string;
  /** Measured width, letter spacing included. */
  readonly w: number;
  /** Letter spacing; absent = 0. */
  readonly cs?: number;
  /** Baseline shift, positive = raised; absent = 0. */
  readonly rise?: number;
  /** The note whose marker in the text this piece is. */
  readonly ref?: string;
  /** The note whose own number, where the note is printed, this piece is. */
  readonly label?: string;
  /** Part of a web address, of which a hyphen would make another one. */
  readonly noHyphen?: boolean;
  /** Its level by the Unicode bidirectional algorithm, odd when it is read from right to left; absent = 0. */
  readonly level?: number;
}

/** A word; it can change style inside, and a note marker right after it is a piece of it. */
export interface SetWord {
  readonly pieces: readonly WordPiece[];
  readonly width: number;
  /** The next word follows without a space. */
  readonly noSpaceAfter?: boolean;
  /** The head of a hyphenated word: it ends in "-". */
  readonly hyphen?: boolean;
  readonly br?: undefined;
}

/** A word or a forced line break. */
export type LayoutWord = SetWord | { readonly br: true };

/** One set line. */
export interface LayoutLine {
  /** Their positions count from the line's origin until it is drawn, which happens once. */
  readonly pieces: readonly LinePiece[];
  readonly origin: LineOrigin;
  /** The natural width, before justification. */
  readonly width: number;
  /** The plain text for finding index references, without raised and lowered pieces. */
  readonly text: string;
  /** The line ends with a hyphenated head. */
  readonly hyphen: boolean;
  /** The next line follows without a space: the line ends after a dash or between characters. */
  readonly noSpaceAfter: boolean;
  /** Horizontal shift of the whole line. */
  readonly dx: number;
  /** The notes whose markers stand on the line, in order; absent when there are none. */
  readonly refs?: readonly string[];
}

export interface PageGeometry {
  readonly W: number;
  readonly H: number;
  readonly top: number;
  readonly bottom: number;
  readonly outside: number;
  /** Inside margin and gutter together. */
  readonly inside: number;
}

/** Where in the book a page stands; new pages copy it for their running heads. */
export interface PageContext {
  readonly section: PageSection;
  /** What running heads show as the chapter. */
  readonly chapter: string;
  /** The heading of the part in effect, or ''. */
  readonly part: string;
  readonly partInfo?: PartInfo | undefined;
  /** The subheading in effect. */
  readonly sub?: string | undefined;
}

/** A stretch of one note at one page's foot. */
export interface FootItem {
  readonly id: string;
  readonly lines: readonly LayoutLine[];
  /** The stretch begins the note. */
  readonly first?: boolean;
  /** The stretch goes on from the page before. */
  readonly cont?: boolean;
}

export interface TextOp {
  readonly t: 'text';
  readonly font: FontKey;
  readonly size: number;
  /** Notes numbered again on each page get their marker last. */
  text: string;
  readonly x: number;
  /** The alphabetic baseline. */
  readonly y: number;
  readonly cs?: number;
  readonly ref?: string | undefined;
  readonly label?: string | undefined;
  /** Degrees clockwise that the text is turned, about `ox`, `oy`, after it was set upright. */
  readonly rot?: number;
  readonly ox?: number;
  readonly oy?: number;
}

export interface RuleOp {
  readonly t: 'rule';
  readonly x1: number;
  readonly x2: number;
  readonly y: number;
  /** Thickness; 0.6 when absent. */
  readonly w?: number;
}

export interface ImageOp {
  readonly t: 'image';
  /** The picture file's full path. */
  readonly file: string;
  /** The picture's path as the chapter names it. */
  readonly src: string;
  /** The top-left corner of the box around the turned picture. */
  readonly x: number;
  readonly y: number;
  /** The drawn size before the picture is turned. */
  readonly w: number;
  readonly h: number;
  readonly boxW: number;
  readonly boxH: number;
  /** Degrees clockwise. */
  readonly rotate: number;
  /** Mirrored as seen on the page, after turning. */
  readonly flipH: boolean;
  readonly flipV: boolean;
}

/** A writer's comment on the block whose first baseline is `y`; printed in drafts only. */
export interface CommentOp {
  readonly t: 'note';
  readonly y: number;
  readonly note: PageComment;
}

/** What the renderer reads of a writer's comment. */
export interface PageComment {
  readonly text: string;
  readonly quote?: string;
  readonly color?: string;
}

export interface BannerOp {
  readonly t: 'banner';
  /** The logo's left edge. */
  readonly x: number;
  /** The baseline of the words. */
  readonly y: number;
  /** The logo's size. */
  readonly logo: number;
  readonly size: number;
  readonly text: string;
  /** Where the words begin. */
  readonly tx: number;
  /** Logo, gap and words together. */
  readonly w: number;
  readonly url: string;
}

export type DrawOp = TextOp | RuleOp | ImageOp | CommentOp | BannerOp;

export interface LayoutPage {
  readonly role: PageRole;
  readonly section: PageSection;
  readonly chapter: string;
  readonly part: string;
  readonly partInfo: PartInfo | undefined;
  sub: string;
  readonly ops: DrawOp[];
  /** The page's body text, for finding index references: hyphenated words whole, a line feed where a line ends. */
  text: string;
  /** The notes at the page's foot. */
  foot?: FootItem[];
  footLines?: number;
  /** The notes whose markers are on the page, in order. */
  markers?: string[];
  /** The line slot down to which pictures with text beside them reach; footnotes stay below it. */
  floor?: number;
  isIndex?: boolean;
}
