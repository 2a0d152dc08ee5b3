/** What takes the keys for the text: the text itself, or the unseen field until the next chapter is there. */
const TEXT = '.prose, .ahead';

/**
 * Marks the book's screen while the writer is in the text. A `:has(.prose:focus)` would do the same, but the browser would
 * look at the whole frame again, twice, whenever a chapter is turned.
 */
export function quietWhileTyping(book: HTMLElement | null): () => void {
  const mark = () => {
    const isTyping = document.hasFocus() && document.activeElement?.matches(TEXT);
    book?.classList.toggle('typing', isTyping);
  };
  let frame = 0;
  const markSoon = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(mark);
  };
  markSoon();
  document.addEventListener('focusin', markSoon);
  document.addEventListener('focusout', markSoon);
  return () => {
    cancelAnimationFrame(frame);
    document.removeEventListener('focusin', markSoon);
    document.removeEventListener('focusout', markSoon);
  };
}
