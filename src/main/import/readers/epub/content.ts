import { countWords } from '../../../../shared/book/markdown/index.ts';
import { oneLine } from '../../../../shared/book/values.ts';
import {
  addScene,
  addText,
  type ImportParagraph,
  type ImportRun,
  paragraphOf,
  pictureParagraph,
} from '../../../../shared/import/paragraphs.ts';
import { childOf, descendantOf, elementsOf, type XmlNode } from '../xmlTree.ts';
import type { StyleSheet } from './looks.ts';
import { textIn } from './markup.ts';
import { isInBook, lookAt, OUTERMOST, type Place, placeIn, prefixOf } from './place.ts';

/** What one file of an e-book holds. */
export interface PageContent {
  paras: ImportParagraph[];
  /** Those that begin with a link to another place of the e-book, as the entries of its contents do. */
  entries: ReadonlySet<ImportParagraph>;
  words: number;
  /** How many links lead to other places of the e-book, and which share of the text they are. */
  links: number;
  linked: number;
}

export interface PageContext {
  styles: StyleSheet;
  /** Takes a picture by its address; nothing when the e-book does not have it. */
  pictureOf(address: string): string | undefined;
}

const BLOCKS = new Set(
  'address article aside blockquote body center dd details div dl dt fieldset figcaption figure footer form h1 h2 h3 h4 h5 h6 header hgroup li main ol p pre section summary table tbody td tfoot th thead tr ul'.split(
    ' ',
  ),
);
/** What is no text of the book. Labels are numbers in the margin, ruby text says how a sign is read. */
const SILENT = new Set(
  'head script style template audio video iframe object annotation label nav rt rp title'.split(' '),
);

export function readContent(root: XmlNode, context: PageContext): PageContent {
  const reader = new ContentReader(context);
  reader.read(root, OUTERMOST);
  return reader.finish();
}

class ContentReader {
  readonly #context: PageContext;
  readonly #paras: ImportParagraph[] = [];
  readonly #entries = new Set<ImportParagraph>();
  /** The paragraph under way, and what holds for it. */
  #runs: ImportRun[] = [];
  #place: Place | undefined;
  /** Another blank would be one too many. Looking at the end of a text that grows would copy it each time. */
  #isAfterBlank = true;
  #opensPage = true;
  /** Empty paragraphs since the last text. */
  #empty = 0;
  #letters = 0;
  #linkedLetters = 0;
  #links = 0;

  constructor(context: PageContext) {
    this.#context = context;
  }

  finish(): PageContent {
    this.#endParagraph();
    const paras = this.#paras.slice(0, this.#paras.findLastIndex(({ scene }) => !scene) + 1);
    const text = paras.findIndex(({ figure }) => !figure);
    for (const picture of paras.slice(0, Math.max(0, text))) picture.isAboveText = true;
    return {
      paras,
      entries: this.#entries,
      words: countWords(paras.map(({ text }) => text).join(' ')),
      links: this.#links,
      linked: this.#linkedLetters / (this.#letters || 1),
    };
  }

  read(parent: XmlNode, place: Place): void {
    for (const child of parent.children)
      if (typeof child === 'string') this.#addText(child, place);
      else this.#readElement(child, place);
  }

