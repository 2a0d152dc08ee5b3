import { NodeSelection, Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { noticeCursor } from './noticeCursor.ts';

/**
 * The arrow keys in a line that runs from the right, as in Hebrew: ← leads on. The editor library takes each line for one from
 * the left, and there no key would lead past a note. Answers whether the key needs nothing more of the editor.
 */
export function moveFromTheRight(view: EditorView, event: KeyboardEvent): boolean {
  const isOn = event.key === 'ArrowLeft';
  if (!(isOn || event.key === 'ArrowRight') || event.isComposing) return false;
  noticeCursor(); // the key before, when it is held or the computer busy
  const { selection, tr, doc } = view.state;
  const { $from, $to, $head, empty } = selection;
  if (!$from.parent.isTextblock) return false;
  if (!(view.nodeDOM($from.before()) as Element).matches(':dir(rtl)')) return false;

  const [next, last] = isOn ? [$head.nodeAfter, $head.nodeBefore] : [$head.nodeBefore, $head.nodeAfter];
  let moved: Selection | null = null; // the browser does the rest
  if (event.shiftKey || event.ctrlKey) moved = null;
  else if (selection instanceof NodeSelection) moved = TextSelection.create(doc, (isOn ? $to : $from).pos);
  else if (empty && next && NodeSelection.isSelectable(next))
    moved = NodeSelection.create(doc, isOn ? $head.pos : $head.pos - next.nodeSize);
  else if (empty && !next && last && !last.isText)
    moved = Selection.findFrom(doc.resolve(isOn ? $head.after() : $head.before()), isOn ? 1 : -1);
  if (moved) {
    event.preventDefault();
    view.dispatch(tr.setSelection(moved).scrollIntoView());
  }
  return true;
}
