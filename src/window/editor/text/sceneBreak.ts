import { type CommandProps, Extension } from '@tiptap/core';
import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model';
import { NodeSelection, Plugin, TextSelection } from '@tiptap/pm/state';
import { STANDARD_SCENE_BREAK } from '../../../shared/book/markdown/index.ts';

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
    return { Enter: () => this.editor.commands.command(breakAtAsterisks) };
  },

  /** What is copied as plain text has its scene breaks, and they are ones again when it is pasted. */
  extendNodeSchema: ({ name }) => (name === 'horizontalRule' ? { toText: () => STANDARD_SCENE_BREAK } : {}),

  addProseMirrorPlugins: () => [new Plugin({ props: { clipboardTextParser: textWithBreaks } })],
});

const ASTERISKS = /^\* ?\* ?\*\s*$/;

/** Plain text with scene breaks in it, a paragraph for each line; nothing for any other text, which is read as usual. */
function textWithBreaks(text: string, $context: ResolvedPos): Slice {
  const lines = text.split(/[\r\n]+/);
  if (lines.length < 2 || !lines.some((line) => ASTERISKS.test(line))) return undefined as unknown as Slice;
  const { schema } = $context.doc.type;
  const { horizontalRule, paragraph } = schema.nodes;
  const blocks = lines.map((line) =>
    ASTERISKS.test(line)
      ? horizontalRule!.create()
      : paragraph!.create(null, line ? schema.text(line, $context.marks()) : null),
  );
  return Slice.maxOpen(Fragment.from(blocks));
}

/** Three asterisks typed on a line of their own are a scene break as soon as the writer goes on. */
function breakAtAsterisks({ state: { schema, selection }, tr, dispatch }: CommandProps): boolean {
  const { $from, empty } = selection;
  const { parent, parentOffset } = $from;
  const isLine = $from.depth === 1 && parent.type === schema.nodes.paragraph;
  const isAtEnd = empty && parentOffset === parent.content.size;
  const line = parent.textBetween(0, parent.content.size, '', 'a note'); // which would go with the asterisks
  if (!isLine || !isAtEnd || !ASTERISKS.test(line)) return false;
  const { horizontalRule, paragraph } = schema.nodes;
  if (dispatch) {
    tr.replaceWith($from.before(), $from.after(), [horizontalRule!.create(), paragraph!.create()]);
    tr.setSelection(TextSelection.create(tr.doc, $from.before() + 2)).scrollIntoView();
  }
  return true;
}
