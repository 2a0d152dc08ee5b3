import { Extension } from '@tiptap/core';
import type { EditorView } from '@tiptap/pm/view';

/**
 * Where a line wraps, its end and the beginning of the next one are the same place in the text, and only the browser knows at
 * which the cursor is. It forgets that when a highlight comes or goes there. Who has gone to the end of a line stays there.
 */
export const lineEnd = Extension.create({
  name: 'lineEnd',

  dispatchTransaction({ transaction, next }) {
    const { view } = this.editor;
    const isMarking = !transaction.docChanged && !transaction.selectionSet;
    const wasAtEnd = isMarking && isAtWrappedEnd(view);
    next(transaction);
    if (wasAtEnd && !isAtWrappedEnd(view)) goToEndOfLineBefore();
  },
});

function isAtWrappedEnd(view: EditorView): boolean {
  const { empty, head } = view.state.selection;
  if (!empty || view.composing || !view.hasFocus()) return false;
  if (view.coordsAtPos(head, -1).bottom > view.coordsAtPos(head, 1).top) return false;
  const cursor = getSelection()!;
  const { focusNode, focusOffset } = cursor;
  if (!focusNode || view.posAtDOM(focusNode, focusOffset) !== head) return false; // a key has just moved it on
  cursor.modify('move', 'backward', 'lineboundary');
  if (cursor.focusNode === focusNode && cursor.focusOffset === focusOffset) return false;
  cursor.modify('move', 'forward', 'lineboundary');
  return true;
}

/** The cursor is at the beginning of a line. */
function goToEndOfLineBefore(): void {
  const cursor = getSelection()!;
  cursor.modify('move', 'backward', 'character');
  cursor.modify('move', 'forward', 'lineboundary');
}
