import { normalizeCaptionStyle } from '../../../shared/book/captions.ts';
import { authorLine, hasCopyrightInfo } from '../../../shared/book/copyright.ts';
import { docPage, docTextWidth } from '../../../shared/book/docPages.ts';
import { noteMarker } from '../../../shared/book/references/index.ts';
import type { Block, Manifest, Run, StickyNote, TextRun } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import { BANNER_LOGO_NAME } from '../../../shared/brand.ts';
import type { BookReferences, ReferenceNote, SourceList } from '../../../shared/references/bookReferences.ts';
import { escapeXml } from '../../xml.ts';
import type { ExportBanner } from '../banner.ts';
import { type BookSection, bookSections, withFirstParagraphs } from '../bookSections.ts';
import { copyrightLines, type ExportOptions, sceneBreakText } from '../exportOptions.ts';
import { fittedFigure, isWrapped } from '../figures.ts';
import type { Content } from '../packed.ts';
import { areReadFromRight } from '../readingDirection.ts';
import { readUpright } from '../readUpright.ts';
import { captionStyles, figureXml, imageXml } from './figure.ts';
import { odfLabels } from './styles.ts';
import { attributes, letters, part, runsXml, span, spanStyles, textXml } from './xml.ts';

/** A file beside the text. */
export interface Media {
  name: string;
  content: Content;
  type: 'image/png' | 'image/jpeg';
}

interface Look {
  centered?: boolean;
  breakBefore?: boolean;
  /** Read from right to left. */
  isFromRight?: boolean;
  /** On one page with the next paragraph. */
  isKept?: boolean;
  /** Points. */
  size?: number;
}

const noteOf = (refs: BookReferences | null, placement: ReferenceNote['placement']): ReferenceNote | null =>
  [...(refs?.notes.values() ?? [])].find((note) => note.placement === placement) ?? null;

/** The first note at the foot of a page, and the first one at the back: each stands for its series. */
export const noteSeries = (refs: BookReferences | null) => ({
  foot: noteOf(refs, 'bottom'),
  end: noteOf(refs, 'back'),
});

/** The text of a book, with the styles that it needs besides the named ones and the files that it shows. */
export class ContentWriter {
  readonly media: Media[] = [];
  readonly #m: Manifest;
  readonly #options: ExportOptions;
  readonly #refs: BookReferences | null;
  readonly #footSeries: ReferenceNote | null;
  readonly #styles = new Map<string, string>();
  readonly #body: string[] = [];
  readonly #counts = { footnote: 0, endnote: 0, picture: 0 };
  /** Frames that text flows around; the next paragraph holds them. */
  #frames: string[] = [];
  #isBreakDue = false;
  #isBannerDue: boolean;

  constructor(m: Manifest, options: ExportOptions) {
    this.#m = m;
    this.#options = options;
    this.#refs = options.refs ?? null;
    this.#footSeries = noteSeries(this.#refs).foot;
    this.#isBannerDue = Boolean(options.banner);
  }

