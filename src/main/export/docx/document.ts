import { normalizeCaptionStyle } from '../../../shared/book/captions.ts';
import { authorLine, hasCopyrightInfo } from '../../../shared/book/copyright.ts';
import { type DocPage, docPage, docTextWidth, twips } from '../../../shared/book/docPages.ts';
import type { Block, Manifest, NoteMarkers, Run, StickyNote } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import type { BookReferences, ReferenceNote, SourceList } from '../../../shared/references/bookReferences.ts';
import { escapeXml } from '../../xml.ts';
import { type BookSection, bookSections, withFirstParagraphs } from '../bookSections.ts';
import { copyrightLines, type ExportOptions, sceneBreakText } from '../exportOptions.ts';
import { fittedFigure } from '../figures.ts';
import type { Pictures } from '../loadPictures.ts';
import { areReadFromRight } from '../readingDirection.ts';
import { bannerDocxXml, figureDocxXml } from './figure.ts';
import { DECLARATION, declare, paragraph, runXml, size, textRun } from './xml.ts';

/** Word's own name for each way of marking notes. */
const WORD_NUM_FMT: Record<NoteMarkers, string> = {
  numbers: 'decimal',
  letters: 'lowerLetter',
  roman: 'lowerRoman',
  symbols: 'chicago',
};

const PAGE_BREAK = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';

/** A paragraph that can begin a page by itself, up to where it says so. */
const BEGINNING = /^<w:p><w:pPr><w:pStyle[^>]*>(?:<w:keepNext\/>)?/;

/** The body with its page breaks. One of its own after a full page would stand on the next one, and leave that empty. */
const withPageBreaks = (body: readonly string[]): string =>
  body
    .map((xml, at) => {
      if (xml === PAGE_BREAK) return BEGINNING.test(body[at + 1] ?? '') ? '' : xml;
      return body[at - 1] === PAGE_BREAK ? xml.replace(BEGINNING, '$&<w:pageBreakBefore/>') : xml;
    })
    .join('');

/** What the document refers to and its package has to hold, each in the order of its ids. */
export interface DocumentParts {
  comments: StickyNote[];
  footnotes: ReferenceNote[];
  endnotes: ReferenceNote[];
}

type DocumentOptions = Pick<
  ExportOptions,
  'pcn' | 'includeTitlePage' | 'sceneBreaks' | 'pictures' | 'notes' | 'page' | 'banner' | 'refs'
>;

/** The text of a book as a Word document; fills `parts` with the notes and comments that it refers to. */
export function buildDocumentXml(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  options: DocumentOptions,
  parts: DocumentParts = { comments: [], footnotes: [], endnotes: [] },
): string {
  return new DocumentWriter(m, options, parts).write(texts);
}

const heading = (text: string, level = 1): string => {
  const isFromRight = areReadFromRight([{ text }]);
  return paragraph(runXml({ text }, '', isFromRight), { style: `Heading${level}`, isFromRight });
};

const FIRST_FOOTNOTE = /<w:r><w:rPr><w:rStyle w:val="FootnoteReference"\/><\/w:rPr><w:footnoteReference w:id="1"\/>/;

class DocumentWriter {
  readonly #m: Manifest;
  readonly #options: DocumentOptions;
  readonly #parts: DocumentParts;
  readonly #refs: BookReferences | null;
  readonly #page: DocPage;
  readonly #pictures: Pictures;
  readonly #body: string[] = [];
  readonly #sections: WordSections;
  #isBannerDue: boolean;
  /** Drawings of pictures so far: each needs an id of its own, also where a picture is used again. */
  readonly #drawn = new Set<number>();

  constructor(m: Manifest, options: DocumentOptions, parts: DocumentParts) {
    this.#m = m;
    this.#options = options;
    this.#parts = parts;
    this.#refs = options.refs ?? null;
    this.#page = options.page ?? docPage();
    this.#pictures = options.pictures ?? new Map();
    this.#sections = new WordSections(this.#refs, this.#page);
    this.#isBannerDue = Boolean(options.banner);
  }

