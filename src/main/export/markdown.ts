import { posix } from 'node:path';
import { noteLine } from '../../shared/book/comments.ts';
import { authorLine, hasCopyrightInfo } from '../../shared/book/copyright.ts';
import { IMAGE_DIR, pictureLine } from '../../shared/book/images/index.ts';
import { nodesToMd, notesToMd, runsToMd } from '../../shared/book/markdown/index.ts';
import type { Block, Manifest, Run } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import { BANNER_LOGO_NAME } from '../../shared/brand.ts';
import type { BookReferences, SourceList } from '../../shared/references/bookReferences.ts';
import { bookSections } from './bookSections.ts';
import { copyrightLines, type ExportOptions, sceneBreakText } from './exportOptions.ts';
import { ListMarks } from './listMarks.ts';
import type { Pictures } from './loadPictures.ts';

/** The banner's logo among the pictures of a Markdown export. */
const MD_BANNER_LOGO = 'marrowleaf-logo.png';

/** Where a picture of the book lies in the folder beside the file: `images/maps/a.png` at `maps/a.png`. */
function besidePath(src: string): string {
  const path = posix.normalize(src.replaceAll('\\', '/'));
  return path.startsWith(`${IMAGE_DIR}/`) ? path.slice(IMAGE_DIR.length + 1) : path;
}

/** The logo's name; another one where a picture of the book has it. */
function logoName(pictures: Pictures | undefined): string {
  const taken = new Set(Array.from(pictures?.keys() ?? [], (src) => besidePath(src).toLowerCase()));
  let name = MD_BANNER_LOGO;
  for (let n = 2; taken.has(name); n++) name = MD_BANNER_LOGO.replace('.', `-${n}.`);
  return name;
}

/** What the file's links lead to, by its path in the folder beside it. */
export async function picturesBeside({ pictures, banner }: ExportOptions): Promise<Map<string, Uint8Array>> {
  const files = new Map<string, Uint8Array>();
  for (const [src, picture] of pictures ?? []) if (picture) files.set(besidePath(src), await picture.read());
  if (banner) files.set(logoName(pictures), banner.small);
  return files;
}

