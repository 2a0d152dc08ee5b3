import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { NodeSelection, Plugin, type Selection } from '@tiptap/pm/state';

const NAMES: Record<string, (node: Node) => string> = {
  horizontalRule: () => 'Scene break',
  pageBreak: () => 'Page break',
  figure: ({ attrs }) => `Picture ${attrs.caption ?? ''}`.trim(),
};

/** The markers of notes and citations have a label each, with their number. */
const labelOf = (element: globalThis.Node | null) => (element instanceof Element && element.ariaLabel) || '';

/**
 * Screen readers hear what the next key would delete: of a selected picture, break or marker itself they say nothing, or
 * numbers.
 */
export const sayWhatIsSelected = Extension.create({
  name: 'sayWhatIsSelected',
  addProseMirrorPlugins: () => [
    new Plugin({
      view() {
        const region = document.createElement('div');
        region.className = 'unseen';
        region.role = 'status';
        document.body.append(region);
        return {
          update(editor, before: { selection: Selection }) {
            const { selection } = editor.state;
            if (selection.eq(before.selection)) return;
            region.textContent =
              selection instanceof NodeSelection
                ? (NAMES[selection.node.type.name]?.(selection.node) ?? labelOf(editor.nodeDOM(selection.from)))
                : '';
          },
          destroy: () => region.remove(),
        };
      },
    }),
  ],
});
