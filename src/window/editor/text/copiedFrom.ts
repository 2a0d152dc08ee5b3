import type { EditorView } from '@tiptap/pm/view';

let book: string | undefined;

/**
 * The book that the window last copied or cut a passage from, if it has since the page was loaded. The passage itself names
 * none, and needs what that book has: its pictures and its sources.
 */
export const copiedFrom = (): string | undefined => book;

/** Has the editor of a book's chapter remember that book. With nothing selected, the clipboard stays as it is. */
export function noteCopies(bookId: string) {
  const note = ({ state }: EditorView): void => {
    if (!state.selection.empty) book = bookId;
  };
  return { copy: note, cut: note };
}
