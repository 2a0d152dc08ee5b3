import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

/** The text arrives in the editor's state right after it was typed. */
const SAME_KEY_MS = 20;

interface EditorKeysOptions {
  save: () => void;
}

/** The keys of a chapter that belong to no part of its text. */
export const editorKeys = Extension.create<EditorKeysOptions>({
  name: 'editorKeys',

  addOptions: () => ({ save: () => {} }),

  addKeyboardShortcuts() {
    return {
      'Mod-s': () => {
        this.options.save();
        return true;
      },
      'Mod-Alt-8': () => this.editor.chain().focus().insertSceneBreak().run(),
    };
  },

  addProseMirrorPlugins() {
    let typedAt = 0;
    const handleDOMEvents = {
      // AltGr reports itself as Ctrl+Alt, but it types a character: no shortcut may take it.
      keydown: (_view: unknown, event: KeyboardEvent) => event.getModifierState('AltGraph'),
      beforeinput() {
        typedAt = performance.now();
      },
    };
    // What the browser itself types it also scrolls to; measuring that once more would cost a third of each key.
    const handleScrollToSelection = () => performance.now() - typedAt < SAME_KEY_MS;
    return [new Plugin({ props: { handleDOMEvents, handleScrollToSelection } })];
  },
});
