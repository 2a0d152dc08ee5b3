import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { NodeSelection, Plugin, type Selection } from '@tiptap/pm/state';

const NAMES: Record<string, (node: Node) => string> = {
  horizontalRule: () => 'Scene break',
  pageBreak: () => 'Page break',
  figure: ({ attrs }) => `Picture ${attrs.caption ?? ''}`.trim(),
};

/** Screen readers hear what the next key would delete: of a selected picture or break itself they say nothing, or numbers. */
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
          update({ state: { selection } }, before: { selection: Selection }) {
            if (selection.eq(before.selection)) return;
            const node = selection instanceof NodeSelection ? selection.node : undefined;
            region.textContent = (node && NAMES[node.type.name]?.(node)) ?? '';
          },
          destroy: () => region.remove(),
        };
      },
    }),
  ],
});
