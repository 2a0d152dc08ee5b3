import { TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/**
 * The letters of a writer who types on after a dialog's OK, before it is done and closed. They are meant for the text and
 * wait here until the dialog is gone, however often its OK fails. A question that opens meanwhile keeps its keys.
 */
export class TypedOn {
  #typed = '';
  #pressed: Element | null = null;

  /** From now on what is typed on the button that was pressed counts. */
  take(): void {
    this.#pressed = document.activeElement;
    window.addEventListener('keydown', this.#take, true);
  }

  readonly stop = (): void => window.removeEventListener('keydown', this.#take, true);

  readonly #take = (event: KeyboardEvent): void => {
    const isShortcut = event.ctrlKey !== event.altKey || event.metaKey; // AltGr reports itself as both, and types
    if (event.target !== this.#pressed || event.key.length !== 1 || isShortcut) return;
    event.preventDefault();
    event.stopPropagation();
    this.#typed += event.key;
  };

  readonly isWaiting = (): boolean => this.#typed !== '';

  /** Types them where the writer is in the chapter, whose page does not have the focus yet. They replace no selected word. */
  typeInto(view: EditorView): void {
    this.stop();
    const typed = this.#typed;
    this.#typed = '';
    const { doc, selection, tr } = view.state;
    if (typed && selection instanceof TextSelection)
      view.dispatch(tr.setSelection(TextSelection.create(doc, selection.to)));
    for (const letter of typed) {
      const { from, to } = view.state.selection;
      const type = () => view.state.tr.insertText(letter, from, to);
      if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, letter, type))) view.dispatch(type());
    }
  }
}