/** A path as it stands in a link. */
const address = (path: string): string =>
  path
    .split('/')
    .map((name) => encodeURIComponent(name).replace(/[()*']/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`))
    .join('/');

const plain = (text: string): string => runsToMd([{ text }]);
const heading = (level: number, text: string): string => nodesToMd([{ type: 'h', level, runs: [{ text }] }]);
const quoted = (text: string): string => text.replace(/^(?=.)/gm, '> ').replace(/^$/gm, '>');

/** A whole book as one Markdown document. */
export function buildMarkdown(
  m: Manifest,
  texts: Readonly<Record<string, string>>,
  options: ExportOptions = {},
): string {
  const { pcn, includeTitlePage = true, sceneBreaks, imagePrefix = `${IMAGE_DIR}/` } = options;
  const { includeNotes = false, notes, banner, refs = null, pictures } = options;
  const entries: string[] = [];
  const add = (...more: string[]): void => void entries.push(...more.filter(Boolean));

  let isBannerDue = Boolean(banner);
  const addBanner = (): void => {
    if (!banner || !isBannerDue) return;
    isBannerDue = false;
    add(`[![${BANNER_LOGO_NAME}](${address(imagePrefix + logoName(pictures))}) ${plain(banner.text)}](${banner.url})`);
  };

  if (includeTitlePage) {
    const subtitle = textOf(m.subtitle);
    add(heading(1, textOf(m.title)), runsToMd([{ text: subtitle, i: true }]), plain(authorLine(m)));
    addBanner();
  }
  if (hasCopyrightInfo(m)) {
    for (const line of copyrightLines(m, pcn))
      if (!line.blank) add(runsToMd([{ text: line.text, i: line.italic ?? false }]));
    addBanner();
  }

  const footnotes = new Footnotes(refs);
  const figure = (block: Block): string =>
    block.type === 'figure' ? pictureLine(block.figure, address(imagePrefix + besidePath(block.figure.src))) : '';
  for (const section of bookSections(m, texts, includeNotes ? notes : null, refs)) {
    if (section.kind === 'notes') continue; // its notes are footnotes
    add(heading(1, section.heading));
    if (section.kind === 'sources') add(...sourceEntries(section.data));
    add(...blockEntries(section.blocks, footnotes, { sceneBreak: sceneBreakText(sceneBreaks), figure }));
    add(footnotes.take());
  }
  addBanner();
  return `${entries.join('\n\n')}\n`;
}

const sourceEntries = ({ numbered, groups }: SourceList): string[] =>
  groups.flatMap((group) => [
    heading(2, group.heading ?? ''),
    ...group.entries.map(({ label, runs }) => runsToMd(numbered && label ? [{ text: `${label} ` }, ...runs] : runs)),
  ]);

/** Notes become the file's own footnotes, numbered through it; each section ends with the texts of its own. */
class Footnotes {
  readonly #refs: BookReferences | null;
  #taken = 0;
  #texts: string[] = [];

  constructor(refs: BookReferences | null) {
    this.#refs = refs;
  }

  add(text: string): number {
    return this.#taken + this.#texts.push(text);
  }

  /** Runs as Markdown, in which the markers of notes are footnotes. */
  write(runs: readonly Run[]): string {
    const withNotes = runs.map((run): Run => {
      const note = run.text !== undefined && run.ref ? this.#refs?.notes.get(run.ref) : undefined;
      if (!note) return run;
      const { b = false, i = false } = run;
      return { note: { text: note.paras.map((para) => runsToMd(para)).join('\n\n') }, b, i };
    });
    return runsToMd(withNotes, this);
  }

  take(): string {
    const texts = notesToMd(this.#texts, this.#taken + 1);
    this.#taken += this.#texts.length;
    this.#texts = [];
    return texts;
  }
}

interface BlockSigns {
  sceneBreak: string;
  figure(block: Block): string;
}

/** The blocks of a chapter. Those of one quotation are one entry, or each would be a quotation of its own. */
function blockEntries(blocks: readonly Block[], footnotes: Footnotes, signs: BlockSigns): string[] {
  const entries: string[] = [];
  const marks = new ListMarks();
  let isInQuote = false;
  const add = (text: string, isQuoted = false): void => {
    if (!text) return;
    if (isQuoted && isInQuote) entries.push(`${entries.pop()}\n>\n${quoted(text)}`);
    else entries.push(isQuoted ? quoted(text) : text);
    isInQuote = isQuoted;
  };
  for (const block of blocks) {
    const text = blockText(block, footnotes, signs);
    // A quotation inside an item stands in the item; any other holds the whole list.
    const isInItem = block.quote && block.list?.continued === true && marks.isOpen && !isInQuote;
    if (block.type !== 'p' || !block.list || (block.quote !== isInQuote && !isInItem)) marks.end();
    if (isInItem) add(marks.inItem(quoted(text)));
    else add(block.type === 'p' && block.list ? marks.put(text, block.list) : text, block.quote);
    for (const note of block.notes ?? []) {
      const comment = quoted(runsToMd([{ text: 'Note', b: true }, { text: ` ${noteLine(note)}` }]));
      add(marks.inItem(comment), marks.isOpen && isInQuote);
    }
  }
  return entries;
}

function blockText(block: Block, footnotes: Footnotes, { sceneBreak, figure }: BlockSigns): string {
  switch (block.type) {
    case 'hr':
      return sceneBreak;
    case 'pagebreak':
      return '\\newpage';
    case 'blank':
      return '&nbsp;';
    case 'figure':
      return figure(block);
    case 'h':
      return `${'#'.repeat(Math.min(6, block.level + 1))} ${footnotes.write(block.runs)}`;
    default:
      return footnotes.write(block.runs);
  }
}
