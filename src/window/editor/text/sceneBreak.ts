import { type CommandProps, Extension } from '@tiptap/core';
import { NodeSelection, TextSelection } from '@tiptap/pm/state';

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    sceneBreak: {
      /** Ends a scene at the cursor, which goes on in the next one. */
      insertSceneBreak: () => ReturnType;
    };
  }
}

export const sceneBreak = Extension.create({
  name: 'sceneBreak',

  addCommands: () => ({
    insertSceneBreak:
      () =>
      ({ chain }) =>
        chain()
          .setHorizontalRule()
          .command(({ tr }) => {
            // A picture or another break that follows is selected now, and would give way to the next key.
            const { selection, doc } = tr;
            if (!(selection instanceof NodeSelection)) return true;
            tr.insert(selection.from, doc.type.schema.nodes.paragraph!.create());
            tr.setSelection(TextSelection.create(tr.doc, selection.from + 1));
            return true;
          })
          .run(),
  }),

  addKeyboardShortcuts() {
    return { Enter: () => this.editor.commands.command(breakAtSigns) };
  },
});

/** Whether a line that comes from elsewhere is a scene break. */
export const isSceneBreak = (line: string): boolean => /^\s*\* ?\* ?\*\s*$/.test(line);

/** What a typed line can be one by; two hyphens have become a dash by then. */
const TYPED_BREAK = /^(?:\* ?\* ?\*|---|—-|___)\s*$/;

/** Three asterisks or hyphens typed on a line of their own are a scene break as soon as the writer goes on. */
function breakAtSigns({ state: { schema, selection }, tr, dispatch }: CommandProps): boolean {
  const { $from, empty } = selection;
  const { parent, parentOffset } = $from;
  const isLine = $from.depth === 1 && parent.type === schema.nodes.paragraph;
  const isAtEnd = empty && parentOffset === parent.content.size;
  const line = parent.textBetween(0, parent.content.size, '', 'a note'); // which would go with the asterisks
  if (!isLine || !isAtEnd || !TYPED_BREAK.test(line)) return false;
  const { horizontalRule, paragraph } = schema.nodes;
  if (dispatch) {
    tr.replaceWith($from.before(), $from.after(), [horizontalRule!.create(), paragraph!.create()]);
    tr.setSelection(TextSelection.create(tr.doc, $from.before() + 2)).scrollIntoView();
  }
  return true;
}
