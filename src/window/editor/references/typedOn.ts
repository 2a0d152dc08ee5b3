import type { EditorView } from '@tiptap/pm/view';

/**
 * Takes the letters of a writer who types on after a dialog's OK, before it is done and closed. Answers how to stop, with
 * what came. A question that opens meanwhile keeps its keys.
 */
export function typedOn(): () => string {
  const pressed = document.activeElement;
  let typed = '';
  const take = (event: KeyboardEvent) => {
    const isShortcut = event.ctrlKey !== event.altKey || event.metaKey; // AltGr reports itself as both, and types
    if (event.target !== pressed || event.key.length !== 1 || isShortcut) return;
    event.preventDefault();
    event.stopPropagation();
    typed += event.key;
  };
  window.addEventListener('keydown', take, true);
  return () => {
    window.removeEventListener('keydown', take, true);
    return typed;
  };
}

/** Types them into a chapter whose page does not have the focus yet. */
export function typeInto(view: EditorView, typed: string): void {
  for (const letter of typed) {
    const { from, to } = view.state.selection;
    const type = () => view.state.tr.insertText(letter, from, to);
    if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, letter, type))) view.dispatch(type());
  }
}
