/**
 * Who writes stays in the text. A button that the mouse presses would take the focus and keep it, and the next blank would
 * press it once more. Dialogs are no text: there the focus goes where the mouse does.
 */

/** What takes the focus when it is pressed, and no letters. */
const PRESSED = 'button, [type="checkbox"]';

/** Whether text is written there: the page itself, or a field of several lines on it. */
export function isWriting(element: EventTarget | null): element is HTMLElement {
  if (!(element instanceof HTMLElement) || element.closest('[aria-modal]')) return false;
  return element.isContentEditable || element instanceof HTMLTextAreaElement;
}

function stayInText(event: MouseEvent): void {
  const text = document.activeElement;
  if (!isWriting(text) || !(event.target instanceof Element) || !event.target.closest(PRESSED)) return;
  event.preventDefault();
  if (!(text instanceof HTMLTextAreaElement)) return;
  text.blur(); // it hands over what it holds when it is left
  text.focus({ preventScroll: true });
}

document.addEventListener('mousedown', stayInText, true);
