import type { Node as PmNode } from '@tiptap/pm/model';
import { type ChapterNode, chapterToMd } from '../../../shared/book/markdown/index.ts';
import type { Run } from '../../../shared/book/types.ts';

/** The chapter text of a whole document. */
export const docToMarkdown = (doc: PmNode): string => chapterToMd(toNodes(doc));

const toNodes = (node: PmNode): ChapterNode[] => node.children.map(toNode);

function toNode(node: PmNode): ChapterNode {
  switch (node.type.name) {
    case 'heading':
      return { type: 'h', level: node.attrs.level ?? 2, runs: nodeRuns(node) };
    case 'horizontalRule':
      return { type: 'hr' };
    case 'figure':
      return { type: 'figure', figure: node.attrs };
    case 'pageBreak':
      return { type: 'pagebreak' };
    case 'blockquote':
      return { type: 'quote', blocks: toNodes(node) };
    case 'bulletList':
    case 'orderedList':
      return {
        type: 'list',
        ordered: node.type.name === 'orderedList',
        start: node.attrs.start,
        items: node.children.map(toNodes),
      };
    default:
      return isBlank(node) ? { type: 'blank' } : { type: 'p', runs: nodeRuns(node) };
  }
}

/** Whether a paragraph is empty, or has nothing but blanks. Line breaks alone write nothing at all. */
export const isBlank = ({ children }: PmNode): boolean =>
  !children.length ||
  (children.some(({ isText }) => isText) &&
    children.every(({ text, type }) => (text ? !/\S/.test(text) : type.name === 'hardBreak')));

/** The runs of a text block. */
const nodeRuns = (node: PmNode): Run[] => node.children.map(toRun);

function toRun(node: PmNode): Run {
  if (node.type.name === 'hardBreak') return { br: true };
  const has = (mark: string) => node.marks.some(({ type }) => type.name === mark);
  const marks = node.marks.length ? { b: has('bold'), i: has('italic'), s: has('strike') } : {};
  if (node.type.name === 'noteRef') return { note: { text: node.attrs.text }, ...marks };
  if (node.type.name === 'citeRef') return { cite: { items: node.attrs.items }, ...marks };
  return { text: node.text ?? node.textContent, ...marks };
}
