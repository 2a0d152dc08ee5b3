import type { EditorProps } from '@tiptap/pm/view';
import { isPicture } from './pictureFiles.ts';

/** Takes pictures that are pasted or dropped into the text. */
export const pictureIntake = (
  add: (files: File[], position?: number) => void,
): Pick<EditorProps, 'handlePaste' | 'handleDrop'> => ({
  handlePaste(_view, { clipboardData }) {
    const pictures = [...(clipboardData?.files ?? [])].filter(isPicture);
    // Text that brings its own picture along, as from a page on the web, is wanted for its words.
    if (!pictures.length || clipboardData?.getData('text/plain').trim()) return false;
    add(pictures);
    return true;
  },

  handleDrop(view, event) {
    const files = [...(event.dataTransfer?.files ?? [])];
    if (view.dragging || !files.length) return false;
    event.preventDefault();
    const pictures = files.filter(isPicture);
    if (pictures.length) add(pictures, view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos);
    return true;
  },
});
