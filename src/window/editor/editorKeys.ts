import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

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
      'Mod-Alt-8': () => this.editor.chain().focus().setHorizontalRule().run(),
    };
  },

  addProseMirrorPlugins() {
    // AltGr reports itself as Ctrl+Alt, but it types a character: no shortcut may take it.
    const keydown = (_view: unknown, event: KeyboardEvent) => event.getModifierState('AltGraph');
    return [new Plugin({ props: { handleDOMEvents: { keydown } } })];
  },
});
