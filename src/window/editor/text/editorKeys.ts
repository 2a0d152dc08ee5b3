import { Extension } from '@tiptap/core';
import { NodeSelection, Plugin, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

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
      // Taken even when there is nothing to bring back: with Caps Lock on, the key would go on to be an undo.
      'Shift-Mod-z': () => this.editor.commands.redo() || true,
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
    return [new Plugin({ props: { handleDOMEvents, handleScrollToSelection, handleTextInput: typeBehindBlock } })];
  },
});

/** A picture or a break that was clicked on stays when the writer types: only a deletion takes it away. */
function typeBehindBlock({ state, dispatch }: EditorView, _from: number, _to: number, text: string): boolean {
  const { selection, schema, tr } = state;
  if (!(selection instanceof NodeSelection) || selection.node.isInline) return false;
  tr.insert(selection.to, schema.nodes.paragraph!.create(null, schema.text(text)));
  dispatch(tr.setSelection(TextSelection.create(tr.doc, selection.to + 1 + text.length)).scrollIntoView());
  return true;
}
