import type { Slice } from '@tiptap/pm/model';
import type { EditorProps } from '@tiptap/pm/view';
import { isPicture } from './pictureFiles.ts';

/** Takes pictures that are pasted or dropped into the text, and has those looked for that come with a passage. */
export const pictureIntake = (
  add: (files: File[], position?: number) => void,
  lookFor: (passage: Slice) => void,
): Pick<EditorProps, 'handlePaste' | 'handleDrop'> => ({
  handlePaste(_view, { clipboardData }, passage) {
    const pictures = [...(clipboardData?.files ?? [])].filter(isPicture);
    // Text that brings its own picture along, as from a page on the web, is wanted for its words.
    if (!pictures.length || clipboardData?.getData('text/plain').trim()) {
      lookFor(passage);
      return false;
    }
    add(pictures);
    return true;
  },

  handleDrop(view, event, passage) {
    if (view.dragging) return false;
    const files = [...(event.dataTransfer?.files ?? [])];
    if (!files.length) {
      lookFor(passage);
      return false;
    }
    event.preventDefault();
    const pictures = files.filter(isPicture);
    if (pictures.length) add(pictures, view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos);
    return true;
  },
});