  write(texts: Readonly<Record<string, string>>): string {
    const { includeTitlePage = true, notes = null } = this.#options;
    if (includeTitlePage) this.#titlePage();
    if (hasCopyrightInfo(this.#m)) this.#copyrightPage();
    for (const section of bookSections(this.#m, texts, notes, this.#refs)) this.#section(section);
    while (this.#body.at(-1) === PAGE_BREAK) this.#body.pop();
    this.#banner(720);
    if (this.#parts.endnotes.length) {
      this.#breakPage();
      this.#body.push(heading(this.#refs!.plan.notesTitle)); // Word sets them after the last paragraph
    }
    const content = withPageBreaks(this.#body) + this.#sections.properties();
    return `${DECLARATION}<w:document${declare('w', 'r', 'wp', 'a', 'pic')}><w:body>${content}</w:body></w:document>`;
  }

  #banner(before: number): void {
    if (!this.#isBannerDue) return;
    this.#isBannerDue = false;
    this.#body.push(bannerDocxXml(this.#options.banner!, before));
  }

  #breakPage(): void {
    if (this.#body.length && this.#body.at(-1) !== PAGE_BREAK) this.#body.push(PAGE_BREAK);
  }

  #titlePage(): void {
    const line = (text: string, properties: string) =>
      text && this.#body.push(paragraph(textRun(text, properties), { style: 'BodyText', align: 'center' }));
    line(textOf(this.#m.title) || ' ', `<w:b/><w:bCs/>${size(56)}`);
    line(textOf(this.#m.subtitle), `<w:i/><w:iCs/>${size(32)}`);
    line(authorLine(this.#m), size(32));
    this.#banner(2880);
  }

  #copyrightPage(): void {
    this.#breakPage();
    for (const line of copyrightLines(this.#m, this.#options.pcn)) {
      const properties = line.blank ? '' : `${line.bold ? '<w:b/><w:bCs/>' : ''}${line.italic ? '<w:i/><w:iCs/>' : ''}`;
      const text = line.blank ? '' : textRun(line.text, properties + size(20));
      this.#body.push(paragraph(text, { style: 'Compact', align: 'center' }));
    }
    this.#banner(360);
  }

  #section(section: BookSection): void {
    if (section.kind === 'notes') return; // its notes are Word's own
    const ended = this.#sections.enter(section);
    if (ended && this.#body.length) {
      if (this.#body.at(-1) === PAGE_BREAK) this.#body.pop();
      this.#body.push(`<w:p><w:pPr>${ended}</w:pPr></w:p>`); // the next section begins on a new page
    } else this.#breakPage();

    if (section.kind === 'part') {
      this.#body.push(
        paragraph(textRun(section.heading, `<w:b/><w:bCs/>${size(40)}`), { style: 'Heading1' }),
        PAGE_BREAK,
      );
      return;
    }
    if (section.heading) this.#body.push(heading(section.heading));
    if (section.kind === 'sources') this.#sources(section.data);
    else this.#blocks(section.blocks);
  }

  #sources({ numbered, groups }: SourceList): void {
    const indent = numbered ? 'w:left="567" w:hanging="567"' : 'w:left="720" w:hanging="720"';
    for (const group of groups) {
      if (group.heading) this.#body.push(heading(group.heading, 2));
      for (const { label, runs } of group.entries) {
        const mark = numbered && label ? `${textRun(label)}<w:r><w:tab/></w:r>` : '';
        this.#body.push(paragraph(mark + this.#runs(runs), { style: 'Bibliography', indent }));
      }
    }
  }

  #blocks(blocks: readonly Block[]): void {
    for (const [block, isFirst] of withFirstParagraphs(blocks)) {
      switch (block.type) {
        case 'hr':
          this.#body.push(paragraph(textRun(sceneBreakText(this.#options.sceneBreaks)), { style: 'BodyText' }));
          break;
        case 'pagebreak':
          this.#body.push(PAGE_BREAK);
          break;
        case 'blank':
          this.#body.push(paragraph('', { style: 'BodyText' }));
          break;
        case 'figure':
          this.#figure(block.figure);
          break;
        case 'h':
          this.#body.push(
            paragraph(this.#content(block), {
              style: block.level > 2 ? 'Heading3' : 'Heading2',
              isFromRight: areReadFromRight(block.runs),
            }),
          );
          break;
        default:
          this.#body.push(this.#paragraph(block, isFirst));
      }
    }
  }

  #paragraph(block: Block, isFirst: boolean): string {
    const content = this.#content(block);
    const { list } = block;
    const isFromRight = areReadFromRight(block.runs);
    if (!list) {
      const style = block.quote ? 'BlockText' : isFirst ? 'FirstParagraph' : 'BodyText';
      return paragraph(content, { style, isFromRight });
    }
    const left = `w:left="${720 * list.depth}"`;
    // Only an item's first paragraph has its mark; the others stand under its words.
    if (list.continued) return paragraph(content, { style: 'Compact', isFromRight, indent: left });
    const mark = textRun(list.ordered ? `${list.index}. ` : '• ');
    return paragraph(mark + content, { style: 'Compact', isFromRight, indent: `${left} w:hanging="360"` });
  }

  #figure(fig: Extract<Block, { type: 'figure' }>['figure']): void {
    const picture = this.#pictures.get(fig.src);
    if (picture) {
      const id = this.#drawn.has(1000 + picture.n)
        ? 1000 + this.#pictures.size + this.#drawn.size + 1
        : 1000 + picture.n;
      this.#drawn.add(id);
      const caption = normalizeCaptionStyle(this.#m.captionStyle);
      const fitted = fittedFigure(fig, picture, caption, this.#page);
      this.#body.push(figureDocxXml(fitted, picture, caption, docTextWidth(this.#page), id));
    } else if (fig.caption) {
      const missing = textRun(`[Picture missing: ${fig.caption}]`, '<w:i/><w:iCs/>');
      this.#body.push(paragraph(missing, { style: 'ImageCaption' }));
    }
  }

  /** A block's words, with the writer's comments on them. */
  #content({ runs, notes = [] }: Block): string {
    const { comments } = this.#parts;
    const ids = notes.map((note) => comments.push(note) - 1);
    const starts = ids.map((id) => `<w:commentRangeStart w:id="${id}"/>`);
    const ends = ids.map(
      (id) =>
        `<w:commentRangeEnd w:id="${id}"/><w:r><w:rPr><w:rStyle w:val="CommentReference"/></w:rPr>` +
        `<w:commentReference w:id="${id}"/></w:r>`,
    );
    const words = this.#runs(runs);
    // LibreOffice gives all footnotes a wrong text when a comment ends behind the first of them, in its paragraph.
    const end = FIRST_FOOTNOTE.exec(words)?.index ?? words.length;
    return [...starts, words.slice(0, end), ...ends, words.slice(end)].join('');
  }

  #runs(runs: readonly Run[]): string {
    const isFromRight = areReadFromRight(runs);
    return runs.map((run) => this.#noteReference(run) ?? runXml(run, '', isFromRight)).join('');
  }

  /** Word numbers its notes itself, so their markers are not written. */
  #noteReference(run: Run): string | undefined {
    const note = run.text !== undefined && run.ref ? this.#refs?.notes.get(run.ref) : undefined;
    if (!note) return undefined;
    const isEndnote = note.placement === 'back';
    const id = this.#parts[isEndnote ? 'endnotes' : 'footnotes'].push(note);
    if (!isEndnote) this.#sections.countFootnote();
    const name = isEndnote ? 'endnote' : 'footnote';
    return `<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr><w:${name}Reference w:id="${id}"/></w:r>`;
  }
}

/**
 * Word can begin to count footnotes anew only on each page or in each section of its own. So where the book counts them by
 * chapter or part, each of these becomes a section.
 */
class WordSections {
  readonly #page: DocPage;
  readonly #footnotes: ReferenceNote | undefined;
  readonly #endnotes: ReferenceNote | undefined;
  readonly #isGrouped: boolean;
  readonly #counts = new Map<string, number>();
  #group: string | undefined;
  #start = 1;

  constructor(refs: BookReferences | null, page: DocPage) {
    this.#page = page;
    const notes = [...(refs?.notes.values() ?? [])];
    this.#footnotes = notes.find(({ placement }) => placement !== 'back');
    this.#endnotes = notes.find(({ placement }) => placement === 'back');
    this.#isGrouped = this.#footnotes?.numbering === 'chapter' || this.#footnotes?.numbering === 'part';
  }

  countFootnote(): void {
    if (this.#group !== undefined) this.#counts.set(this.#group, (this.#counts.get(this.#group) ?? 0) + 1);
  }

  /** Goes on to a section of the book; answers the properties of Word's section that ends there, if one does. */
  enter({ id, part, area }: BookSection): string | undefined {
    if (!this.#isGrouped) return undefined;
    const group = this.#footnotes!.numbering === 'chapter' ? id : part ? `part:${part}` : area;
    const ended = this.#group !== undefined && group !== this.#group ? this.properties() : undefined;
    if (this.#group === undefined || ended) this.#start = (this.#counts.get(group) ?? 0) + 1;
    this.#group = group;
    return ended;
  }

  properties(): string {
    const { w, h, margin } = this.#page;
    const around = twips(margin);
    return (
      `<w:sectPr>${this.#footnoteProperties()}${this.#endnoteProperties()}` +
      `<w:pgSz w:w="${twips(w)}" w:h="${twips(h)}"/>` +
      `<w:pgMar w:top="${around}" w:right="${around}" w:bottom="${around}" w:left="${around}" ` +
      'w:header="720" w:footer="720" w:gutter="0"/></w:sectPr>'
    );
  }

  #footnoteProperties(): string {
    if (!this.#footnotes) return '<w:footnotePr><w:numRestart w:val="eachSect"/></w:footnotePr>';
    const { markers, numbering } = this.#footnotes;
    const restart = { page: 'eachPage', book: 'continuous', chapter: 'eachSect', part: 'eachSect' }[numbering];
    return (
      `<w:footnotePr><w:numFmt w:val="${numFmt(markers)}"/><w:numStart w:val="${this.#start}"/>` +
      `<w:numRestart w:val="${restart}"/></w:footnotePr>`
    );
  }

  #endnoteProperties(): string {
    if (!this.#endnotes) return '';
    const format = `<w:numFmt w:val="${numFmt(this.#endnotes.markers)}"/>`;
    return `<w:endnotePr>${format}<w:numRestart w:val="continuous"/></w:endnotePr>`;
  }
}

export const numFmt = (markers: NoteMarkers | undefined): string => escapeXml(WORD_NUM_FMT[markers!] ?? 'decimal');