  write(texts: Readonly<Record<string, string>>): string {
    const { includeTitlePage = true, includeNotes = false, notes = null } = this.#options;
    if (includeTitlePage) this.#titlePage();
    if (hasCopyrightInfo(this.#m)) this.#copyrightPage();
    for (const section of bookSections(this.#m, texts, includeNotes ? notes : null, this.#refs)) this.#section(section);
    this.#isBreakDue = false;
    this.#banner(0.5);
    const styles =
      spanStyles() + captionStyles(normalizeCaptionStyle(this.#m.captionStyle)) + [...this.#styles.values()].join('');
    return part(
      'document-content',
      `<office:automatic-styles>${styles}</office:automatic-styles>` +
        `<office:body><office:text>${this.#body.join('')}</office:text></office:body>`,
    );
  }

  #style(name: string, xml: () => string): string {
    if (!this.#styles.has(name)) this.#styles.set(name, xml());
    return name;
  }

  /** A style that differs from a named one by its look alone. */
  #derived(parent: string, { centered, breakBefore, isFromRight, isKept, size }: Look): string {
    const marks = [centered && 'c', breakBefore && 'pb', isFromRight && 'rl', isKept && 'kn', size && `s${size}`];
    const name = [`P_${parent}`, ...marks].filter(Boolean).join('_');
    return this.#style(name, () => {
      const paragraph = attributes({
        // Word processors take "end" for the right edge, whichever way a paragraph is read.
        'fo:text-align': centered ? 'center' : isFromRight && 'end',
        'fo:break-before': breakBefore && 'page',
        'fo:keep-with-next': isKept && 'always',
        'style:writing-mode': isFromRight && 'rl-tb',
      });
      return (
        `<style:style style:name="${name}" style:family="paragraph" style:parent-style-name="${parent}">` +
        `${paragraph && `<style:paragraph-properties${paragraph}/>`}` +
        `${size ? `<style:text-properties${attributes(letters(`${size}pt`))}/>` : ''}</style:style>`
      );
    });
  }

  #takeBreak(): boolean {
    const isDue = this.#isBreakDue;
    this.#isBreakDue = false;
    return isDue;
  }

  #paragraph(parent: string, content: string, look: Look = {}): void {
    const style = this.#derived(parent, { ...look, breakBefore: this.#takeBreak() });
    this.#body.push(`<text:p text:style-name="${style}">${this.#frames.join('')}${content}</text:p>`);
    this.#frames = [];
  }

  #heading(level: number, runs: readonly Run[], content = this.#runs(runs)): void {
    const look = { breakBefore: this.#takeBreak(), isFromRight: areReadFromRight(runs) };
    const style = this.#derived(`Heading_20_${level}`, look);
    this.#body.push(`<text:h text:style-name="${style}" text:outline-level="${level}">${content}</text:h>`);
  }

  #titlePage(): void {
    const line = (text: string, key: string, size: number) =>
      text && this.#paragraph('Text_20_body', span(key, textXml(text)), { centered: true, size });
    line(textOf(this.#m.title) || '\u00a0', 'b', 28);
    line(textOf(this.#m.subtitle), 'i', 16);
    line(authorLine(this.#m), '', 16);
    this.#banner(2);
    this.#isBreakDue = true;
  }

  #copyrightPage(): void {
    for (const line of copyrightLines(this.#m, this.#options.pcn)) {
      const run: Run | undefined = line.blank
        ? undefined
        : { text: line.text, b: line.bold ?? false, i: line.italic ?? false };
      this.#paragraph('Compact', run ? runsXml([run]) : '', { centered: true, size: 10 });
    }
    this.#banner(0.25);
    this.#isBreakDue = true;
  }

  #banner(gap: number): void {
    if (!this.#isBannerDue) return;
    this.#isBannerDue = false;
    const banner = this.#options.banner!;
    const style = `P_banner_${String(gap).replace('.', '_')}`;
    this.#style('fr_banner', () => BANNER_FRAME_STYLE);
    this.#style('T_banner', () => BANNER_TEXT_STYLE);
    this.#style(
      style,
      () =>
        `<style:style style:name="${style}" style:family="paragraph" style:parent-style-name="Compact">` +
        `<style:paragraph-properties fo:text-align="center" fo:margin-top="${gap}in" fo:margin-bottom="0in"/></style:style>`,
    );
    this.media.push({ name: BANNER_LOGO, content: banner.png, type: 'image/png' });
    this.#body.push(`<text:p text:style-name="${style}">${bannerXml(banner)}</text:p>`);
  }

  #section(section: BookSection): void {
    if (section.kind === 'notes') return; // the word processor sets them itself
    if (this.#body.length) this.#isBreakDue = true;
    if (section.kind === 'part') {
      this.#heading(1, [{ text: section.heading, b: true }]);
      this.#isBreakDue = true;
      return;
    }
    if (section.heading) this.#heading(1, [{ text: section.heading }]);
    if (section.kind === 'sources') this.#sources(section.data);
    else this.#blocks(section.blocks);
    if (this.#frames.length) this.#paragraph('Text_20_body', '');
  }

  #sources({ numbered, groups }: SourceList): void {
    for (const group of groups) {
      if (group.heading) this.#heading(2, [{ text: group.heading }]);
      for (const { label, runs } of group.entries)
        this.#paragraph(
          'Bibliography_20_1',
          (numbered && label ? `${textXml(label)}<text:tab/>` : '') + this.#runs(runs),
        );
    }
  }

  #blocks(blocks: readonly Block[]): void {
    for (const [block, isFirst] of withFirstParagraphs(blocks)) {
      switch (block.type) {
        case 'hr':
          this.#paragraph('Text_20_body', textXml(sceneBreakText(this.#options.sceneBreaks)));
          break;
        case 'pagebreak':
          this.#isBreakDue = true;
          break;
        case 'blank':
          this.#paragraph('Text_20_body', '');
          break;
        case 'figure':
          this.#figure(block.figure);
          break;
        case 'h':
          this.#heading(block.level > 2 ? 3 : 2, block.runs, this.#content(block));
          break;
        default:
          this.#text(block, isFirst);
      }
    }
  }

  #text(block: Block, isFirst: boolean): void {
    const { list } = block;
    const content = this.#content(block);
    const look = { isFromRight: areReadFromRight(block.runs) };
    if (list) {
      // Only an item's first paragraph has its mark; the others stand under its words.
      const mark = list.continued ? '    ' : list.ordered ? `${list.index}. ` : '• ';
      this.#paragraph('Compact', textXml('    '.repeat(list.depth - 1) + mark) + content, look);
    } else this.#paragraph(block.quote ? 'Quotations' : isFirst ? 'First_20_Paragraph' : 'Text_20_body', content, look);
  }

  #figure(fig: Extract<Block, { type: 'figure' }>['figure']): void {
    const picture = this.#options.pictures?.get(fig.src);
    if (!picture) {
      if (fig.caption) this.#paragraph('Caption', textXml(`[Picture missing: ${fig.caption}]`));
      return;
    }
    const n = ++this.#counts.picture;
    const name = `Pictures/image${n}.${picture.type === 'png' ? 'png' : 'jpg'}`;
    this.media.push({ name, content: () => readUpright(picture), type: `image/${picture.type}` });
    const { page = docPage() } = this.#options;
    const fitted = fittedFigure(fig, picture, normalizeCaptionStyle(this.#m.captionStyle), page);
    const { frame, caption, styles } = figureXml(fitted, picture, name, n, docTextWidth(page));
    for (const [style, xml] of styles) this.#style(style, () => xml);
    if (isWrapped(fitted)) this.#frames.push(frame);
    else {
      this.#paragraph('Figure', frame, { centered: true, isKept: caption !== '' });
      this.#body.push(caption);
    }
  }

  #content({ runs, notes = [] }: Block): string {
    return notes.map((note) => this.#annotation(note)).join('') + this.#runs(runs);
  }

  #annotation({ text, updated, created }: StickyNote): string {
    const date = (updated || created || new Date().toISOString()).replace(/Z$/, '');
    const lines = text.split(/\r?\n/).map((line) => `<text:p>${textXml(line)}</text:p>`);
    const author = textOf(this.#m.author) || 'Author';
    return (
      `<office:annotation><dc:creator>${escapeXml(author)}</dc:creator><dc:date>${escapeXml(date)}</dc:date>` +
      `${lines.join('')}</office:annotation>`
    );
  }

  #runs(runs: readonly Run[]): string {
    return runsXml(runs, (run) => this.#note(run));
  }

  #note({ ref }: TextRun): string | null {
    const note = this.#refs?.notes.get(ref!);
    if (!note) return null;
    const kind = note.placement === 'back' ? 'endnote' : 'footnote';
    const n = ++this.#counts[kind];
    const label = this.#label(note, n);
    const style = kind === 'endnote' ? 'Endnote' : 'Footnote';
    const styleOf = (para: readonly Run[]) =>
      areReadFromRight(para) ? this.#derived(style, { isFromRight: true }) : style;
    const paras = (note.paras.length ? note.paras : [[]]).map(
      (para) => `<text:p text:style-name="${styleOf(para)}">${runsXml(para)}</text:p>`,
    );
    return (
      `<text:note text:id="${kind === 'endnote' ? 'edn' : 'ftn'}${n}" text:note-class="${kind}">` +
      `<text:note-citation${attributes({ 'text:label': label })}>${escapeXml(label ?? n)}</text:note-citation>` +
      `<text:note-body>${paras.join('')}</text:note-body></text:note>`
    );
  }

  /** The marker of a note that the word processor cannot number. */
  #label(note: ReferenceNote, n: number): string | undefined {
    if (note.placement === 'back') return note.markers === 'symbols' ? noteMarker(n, 'symbols') : undefined;
    return this.#footSeries && odfLabels(this.#footSeries) ? note.marker : undefined;
  }
}

const BANNER_LOGO = 'Pictures/marrowleaf-logo.png';

const bannerXml = ({ text, url }: ExportBanner): string =>
  `<text:a xlink:type="simple" xlink:href="${escapeXml(url)}"><draw:frame draw:style-name="fr_banner" ` +
  `draw:name="${BANNER_LOGO_NAME}" text:anchor-type="as-char" svg:width="0.24in" svg:height="0.24in" draw:z-index="99">` +
  `${imageXml(BANNER_LOGO, BANNER_LOGO_NAME)}</draw:frame>` +
  `<text:span text:style-name="T_banner">${textXml(`  ${text}`)}</text:span></text:a>`;

const BANNER_FRAME_STYLE =
  '<style:style style:name="fr_banner" style:family="graphic"><style:graphic-properties draw:stroke="none" ' +
  'draw:fill="none" style:vertical-pos="middle" style:vertical-rel="text" style:run-through="foreground"/></style:style>';
const BANNER_TEXT_STYLE =
  '<style:style style:name="T_banner" style:family="text">' +
  `<style:text-properties fo:color="#1e4f9c"${attributes(letters('9pt'))}/></style:style>`;
