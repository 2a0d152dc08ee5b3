import { Extension } from '@tiptap/core';
import { DOMSerializer } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';

/**
 * Formatted text on the clipboard. Other programs show an empty paragraph only with a line break in it, and would take what a
 * page break says on the page for words of the writer's.
 */
export const clipboardHtml = Extension.create({
  name: 'clipboardHtml',

  addProseMirrorPlugins() {
    const { schema } = this.editor;
    const { paragraph, pageBreak, ...nodes } = DOMSerializer.nodesFromSchema(schema);
    const clipboardSerializer = new DOMSerializer(
      {
        ...nodes,
        paragraph: (node) => (node.childCount ? paragraph!(node) : ['p', ['br']]),
        pageBreak: () => ['div', { 'data-type': 'page-break' }],
      },
      DOMSerializer.marksFromSchema(schema),
    );
    return [new Plugin({ props: { clipboardSerializer } })];
  },
});
