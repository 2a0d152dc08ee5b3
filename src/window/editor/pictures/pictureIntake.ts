import type { Slice } from '@tiptap/pm/model';
import type { EditorProps } from '@tiptap/pm/view';

/**
 * Takes pictures that are pasted or dropped into the text, and has those looked for that come with a passage. Whether a file is
 * a picture only its bytes tell: some systems name no type for a phone's.
 */
export const pictureIntake = (
  add: (files: File[], position?: number) => void,
  lookFor: (passage: Slice) => void,
): Pick<EditorProps, 'handlePaste' | 'handleDrop'> => ({
  handlePaste(_view, { clipboardData }, passage) {
    const files = [...(clipboardData?.files ?? [])];
    const lines = clipboardData?.getData('text/plain').trim().split(/\s*\n/) ?? [];
    // Text that brings its own picture along, as from a page on the web, is wanted for its words. Some file managers give the
    // files' paths as text.
    if (!files.length || !lines.every((line) => !line || files.some(({ name }) => line.endsWith(name)))) {
      lookFor(passage);
      return false;
    }
    add(files);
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
    const place = view.posAtCoords({ left: event.clientX, top: event.clientY });
    view.focus(); // there it is taken back
    add(files, place?.pos);
    return true;
  },
});
