import { Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import {
  AllSelection,
  type EditorState,
  NodeSelection,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { noticeCursor } from './noticeCursor.ts';
import { takeWords } from './paragraphKeys.ts';
import { atomsInRange } from './textMap.ts';

/**
 * A selected picture, break or note stays when the writer writes on: only a deletion takes it away. What comes goes behind it,
 * by whatever way: typed, composed by an input method or a dead key, dictated or pasted.
 */
export const writeBehind = Extension.create({
  name: 'writeBehind',

  addKeyboardShortcuts() {
    return {
      'Shift-Enter': () => {
        const { state, view } = this.editor;
        const behind = goBehindSelected(state);
        if (behind) view.dispatch(behind.scrollIntoView());
        return Boolean(behind?.docChanged); // behind a note, the line has yet to end
      },
    };
  },

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput: (view, _from, _to, text) => typeBehind(view, text),
        handlePaste(view, _event, { content }) {
          if (content.size) makeRoom(view, goBehindSelected(view.state));
          return false;
        },
        handleDOMEvents: {
          // Before an input method begins: the browser looks up only once where that is.
          keydown(view, { key, code, keyCode }) {
            if (key !== 'Dead' && !(keyCode === TAKEN && WRITES.test(code))) return;
            noticeCursor();
            makeRoom(view, goBehindSelected(view.state));
          },
          compositionstart(view) {
            noticeCursor(); // or what was selected right before would be taken
            const { tr, selection } = view.state;
            // The browser itself takes words of one line, but would leave a note among them, or a picture at the chapter's end.
            const hasMore =
              selection instanceof AllSelection ||
              (selection instanceof TextSelection && atomsInRange(tr.doc, selection.from, selection.to)[0]);
            const isTaken = takeWords(tr) || (hasMore && tr.deleteSelection());
            makeRoom(view, isTaken ? tr : goBehindSelected(view.state));
          },
          // Text that comes without a key
          beforeinput(view, event) {
            if (event.inputType === 'insertText' && event.data && typeBehind(view, event.data)) event.preventDefault();
          },
        },
      },
    }),
  ],
});

/** What a key is called that an input method has taken. */
const TAKEN = 229;
/** Where the keys are that write something; others only switch the input method. */
const WRITES = /^(?:Key|Digit|Quote|Bracket|Back(?:quote|slash)|Semicolon|Comma|Period|Slash|Minus|Equal|Intl)/;

/** Puts the cursor behind what is selected, into a paragraph of its own if that is a block. */
export function goBehindSelected({ selection, schema, tr }: EditorState): Transaction | undefined {
  if (!(selection instanceof NodeSelection)) return undefined;
  const { to, node } = selection;
  if (node.isBlock) tr.insert(to, schema.nodes.paragraph!.create());
  return tr.setSelection(Selection.near(tr.doc.resolve(node.isBlock ? to + 1 : to)));
}

function typeBehind(view: EditorView, text: string): boolean {
  const behind = goBehindSelected(view.state);
  if (behind) view.dispatch(behind.insertText(text).scrollIntoView());
  return Boolean(behind);
}

const rooms = new WeakMap<PmNode, Transaction>();

/** What has just made a text ready for what comes now, if anything has: both are one step to undo. */
export const roomMadeIn = (doc: PmNode): Transaction | undefined => rooms.get(doc);

function makeRoom(view: EditorView, change: Transaction | undefined): void {
  if (!change) return;
  view.dispatch(change);
  rooms.set(view.state.doc, change);
}
