/**
 * Has the editor see where the cursor is now. The browser tells it a moment after a key has moved the cursor; a change of
 * the page in between would put it back, and the next letters would stand elsewhere. For changes that the program makes
 * by itself, before it reads the editor's state.
 */
export const noticeCursor = (): boolean | undefined => globalThis.document?.dispatchEvent(new Event('selectionchange'));