  #readElement(node: XmlNode, around: Place): void {
    const { name, attributes } = node;
    const look = lookAt(node, this.#context.styles);
    const purpose = `${attributes.type ?? ''} ${attributes.role ?? ''}`;
    const isSilent = SILENT.has(name) || /\b(?:doc-)?pagebreak\b/.test(purpose);
    if (isSilent || look.hidden || attributes.hidden !== undefined) return;

    const place = placeIn(node, around, look);
    if (name === 'br') this.#breakLine();
    else if (name === 'hr' || isScene(node)) {
      this.#endParagraph();
      addScene(this.#paras);
    } else if (name === 'img' || name === 'image') this.#addPicture(node, place);
    else if (name === 'a' && isInBook(attributes.href)) this.#readLink(node, place, /\bnoteref\b/.test(purpose));
    else if (!BLOCKS.has(name)) this.read(node, place);
    else {
      this.#endParagraph();
      this.#opensPage ||= look.breakBefore ?? false;
      const { length } = this.#paras;
      if (name === 'figure') this.#readFigure(node, place);
      else if (name === 'ol' || name === 'ul') this.#readList(node, place);
      else this.read(node, place);
      this.#endParagraph();
      if (name === 'p' && !place.item && this.#paras.length === length && showsLine(node)) this.#empty++;
    }
  }

  #addText(text: string, place: Place): void {
    if (!place.isVerbatim) this.#write(text, place);
    else
      for (const [at, line] of text.split(/\r\n?|\n/).entries()) {
        if (at > 0) this.#breakLine();
        this.#write(line, place);
      }
  }

  #write(text: string, place: Place): void {
    const flat = text.replace(/[ \t\r\n\f]+/g, ' ');
    const added = this.#isAfterBlank ? flat.replace(/^ /, '') : flat;
    if (!added) return;
    this.#isAfterBlank = added.endsWith(' ');
    this.#place ??= place;
    addText(this.#runs, added, place.marks);
    this.#letters += added.length;
    if (place.isLink) this.#linkedLetters += added.length;
  }

  #breakLine(): void {
    if (this.#runs.length) this.#runs.push({ br: true });
    this.#isAfterBlank = true;
  }

  #endParagraph(): void {
    const end = this.#runs.findLastIndex(({ text }) => text?.trim());
    const [place, last] = [this.#place, this.#runs[end]];
    if (place && last?.text) {
      const runs = [...this.#runs.slice(0, end), { ...last, text: last.text.trimEnd() }];
      const prefix = prefixOf(place);
      const { center, level, item } = place;
      const para = paragraphOf(runs, {
        ...{ center, level, pageBreakBefore: this.#opensPage, emptyBefore: this.#empty },
        ...(prefix && { prefix }),
      });
      this.#paras.push(para);
      if (place.isLink) this.#entries.add(para);
      this.#opensPage = false;
      this.#empty = 0;
      if (item) item.hasBegun = true;
    }
    this.#runs = [];
    this.#isAfterBlank = true;
    this.#place = undefined;
  }

  /** A picture inside a paragraph goes before it. That of a single letter is the first one of a chapter. */
  #addPicture({ attributes }: XmlNode, place: Place, caption = ''): void {
    const alt = attributes.alt?.trim() ?? '';
    if (/^\p{Lu}$/u.test(alt)) {
      this.#write(alt, place);
      return;
    }
    const imageId = this.#context.pictureOf(attributes.src ?? attributes.href ?? '');
    if (imageId !== undefined) this.#paras.push(pictureParagraph({ imageId, caption, ...(alt && { alt }) }));
  }

  #readFigure(figure: XmlNode, place: Place): void {
    const caption = childOf(figure, 'figcaption');
    const [picture, ...more] = picturesIn(figure);
    const isCaptioned = picture && !more.length && caption && !picturesIn(caption).length;
    if (!isCaptioned) {
      this.read(figure, place);
      return;
    }
    this.#addPicture(picture, place, oneLine(textIn(caption)));
    this.read(withoutPictures({ ...figure, children: figure.children.filter((child) => child !== caption) }), place);
  }

  #readList(list: XmlNode, place: Place): void {
    let number = Number.parseInt(list.attributes.start ?? '', 10) || 1;
    for (const child of elementsOf(list)) {
      const mark = list.name === 'ol' ? `${number}. ` : '- ';
      if (child.name === 'li') number++;
      this.#readElement(child, child.name === 'li' ? { ...place, item: { mark, hasBegun: false } } : place);
    }
  }

  #readLink(link: XmlNode, place: Place, isNote: boolean): void {
    this.#links++;
    const text = textIn(link).trim();
    const isRaised = place.isRaised || childOf(link, 'sup') !== undefined;
    // A note's text stands elsewhere in the e-book: its number, in brackets, leads there.
    if (text && (isNote || (isRaised && /^\W*(?:\w{1,3}\W*)?$/.test(text))))
      this.#write(`[${text.replace(/^[[(]|[\])]$/g, '')}]`, place);
    else this.read(link, place);
  }
}

/** Whether a paragraph is a scene break by its own account, as this program's e-books have them: an ornament or space. */
const isScene = (node: XmlNode): boolean =>
  node.name === 'p' && node.attributes.class === 'scene' && !/[\p{L}\p{N}]/u.test(textIn(node));

/** Whether a paragraph without words has the height of a line. One that holds nothing at all is not shown. */
const showsLine = (node: XmlNode): boolean => textIn(node).includes('\u00a0') || descendantOf(node, 'br') !== undefined;

const isPicture = ({ name }: XmlNode): boolean => name === 'img' || name === 'image';

const picturesIn = (node: XmlNode): XmlNode[] =>
  elementsOf(node).flatMap((child) => (isPicture(child) ? child : picturesIn(child)));

const withoutPictures = (node: XmlNode): XmlNode => ({
  ...node,
  children: node.children.flatMap((child) => {
    if (typeof child === 'string') return child;
    return isPicture(child) ? [] : withoutPictures(child);
  }),
});
