import { Extension } from '@tiptap/core';
import { Fragment, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/**
 * What is pasted or dropped leaves the form of the place where it comes. The words of one line are words alone; only an empty
 * paragraph becomes what they were. Items go on in a list, and quoted paragraphs in a quote.
 */
export const pastedForm = Extension.create({
  name: 'pastedForm',

  addProseMirrorPlugins() {
    let $dropped: ResolvedPos | undefined;
    const drop = (view: EditorView, { clientX: left, clientY: top }: DragEvent) => {
      const place = view.posAtCoords({ left, top });
      $dropped = place ? view.state.doc.resolve(place.pos) : undefined;
      queueMicrotask(() => {
        $dropped = undefined; // by then the editor has taken it in
      });
    };
    const transformPasted = (slice: Slice, { state }: EditorView) =>
      inItsPlace(slice, $dropped ?? state.selection.$from);
    return [new Plugin({ props: { handleDOMEvents: { drop }, transformPasted } })];
  },
});

function inItsPlace(slice: Slice, $place: ResolvedPos): Slice {
  const line = lineOf(slice);
  const isEmptyParagraph = $place.depth === 1 && !$place.parent.childCount;
  if (line && !isEmptyParagraph)
    return new Slice(Fragment.from(line.type.schema.nodes.paragraph!.create(null, line.content)), 1, 1);
  const { content, openStart, openEnd } = slice;
  const around = openStart && openEnd && content.childCount === 1 ? content.firstChild : null;
  const holder = $place.depth > 1 ? $place.node(-1).type : undefined;
  const goesOn = around && (around.type === holder || around.firstChild?.type === holder);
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
