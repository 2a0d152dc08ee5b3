import { closeHistory, history, redo, redoDepth, undo, undoDepth } from '@tiptap/pm/history';
import type { Node as PmNode } from '@tiptap/pm/model';
import { type EditorState, Selection, type Transaction } from '@tiptap/pm/state';
import { changeInto } from './text/takeIn.ts';
import { docToMarkdown } from './text/toMarkdown.ts';

/** As many as a long novel has. One of 9,000 words with all its steps takes a quarter of a megabyte. */
const CHAPTERS = 100;

/** The chapters that were left with something to undo, in the order in which they were left. */
const kept = new Map<string, EditorState>();
const keyOf = (bookId: string, chapterId: string) => `${bookId}:${chapterId}`;

/** Keeps what can be undone in a chapter that is left: its text and the history, without anything of its editor. */
export function keepUndo(bookId: string, chapterId: string, state: EditorState): void {
  if (!undoDepth(state) && !redoDepth(state)) return;
  kept.set(keyOf(bookId, chapterId), state.reconfigure({ plugins: [history()] }));
  if (kept.size > CHAPTERS) kept.delete(kept.keys().next().value!);
}

/** With what the chapter's next editor begins, when its text is still the one that was left. It is given out once. */
export function takeKeptUndo(bookId: string, chapterId: string, text: PmNode): EditorState | undefined {
  const key = keyOf(bookId, chapterId);
  const state = kept.get(key);
  kept.delete(key);
  if (!state || docToMarkdown(state.doc) !== docToMarkdown(text)) return undefined;
  const shown = asInFile(state, text);
  return shown.apply(closeHistory(shown.tr).setSelection(Selection.atStart(shown.doc)));
}

/**
 * What no file keeps, such as an empty paragraph at the end, is gone when a chapter is opened. It goes with the last step that
 * can be undone, and comes back with it: a scene that was cut may have stood there. While there is something to redo, which
 * only fits the text as it was, it goes as a step of its own.
 */
function asInFile(state: EditorState, text: PmNode): EditorState {
  if (state.doc.eq(text)) return state;
  let now = state;
  let lastStep: Transaction | undefined;
  const take = (tr: Transaction) => {
    lastStep = tr;
    now = now.apply(tr);
  };
  if (!redoDepth(state) && undo(now, take)) redo(now, take);
  const isStep = undoDepth(state) > 0;
  return now.apply(
    changeInto(() => now.tr.setMeta('appendedTransaction', lastStep).setMeta('addToHistory', isStep), text),
  );
}
