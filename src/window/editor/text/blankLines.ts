import { Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { changedRanges } from '../marks/changedRanges.ts';
import { isBlank } from './toMarkdown.ts';

/**
 * Marks the empty paragraphs of a chapter: the one after them begins like the first after a scene break, and one that stands
 * alone invites to write.
 */
export const blankLines = Extension.create({
  name: 'blankLines',

  addProseMirrorPlugins() {
    const plugin: Plugin<DecorationSet> = new Plugin({
      state: {
        init: (_, { doc }) => DecorationSet.create(doc, blankIn(doc, 0, doc.content.size)),
        apply(tr, before) {
          if (!tr.docChanged) return before;
          let blank = before.map(tr.mapping, tr.doc);
          for (const changed of changedRanges(tr)) {
            const from = outerEdge(tr.doc, changed.from, 'before');
            const to = outerEdge(tr.doc, changed.to, 'after');
            const inside = blank.find(from, to).filter((mark) => mark.from >= from && mark.to <= to);
            blank = blank.remove(inside).add(tr.doc, blankIn(tr.doc, from, to));
          }
          return blank;
        },
      },
      props: { decorations: (state) => plugin.getState(state) },
    });
    return [plugin];
  },
});

/** Where the chapter's block around a position begins or ends. */
export function outerEdge(doc: PmNode, position: number, side: 'before' | 'after'): number {
  const $position = doc.resolve(position);
  return $position.depth ? $position[side](1) : position;
}

function blankIn(doc: PmNode, from: number, to: number): Decoration[] {
  const blank: Decoration[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.type.name === 'paragraph' && isBlank(node))
      blank.push(Decoration.node(pos, pos + node.nodeSize, { class: 'blank' }));
    return false;
  });
  return blank;
}
