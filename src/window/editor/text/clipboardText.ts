import { Extension } from '@tiptap/core';
import { Fragment, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { STANDARD_SCENE_BREAK } from '../../../shared/book/markdown/index.ts';
import { isSceneBreak } from './sceneBreak.ts';

/** Plain text on the clipboard, as word processors have it: a paragraph is a line, and an empty one an empty line. */
export const clipboardText = Extension.create({
  name: 'clipboardText',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        clipboardTextParser: readLines,
        clipboardTextSerializer: (_slice, { state: { doc, selection } }) =>
          selection.ranges.flatMap(({ $from, $to }) => linesOf(doc, $from.pos, $to.pos)).join('\n'),
      },
    }),
  ],
});

/** A text with empty lines or scene breaks in it. Any other is read as usual, so that a list goes on with it. */
function readLines(text: string, $context: ResolvedPos): Slice {
  const lines = text.split(/\r\n?|\n/);
  const isBreak = (at: number) => lines.length > 1 && isSceneBreak(lines[at] ?? '');
  const isEmpty = (at: number) => !lines[at]!.trim();
  const isUsual = lines.every((_, at) => !isBreak(at) && (!isEmpty(at) || at === lines.length - 1));
  if (isUsual) return undefined as unknown as Slice;
  const { schema } = $context.doc.type;
  const { horizontalRule, paragraph } = schema.nodes;
  const blocks = lines.flatMap((line, at) => {
    if (isBreak(at)) return horizontalRule!.create();
    if (!isEmpty(at)) return paragraph!.create(null, schema.text(line, $context.marks()));
    return isBreak(at - 1) || isBreak(at + 1) ? [] : paragraph!.create(); // beside a break it only sets that apart
  });
  return Slice.maxOpen(Fragment.from(blocks));
}

/** What is selected, with the numbers and bullets of lists when it is more than a part of one line. */
function linesOf(doc: PmNode, from: number, to: number): string[] {
  const lines: string[] = [];
  const $from = doc.resolve(from);
  const isOneLine = $from.parent.isTextblock && $from.sameParent(doc.resolve(to));
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.type.name === 'horizontalRule') lines.push(STANDARD_SCENE_BREAK);
    if (!node.isTextblock) return true;
    const start = pos + 1;
    const text = node.textBetween(Math.max(0, from - start), Math.min(node.content.size, to - start), '', ({ type }) =>
      type.name === 'hardBreak' ? '\n' : '',
    );
    lines.push(isOneLine ? text : signsBefore(doc.resolve(pos)) + text);
    return false;
  });
  return lines;
}

/** The number or bullet that a line shows, as far in as its list. */
function signsBefore($line: ResolvedPos): string {
  const { depth, parent } = $line;
  if (parent.type.name !== 'listItem' || $line.index()) return '';
  const list = $line.node(depth - 1);
  const isNumbered = list.type.name === 'orderedList';
  const indent = '\t'.repeat(Math.floor(depth / 2) - 1);
  return `${indent}${isNumbered ? `${list.attrs.start + $line.index(depth - 1)}.` : '•'} `;
}
