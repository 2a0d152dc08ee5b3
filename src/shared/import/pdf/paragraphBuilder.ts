import type { TextRun } from '../../book/types.ts';
import { addScene, addText, type ImportParagraph, isAll, paragraphOf, sceneParagraph } from '../paragraphs.ts';
import type { BookMeasures } from './bookMeasures.ts';
import { notesStart } from './footnotes.ts';
import { type PdfLine, trimRuns } from './pageLines.ts';

const SCENE_TEXT_RE = /^\s*(?:[*∗⁂#~•·◆◇❖✦✧❦❧☙§]\s*){1,5}$/;
const BULLET_RE = /^\s*[•◦▪▫●○■□‣⁃∙]\s*/;
/** What is written without a space: signs of East Asian scripts, and dashes that touch a word. */
const EAST_ASIAN = '[\\p{sc=Han}\\p{sc=Hiragana}\\p{sc=Katakana}\\u3000-\\u303F\\uFF00-\\uFFEF]';
const WRITTEN_ON = [
  [new RegExp(`${EAST_ASIAN}$`, 'u'), new RegExp(`^${EAST_ASIAN}`, 'u')],
  [/[^\s—]—$/, /^\S/],
  [/\S——$/, /^\p{Ll}/u], // a longer dash breaks a sentence off, and another one can follow
  [/[^\s.”"’]$|[^.]["”’]$/, /^—\S/], // after the end of a sentence, a dash leads to who said it
] as const;

/** Lines of one heading are no further apart, in sizes of their type. On a baseline grid they can be this far. */
const HEADING_LEADING = 1.75;
/** Longer lines in bold are text. */
const LONGEST_BOLD = { characters: 200, words: 30 };

interface Page {
  at: number;
  lines: readonly PdfLine[];
  hasPictures: boolean;
}

/** A line with what can be measured of it. */
interface Measured {
  line: PdfLine;
  /** The line above, on the same page. */
  above: PdfLine | undefined;
  gap: number;
  indent: number;
  isFirst: boolean;
  /** It opens a page that begins something new. */
  opensPage: boolean;
  isCentered: boolean;
  /** As far from the left edge as from the right one. */
  isBalanced: boolean;
  isSmall: boolean;
  isBody: boolean;
  isItalic: boolean;
  isCapitals: boolean;
  /** Of the text block. */
  width: number;
}

interface OpenParagraph {
  /** Line by line: put together at once, or a paragraph of a thousand pages would be copied for each of its lines. */
  runs: TextRun[];
  level: number | null;
  center: boolean;
  pageBreakBefore: boolean;
  styleName: string;
  prefix?: string;
  /** A heading only because it is bold. */
  isBold: boolean;
  size: number;
  inset: number;
  /** The last line of a text paragraph. */
  last?: Measured;
}

/** Puts the lines of a book together to paragraphs, page by page. */
export class ParagraphBuilder {
  readonly #paras: ImportParagraph[] = [];
  readonly #book: BookMeasures;
  #open: OpenParagraph | undefined;
  /** The text of the page before, and its last line, which can be a note's. */
  #pageBefore: Page | undefined;
  #lastBefore: PdfLine | undefined;
  /** Footnotes wait for the end of the paragraph that goes on over them. */
  #notes: ImportParagraph[] = [];

  constructor(book: BookMeasures) {
    this.#book = book;
  }

  addPage(whole: Page): void {
    const end = notesStart(whole.lines, this.#book.body);
    const page = { ...whole, lines: whole.lines.slice(0, end) };
    const entries = page.lines.filter(({ tocLike }) => tocLike).length;
    // That of a short book has a heading and nothing else.
    const isContents = entries >= 3 || (entries > 0 && entries === page.lines.length - 1);
    const opensPage = this.#opensPage(page);
    for (const [at, line] of page.lines.entries()) {
      if (isContents && line.tocLike) {
        this.#flush();
        this.#paras.push(paragraphOf(line.runs, { tocEntry: true }));
      } else this.#addLine(page, this.#measure(page, at, opensPage));
    }
    if (end < whole.lines.length) this.#notes.push(...this.#notesOf({ ...whole, lines: whole.lines.slice(end) }));
    this.#pageBefore = page;
    this.#lastBefore = whole.lines.at(-1);
  }

  #notesOf(page: Page): ImportParagraph[] {
    const builder = new ParagraphBuilder(this.#book);
    builder.addPage(page);
    return builder.end().map((note) => ({ ...note, pageBreakBefore: false }));
  }

  end(): ImportParagraph[] {
    this.#flush();
    return this.#paras;
  }

  /** The first page does, one whose text begins low, and one after a page that ended early or is blank. */
  #opensPage({ lines }: Page): boolean {
    const { spacing, top, bottom } = this.#book;
    const [first] = lines;
    const before = this.#pageBefore;
    const lastBefore = this.#lastBefore;
    if (!before || (!lastBefore && !before.hasPictures)) return true;
    return Boolean(first && first.y < top - 4 * spacing) || Boolean(lastBefore && lastBefore.y > bottom + 6 * spacing);
  }

  #measure({ at, lines }: Page, number: number, opensPage: boolean): Measured {
    const { body, blockOf } = this.#book;
    const { left, right } = blockOf(at);
    const [line, above] = [lines[number]!, lines[number - 1]];
    const indent = line.x0 - left;
    const isBalanced = Math.abs(indent - (right - line.x1)) < body * 1.2;
    const letters = line.text.match(/\p{L}/gu) ?? [];
    return {
      line,
      above,
      gap: above ? above.y - line.y : 0,
      indent,
      isFirst: number === 0,
      opensPage: number === 0 && opensPage,
      isCentered: indent > body * 1.5 && isBalanced,
      isBalanced: indent > body * 0.3 && isBalanced,
      isSmall: line.size < body * 0.92,
      isBody: this.#isBody(line),
      isItalic: isAll(line.runs, 'i'),
      isCapitals: letters.length >= 4 && letters.every((letter) => /\p{Lu}/u.test(letter)),
      width: right - left,
    };
  }

  #isBody({ size }: PdfLine): boolean {
    return Math.abs(size - this.#book.body) < this.#book.body * 0.15;
  }

  #addLine(page: Page, measured: Measured): void {
    const { line, isCentered } = measured;
    const sizeLevel = this.#book.levelOf(line.size);
    const level = sizeLevel ?? (this.#isBoldHeading(measured) ? this.#book.boldLevel : null);
    if (SCENE_TEXT_RE.test(line.text)) {
      this.#flush();
      this.#paras.push(sceneParagraph());
      return;
    }
    if (level !== null) {
      const open = this.#open;
      const isNear = !measured.isFirst && measured.gap < line.size * HEADING_LEADING;
      if (open && open.level === level && isNear) this.#join(open, line);
      else this.#start(measured, { level, isBold: sizeLevel === null, styleName: 'pdf heading' });
      return;
    }
    if (this.#isSceneBreak(page, measured)) {
      this.#flush();
      addScene(this.#paras);
    }
    const runsOn = this.#runsOn(measured);
    const isBullet = BULLET_RE.test(line.text);
    if (!this.#open || (!runsOn && (isBullet || this.#isNewParagraph(page, measured))))
      this.#start(measured, { center: isCentered, ...(isBullet && { prefix: '- ' }) });
    else {
      this.#join(this.#open, line);
      this.#open.center ||= runsOn;
    }
    const open = this.#open!;
    open.size = Math.max(open.size, line.size);
    open.inset = Math.min(open.inset, measured.indent);
    open.last = measured;
  }

  #isBoldHeading({ line, isFirst, gap }: Measured): boolean {
    const { body, spacing } = this.#book;
    if (!isAll(line.runs, 'b') || line.size < body * 0.95) return false;
    return isFirst || gap > 1.35 * spacing || (Boolean(this.#open?.isBold) && gap < line.size * 1.6);
  }

  /** Some blank lines in the middle of a page. */
  #isSceneBreak({ hasPictures }: Page, { line, above, gap, isCentered, isBody, isCapitals }: Measured): boolean {
    const { spacing, bottom } = this.#book;
    if (!above || !this.#open || this.#open.center || hasPictures || isCentered) return false;
    return gap > 2.3 * spacing && line.y > bottom + spacing && (isBody || isCapitals) && this.#isBody(above);
  }

  /** Whether a line goes on with a centred block, or with one in a type of its own. */
  #runsOn(measured: Measured): boolean {
    const { line, isFirst, opensPage, gap, isBalanced, isItalic, width } = measured;
    const last = this.#open?.last;
    if (!last || !isBalanced || Math.abs(line.size - last.line.size) > line.size * 0.04) return false;
    if (isItalic !== last.isItalic || (isFirst ? opensPage : gap > line.size * 1.7)) return false;
    const isOwnType = measured.isSmall || !measured.isBody || isItalic;
    const lastWidth = last.line.x1 - last.line.x0;
    if (this.#open?.center || last.isBalanced) return measured.isCentered ? lastWidth >= width * 0.6 : isOwnType;
    return isOwnType && lastWidth >= width * 0.95;
  }

  #isNewParagraph(page: Page, measured: Measured): boolean {
    const { line, isFirst, gap, isCentered, isSmall, indent, opensPage, isCapitals } = measured;
    const { body, spacing, hasIndents } = this.#book;
    const open = this.#open!;
    if (open.level !== null || isCentered || open.center || opensPage) return true;
    if (!isFirst && gap > (isSmall ? line.size * 1.75 : spacing * 1.35)) return true;
    const { last } = open;
    const isResized = last && Math.abs(line.size - last.line.size) > 0.05 * Math.max(line.size, last.line.size);
    if (isResized && !isCapitals && !last.isCapitals) return true;
    return hasIndents ? indent > body * 0.8 : this.#isAfterShortLine(page, measured);
  }

  /** Whether the line before had room for this line's first word: then it was the last of its paragraph. */
  #isAfterShortLine({ at }: Page, { line, above }: Measured): boolean {
    const before = above ?? this.#pageBefore?.lines.at(-1);
    if (!before) return true;
    const room = this.#book.blockOf(above ? at : at - 1).right - before.x1;
    const letter = (line.x1 - line.x0) / line.text.length;
    const word = letter * (line.text.search(/\s|$/) + 1);
    return room > Math.max(this.#book.body * 1.5, word * 1.25);
  }

  #start({ line, isCentered, opensPage }: Measured, fields: Partial<OpenParagraph>): void {
    this.#flush();
    const [first, ...rest] = line.runs;
    const runs = fields.prefix && first ? [{ ...first, text: first.text.replace(BULLET_RE, '') }, ...rest] : line.runs;
    this.#open = {
      runs: trimRuns(runs),
      level: null,
      center: isCentered,
      pageBreakBefore: opensPage,
      styleName: '',
      isBold: false,
      size: 0,
      inset: Number.POSITIVE_INFINITY,
      ...fields,
    };
  }

  /** Adds a line to a paragraph, and joins a word that was broken between the two. */
  #join(open: OpenParagraph, line: PdfLine): void {
    const last = open.runs.at(-1);
    const text = endOf(open.runs);
    const [, head = '', hyphen] = /(\p{L}+)([-\u00AD])$/u.exec(text) ?? [];
    const [tail = ''] = /^\p{L}+/u.exec(line.text) ?? [];
    const isBroken = hyphen !== undefined && tail !== '';
    if (isBroken && last) {
      const { breaksWords, hyphenated } = this.#book;
      const hasHyphen = !breaksWords || /^\p{Lu}/u.test(tail) || hyphenated.has(`${head}-${tail}`.toLowerCase());
      if (hyphen !== '-' || !hasHyphen) last.text = last.text.slice(0, -1);
    }
    const isClosed = isBroken || WRITTEN_ON.some(([end, start]) => end.test(text) && start.test(line.text));
    for (const [at, run] of line.runs.entries())
      open.runs.push(at || isClosed ? { ...run } : { ...run, text: ` ${run.text}` });
  }

  #flush(): void {
    if (this.#open) this.#paras.push(this.#finished(this.#open));
    this.#open = undefined;
    this.#paras.push(...this.#notes);
    this.#notes = [];
  }

  #finished(open: OpenParagraph): ImportParagraph {
    const { level, center, prefix, size, inset, pageBreakBefore, styleName } = open;
    const { body } = this.#book;
    const isQuotation = level === null && !center && !prefix && size < body * 0.92 && inset > body * 0.3;
    const mark = isQuotation ? '> ' : prefix;
    const runs: TextRun[] = [];
    for (const run of open.runs) addText(runs, run.text, run);
    const para = paragraphOf(runs, { level, center, pageBreakBefore, styleName, ...(mark && { prefix: mark }) });
    const isTooLong = para.text.length > LONGEST_BOLD.characters || para.text.split(/\s+/).length > LONGEST_BOLD.words;
    return open.isBold && isTooLong ? { ...para, level: null } : para;
  }
}

/** The last words of a paragraph under way. */
function endOf(runs: readonly TextRun[]): string {
  let end = '';
  for (let at = runs.length - 1; at >= 0 && end.length < 100; at--) end = runs[at]!.text + end;
  return end;
}
