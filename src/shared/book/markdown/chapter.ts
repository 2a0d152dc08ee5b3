import { type FigureInput, figureToMd } from '../images/figure.ts';
import type { Run } from '../types.ts';
import { BLANK_LINE_MD, PAGE_BREAK_MD } from './bookBlocks.ts';
import { type NoteCollector, noteCollector } from './readerNotes.ts';
import { STANDARD_SCENE_BREAK } from './sceneBreaks.ts';
import { runsToMd } from './write.ts';

/** A chapter as it is written: quotes and list items hold blocks of their own. */
export type ChapterNode =
  | { type: 'p'; runs: readonly Run[] }
  | { type: 'h'; level: number; runs: readonly Run[] }
  | { type: 'figure'; figure: FigureInput }
  /** A scene break, a page break, and a blank line that the writer wants. */
  | { type: 'hr' | 'pagebreak' | 'blank' }
  | { type: 'quote'; blocks: readonly ChapterNode[] }
  | ListNode;

export interface ListNode {
  type: 'list';
  ordered: boolean;
  /** The first number of a numbered list; anything but a whole number of 0 or more counts as 1. */
  start?: number;
  items: readonly (readonly ChapterNode[])[];
}

/** A whole chapter in its stored form: its blocks, then the definitions of its notes. */
export function chapterToMd(nodes: readonly ChapterNode[], notes: NoteCollector = noteCollector()): string {
  const blocks = writeBlocks(nodes, notes, BLANK_LINE_MD);
  const isText = (block: string) => block !== BLANK_LINE_MD;
  const text = [...blocks.slice(blocks.findIndex(isText), blocks.findLastIndex(isText) + 1), notes.toMd()];
  const md = text.filter(Boolean).join('\n\n');
  return md && `${md}\n`;
}

/** The blocks of a quote or a list item, parted by blank lines. Empty paragraphs count at the top level only. */
export const nodesToMd = (nodes: readonly ChapterNode[], notes?: NoteCollector): string =>
  writeBlocks(nodes, notes, '').join('\n\n');

/** `listBefore` is the marker of the list that ends right before these blocks, or whose item they begin. */
function writeBlocks(
  nodes: readonly ChapterNode[],
  notes: NoteCollector | undefined,
  blank: string,
  listBefore?: string,
): string[] {
  const written: string[] = [];
  let before = listBefore;
  for (const node of nodes) {
    const marker = node.type === 'list' ? listMarker(node, before) : undefined;
    const block = node.type === 'blank' ? blank : nodeToMd(node, notes, marker);
    if (!block) continue;
    written.push(block);
    before = marker;
  }
  return written;
}

/** Two lists of one kind in a row would read as one, and `- - -` as a scene break: the second takes the other marker. */
function listMarker({ ordered }: ListNode, before: string | undefined): string {
  const [usual, other] = ordered ? ['.', ')'] : ['-', '+'];
  return before === usual ? other! : usual!;
}

function nodeToMd(node: ChapterNode, notes: NoteCollector | undefined, marker = ''): string {
  switch (node.type) {
    case 'p':
      return runsToMd(node.runs, notes);
    case 'h':
      return headingToMd(node.level, node.runs, notes);
    case 'figure':
      return node.figure.src ? figureToMd(node.figure) : '';
    case 'hr':
      return STANDARD_SCENE_BREAK;
    case 'pagebreak':
      return PAGE_BREAK_MD;
    case 'quote':
      return quoteToMd(nodesToMd(node.blocks, notes));
    case 'list':
      return listToMd(node, notes, marker);
    default:
      return '';
  }
}

function quoteToMd(text: string): string {
  const lines = text ? text.split('\n') : [];
  return lines.map((line) => (line ? `> ${line}` : '>')).join('\n');
}

function headingToMd(level: number, runs: readonly Run[], notes: NoteCollector | undefined): string {
  const text = runsToMd(
    runs.map((run) => (run.br ? { text: ' ' } : run)),
    notes,
  );
  return text.trim() ? `${'#'.repeat(level)} ${text.replace(/(^|\s)(#+)$/, '$1\\$2')}` : '';
}

/** A list marker has nine digits at most. */
const LAST_NUMBER = 999_999_999;

function listToMd({ ordered, start = 1, items }: ListNode, notes: NoteCollector | undefined, marker: string): string {
  const first = Number.isInteger(start) && start >= 0 ? start : 1;
  return items
    .map((blocks, at) => {
      const opening = ordered ? `${Math.min(first + at, LAST_NUMBER)}${marker} ` : `${marker} `;
      const text = writeBlocks(blocks, notes, '', marker)
        .join('\n\n')
        .replace(/\n(?!\n|$)/g, `\n${' '.repeat(opening.length)}`);
      return text ? opening + text : opening.trimEnd();
    })
    .join('\n');
}
