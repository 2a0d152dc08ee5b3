import { Extension } from '@tiptap/core';
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/**
 * What is pasted or dropped leaves the form of the place where it comes. The words of one line are words alone; only an empty
 * paragraph becomes what they were. Items go on in a list, and quoted paragraphs in a quote.
 */
export const pastedForm = Extension.create({
  name: 'pastedForm',

  addProseMirrorPlugins: () => [new Plugin({ props: { transformPasted: inItsPlace } })],
});

function inItsPlace(slice: Slice, { state, dragging }: EditorView): Slice {
  const { $from } = state.selection;
  const line = lineOf(slice);
  const isEmptyParagraph = $from.depth === 1 && !$from.parent.childCount;
  if (line && (dragging || !isEmptyParagraph))
    return new Slice(Fragment.from(state.schema.nodes.paragraph!.create(null, line.content)), 1, 1);
  const { content, openStart, openEnd } = slice;
  const around = openStart && openEnd && content.childCount === 1 ? content.firstChild : null;
  const place = $from.depth > 1 ? $from.node(-1).type : undefined;
  const goesOn = around && (around.type === place || around.firstChild?.type === place);
  return goesOn ? new Slice(around.content, openStart - 1, openEnd - 1) : slice;
}

/** The line that the passage is, or is a part of. */
function lineOf({ content, openStart, openEnd }: Slice): PmNode | undefined {
  let line: PmNode | undefined;
  for (let inside = content; inside.childCount === 1 && !line?.isTextblock; inside = line.content)
    line = inside.firstChild!;
  const isOpen = openStart > 0 && openStart === openEnd;
  return isOpen && line?.isTextblock ? line : undefined;
}
