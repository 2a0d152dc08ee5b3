import { TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import type { Range } from './anchors.ts';

/** Leads the writer to a passage and selects it. */
export function goToPassage(view: EditorView, { from, to }: Range): void {
  view.focus(); // first: while the cursor is in another field, the editor scrolls nowhere
  const { doc, tr } = view.state;
  view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(from), doc.resolve(to))).scrollIntoView());
}
