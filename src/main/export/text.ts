import { noteLine } from '../../shared/book/comments.ts';
import { authorLine, hasCopyrightInfo } from '../../shared/book/copyright.ts';
import { runsText } from '../../shared/book/markdown/index.ts';
import type { Block, Manifest, Run } from '../../shared/book/types.ts';
import { textOf } from '../../shared/book/values.ts';
import type { BookReferences, ReferenceNote } from '../../shared/references/bookReferences.ts';
import { type BookSection, bookSections } from './bookSections.ts';
import { copyrightLines, type ExportOptions, sceneBreakText } from './exportOptions.ts';

const GAP = ['', ''];
const INDENT = '    ';

/** A whole book as one plain-text document, with the line ends of Windows. */
export function buildText(m: Manifest, texts: Readonly<Record<string, string>>, options: ExportOptions = {}): string {
  const { pcn, includeTitlePage = true, sceneBreaks, includeNotes = false, notes, banner, refs = null } = options;
  const lines: string[] = [];
  let dueBanner = banner ? `${banner.text}: ${banner.url}` : undefined;
  const addBanner = (...before: string[]): void => {
    if (dueBanner) lines.push(...before, dueBanner);
    dueBanner = undefined;
  };

  if (includeTitlePage) {
    lines.push(textOf(m.title));
    if (textOf(m.subtitle)) lines.push(textOf(m.subtitle));
    if (authorLine(m)) lines.push('', authorLine(m));
    addBanner(...GAP);
    lines.push(...GAP);
  }
  if (hasCopyrightInfo(m)) {
    lines.push(...copyrightLines(m, pcn).map(({ text = '' }) => text));
    addBanner('');
    lines.push(...GAP);
  }
  const writer = new SectionWriter(refs, sceneBreakText(sceneBreaks));
  for (const section of bookSections(m, texts, includeNotes ? notes : null, refs))
    lines.push(...(section.heading ? [section.heading, ''] : []), ...writer.write(section), ...GAP);
  lines.length = lines.findLastIndex((line) => line.trim()) + 1;
  addBanner(...GAP);
  return `${lines.join('\n').replace(/\r\n?|\n/g, '\r\n')}\r\n`;
}

class SectionWriter {
  readonly #refs: BookReferences | null;
  readonly #sceneBreak: string;

  constructor(refs: BookReferences | null, sceneBreak: string) {
    this.#refs = refs;
    this.#sceneBreak = sceneBreak;
  }

  write(section: BookSection): string[] {
    if (section.kind === 'notes')
      return section.data.groups.flatMap(({ heading, notes }) => [
        ...headingLines(heading),
        ...notes.flatMap((id) => this.#noteLines(this.#refs?.notes.get(id))),
      ]);
    if (section.kind === 'sources')
      return section.data.groups.flatMap(({ heading, entries }) => [
        ...headingLines(heading),
        ...entries.flatMap(({ label, runs }) => [
          (section.data.numbered && label ? `${label} ` : '') + this.#text(runs),
          '',
        ]),
      ]);
    const bottom = section.blocks
      .flatMap(({ runs }) => runs.flatMap((run) => (run.text !== undefined && run.ref) || []))
      .flatMap((id) => this.#refs?.notes.get(id) ?? [])
      .filter(({ placement }) => placement === 'bottom');
    return [
      ...section.blocks.flatMap((block) => [
        ...this.#blockLines(block),
        ...(block.notes ?? []).flatMap((note) => [`[Note ${noteLine(note)}]`, '']),
      ]),
      ...(bottom.length > 0 ? ['Notes', '', ...bottom.flatMap((note) => this.#noteLines(note))] : []),
    ];
  }

  /** Markers and other superscripts stand in brackets where the book's notes print. */
  #text(runs: readonly Run[]): string {
    if (!this.#refs) return runsText(runs);
    return runs.map((run) => (run.text && (run.ref || run.sup) ? `[${run.text}]` : runsText([run]))).join('');
  }

  #noteLines(note: ReferenceNote | undefined): string[] {
    if (!note) return [];
    const [first = '', ...further] = note.paras.map((para) => this.#text(para));
    return [`[${note.marker}] ${first}`.trimEnd(), ...further.map((text) => INDENT + text), ''];
  }

  #blockLines(block: Block): string[] {
    switch (block.type) {
      case 'hr':
        return [this.#sceneBreak, ''];
      case 'pagebreak':
      case 'blank':
        return [''];
      case 'figure':
        return [block.figure.caption ? `[Picture: ${block.figure.caption}]` : '[Picture]', ''];
      default: {
        const text = listMark(block) + this.#text(block.runs);
        return [block.quote ? text.replace(/^/gm, INDENT) : text, ''];
      }
    }
  }
}

const headingLines = (heading: string | null): string[] => (heading ? [heading, ''] : []);

/** The mark of a list item before its first paragraph; the others stand under its text. */
function listMark({ type, list }: Block): string {
  if (!list || type !== 'p') return '';
  const mark = `${list.ordered ? `${list.index}.` : '•'} `;
  return '  '.repeat(list.depth - 1) + (list.continued ? ' '.repeat(mark.length) : mark);
}
