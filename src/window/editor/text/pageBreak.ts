import { mergeAttributes, Node } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { NodeSelection, TextSelection, type Transaction } from '@tiptap/pm/state';
import { STANDALONE } from '../pictures/figure.ts';

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    pageBreak: {
      /** Begins a new page at the cursor, which goes on in the text after the break. */
      insertPageBreak: () => ReturnType;
    };
  }
}

export const pageBreak = Node.create({
  name: 'pageBreak',
  group: STANDALONE,
  atom: true,

  parseHTML: () => [{ tag: 'div[data-type="page-break"]' }],

  renderHTML: ({ HTMLAttributes }) => [
    'div',
    mergeAttributes(HTMLAttributes, { 'data-type': 'page-break', class: 'page-break', contenteditable: 'false' }),
    ['span', {}, 'Page break'],
  ],

  addCommands() {
    return {
      insertPageBreak:
        () =>
        ({ tr, dispatch }) => {
          if (dispatch) breakPage(tr, tr.doc.type.schema.nodes.pageBreak!.create());
          return true;
        },
    };
  },

  addKeyboardShortcuts() {
    return { 'Mod-Enter': () => this.editor.commands.insertPageBreak() };
  },
});

function breakPage(tr: Transaction, pageBreak: PmNode): void {
  const { selection } = tr;
  if (selection instanceof NodeSelection) tr.insert(selection.to, pageBreak);
  else if (selection.$from.depth !== 1) tr.replaceSelectionWith(pageBreak);
  else breakParagraph(tr.deleteSelection(), pageBreak);
  tr.scrollIntoView();
}

function breakParagraph(tr: Transaction, pageBreak: PmNode): void {
  const { $from } = tr.selection;
  const isAtStart = $from.parentOffset === 0;
  const isAtEnd = !isAtStart && $from.parentOffset === $from.parent.content.size;
  let at = isAtStart ? $from.before() : $from.after();
  if (isAtEnd) {
    if (!tr.doc.nodeAt(at)?.isTextblock) tr.insert(at, tr.doc.type.schema.nodes.paragraph!.create());
  } else if (!isAtStart) {
    tr.split($from.pos);
    at = $from.pos + 1;
  }
  tr.insert(at, pageBreak);
  tr.setSelection(TextSelection.create(tr.doc, at + pageBreak.nodeSize + 1));
}
