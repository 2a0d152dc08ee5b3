/**
 * For a text that the program is about to change under the writer. What an input method has composed there so far stays, and
 * the next key begins anew; else it would write all of that once more.
 */
export function endComposition(text: HTMLElement): void {
  text.blur();
  text.focus({ preventScroll: true });
}
