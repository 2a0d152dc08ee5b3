import { clamp } from '../../../../shared/book/values.ts';
import { BANNER_LOGO_NAME } from '../../../../shared/brand.ts';
import {
  addScene,
  addText,
  type ImportParagraph,
  type ImportRun,
  paragraphOf,
  type ReaderResult,
  type RunMarks,
} from '../../../../shared/import/paragraphs.ts';
import { type Archive, openArchive } from '../archive.ts';
import { propertyOf } from '../properties.ts';
import { childOf, elementsOf, type XmlNode, xmlText, xmlTree } from '../xmlTree.ts';
import { type ResolvedStyle, StyleTable } from './styles.ts';

/** Reads an OpenDocument text: its text with headings and looks, but without pictures, notes and frames. */
export async function readOdt(bytes: Buffer): Promise<ReaderResult> {
  const archive = await openArchive(bytes);
  await refuseEncrypted(archive);
  const content = await archive.read('content.xml');
  if (!content) throw new Error('This is not an OpenDocument text file (content.xml is missing).');
  const styles = new StyleTable();
  const named = await archive.read('styles.xml');
  if (named) styles.collect(xmlTree(named));
  const root = xmlTree(content);
  if (root.name !== 'office:document-content') throw new Error('The OpenDocument file could not be read.');
  styles.collect(root);
  const body = childOf(childOf(root, 'office:body'), 'office:text');
  if (!body) throw new Error('This OpenDocument file has no text body (is it a spreadsheet or presentation?).');

  const reader = new BodyReader(styles);
  reader.readBlocks(body);
  const meta = await archive.read('meta.xml');
  const properties = meta ? xmlText(meta) : '';
  return {
    paras: reader.paras,
    coreTitle: propertyOf(properties, 'dc:title'),
    coreAuthor: propertyOf(properties, 'dc:creator', 'meta:initial-creator'),
    notes: reader.notes,
    graphics: reader.graphics,
  };
}

/** The files of a document with a password are in the package, but nobody can read them. */
async function refuseEncrypted(archive: Archive): Promise<void> {
  const manifest = await archive.read('META-INF/manifest.xml');
  if (manifest?.includes('encryption-data>'))
    throw new Error(
      'This document is protected with a password. Open it in the program it comes from, save it without the password, and import it again.',
    );
}

/** What is read as if its content stood in its place: tables are read cell by cell. */
const BLOCK_CONTAINERS = new Set(
  [
    'text:list text:list-item text:list-header text:numbered-paragraph text:section',
    'text:bibliography text:index-body text:index-title',
    'table:table table:table-row table:table-rows table:table-header-rows table:table-cell',
  ]
    .join(' ')
    .split(' '),
);
const INLINE_CONTAINERS = new Set(
  [
    'text:a draw:a text:meta text:meta-field loext:content-control text:ruby text:ruby-base',
    'text:bookmark-ref text:reference-ref text:note-ref text:sequence text:date text:time text:title text:subject',
    'text:author-name text:initial-creator text:creator text:user-defined text:user-field-get text:database-display',
    'text:variable-get text:variable-set text:variable-input text:expression text:conditional-text text:drop-down',
    'text:placeholder text:text-input text:bibliography-mark',
  ]
    .join(' ')
    .split(' '),
);

/** Pictures, text boxes and groups of them. */
const GRAPHICS = new Set(['draw:frame', 'draw:g', 'draw:custom-shape']);

/** What XML takes for white space. Other blanks, such as the one before a French question mark, are text. */
const BLANKS = /[ \t\r\n]+/g;
/** More spaces in a row are no text. */
const MAX_SPACES = 1000;

class BodyReader {
  readonly paras: ImportParagraph[] = [];
  notes = 0;
  /** Pictures and text boxes. */
  graphics = 0;
  readonly #styles: StyleTable;
  /** A page has ended, and the next text begins a new one. */
  #isBreakWaiting = false;
  /** Empty paragraphs since the last text. */
  #empty = 0;

  constructor(styles: StyleTable) {
    this.#styles = styles;
  }

  readBlocks(parent: XmlNode): void {
    for (const node of elementsOf(parent)) {
      if (node.name === 'text:p' || node.name === 'text:h') this.#readParagraph(node);
      else if (BLOCK_CONTAINERS.has(node.name)) this.readBlocks(node);
      else if (GRAPHICS.has(node.name)) this.graphics++;
      if (node.name === 'table:table-cell') this.#empty = 0; // each cell without text has one
    }
  }

  #readParagraph(node: XmlNode): void {
    const style = this.#styles.resolve('paragraph', node.attributes['text:style-name']);
    const runs: ImportRun[] = [];
    const { graphics } = this;
    this.#readInline(node, style, runs);
    const [first] = runs;
    if (first?.text) first.text = first.text.trimStart();
    const para = paragraphOf(
      runs.filter(({ br, text }) => br || text),
      {
        level: levelOf(node, style),
        styleName: style.display,
        center: style.center,
        pageBreakBefore: style.breakBefore || this.#isBreakWaiting,
        emptyBefore: this.#empty,
      },
    );
    if (para.text.trim()) {
      this.paras.push(para);
      this.#isBreakWaiting = style.breakAfter;
      this.#empty = 0;
    } else {
      if (style.display === 'Horizontal Line') addScene(this.paras);
      else if (this.graphics === graphics) this.#empty++;
      this.#isBreakWaiting ||= style.breakBefore || style.breakAfter;
    }
  }

  #readInline(parent: XmlNode, marks: RunMarks, runs: ImportRun[]): void {
    for (const node of parent.children) {
      if (typeof node === 'string') addText(runs, node.replace(BLANKS, ' '), marks);
      else if (node.name === 'text:span') this.#readInline(node, this.#marksOf(node, marks), runs);
      else if (node.name === 'text:s')
        addText(runs, ' '.repeat(clamp(Number(node.attributes['text:c'] ?? 1) || 0, 0, MAX_SPACES)), marks);
      else if (node.name === 'text:tab') addText(runs, ' ', marks);
      else if (node.name === 'text:line-break') runs.push({ br: true });
      else if (node.name === 'text:note') this.notes++;
      else if (GRAPHICS.has(node.name)) {
        if (node.attributes['draw:name'] !== BANNER_LOGO_NAME) this.graphics++;
      } else if (INLINE_CONTAINERS.has(node.name)) this.#readInline(node, marks, runs);
    }
  }

  /** Only a span's own style can turn off what the text around it has. */
  #marksOf(span: XmlNode, around: RunMarks): RunMarks {
    const style = this.#styles.resolve('text', span.attributes['text:style-name']);
    const isOn = (mark: 'b' | 'i' | 's') => style.own[mark] ?? (style[mark] || around[mark]);
    return { b: isOn('b') ?? false, i: isOn('i') ?? false, s: isOn('s') ?? false };
  }
}

/** 0 for the title, from 1 on for headings, null for text. */
function levelOf({ name, attributes }: XmlNode, { display, outline }: ResolvedStyle): number | null {
  if (display.toLowerCase() === 'title') return 0;
  if (name === 'text:h') return Number(attributes['text:outline-level']) || outline || 1;
  const heading = /^heading\s*(\d)/i.exec(display)?.[1];
  return outline || (heading ? Number(heading) : null);
}
