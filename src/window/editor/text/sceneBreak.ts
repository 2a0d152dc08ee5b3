import { Extension } from '@tiptap/core';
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
});
