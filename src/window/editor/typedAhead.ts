/** Takes what the writer types while the page for it is still being made. */
export interface TypedAhead {
  /** From now on, what is typed goes here; a click elsewhere or Escape ends that. */
  listen(): void;
  /** The writer has not gone elsewhere since. */
  isListening(): boolean;
  /** What was typed, once. The focus goes back to where it was, unless the page is there now and takes it. */
  take(isPageThere?: boolean): string;
}

/** An unseen field does it, so that the Backspace key, input methods and pasting work as anywhere. */
export function typedAhead(): TypedAhead {
  const field = document.createElement('textarea');
  field.className = 'unseen ahead';
  field.ariaLabel = 'Next page';
  field.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') field.blur();
    if (event.key === 'Tab') event.preventDefault();
  });
  const before = document.activeElement;
  // In a form of its own: else the browser would go through all fields of the page when this one takes the focus.
  const form = document.createElement('form');
  form.append(field);
  document.body.append(form);
  return {
    listen: () => field.focus({ preventScroll: true }),
    isListening: () => document.activeElement === field,
    take(isPageThere = false) {
      const { value } = field;
      if (!isPageThere && document.activeElement === field && before instanceof HTMLElement)
        before.focus({ preventScroll: true });
      field.value = '';
      form.remove();
      return value;
    },
  };
}

/** Types a text where the cursor is, key by key as the writer would: Enter goes on from a title, and quotes turn. */
export async function typeAgain(text: string): Promise<void> {
  for (const letter of text) {
    const enter = { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true };
    if (letter === '\n') document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', enter));
    else document.execCommand('insertText', false, letter);
    await null; // the editor hears of the letter right after it, and before any other key
  }
}
