import type { EditorView } from '@tiptap/pm/view';
import type { Source } from '../../../shared/book/types.ts';

/** What a passage leaves behind in its book: the passage itself names neither. */
interface Origin {
  /** Whose folder has its pictures. */
  bookId: string;
  sources: readonly Source[];
}

let origin: Origin | undefined;

/** Where the window last copied or cut a passage, if it has since the page was loaded. */
export const copiedFrom = (): Origin | undefined => origin;

/** For an editor: remembers what is copied there. With nothing selected, the clipboard stays as it is. */
export function noteCopies(originOf: () => Origin) {
  const note = ({ state }: EditorView): void => {
    if (!state.selection.empty) origin = originOf();
  };
  return { copy: note, cut: note };
}
