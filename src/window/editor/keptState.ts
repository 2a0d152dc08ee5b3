import { closeHistory, history } from '@tiptap/pm/history';
import type { Node as PmNode } from '@tiptap/pm/model';
import { EditorState, Selection } from '@tiptap/pm/state';
import { placeIn } from './text/takeIn.ts';
import { docToMarkdown } from './text/toMarkdown.ts';

/** More than a long novel has. One of 9,000 words with all its steps takes a quarter of a megabyte. */
const CHAPTERS = 500;

/** The chapters that were left, in the order in which they were left. */
const kept = new Map<string, EditorState>();
const keyOf = (bookId: string, chapterId: string) => `${bookId}:${chapterId}`;

/** Keeps the cursor and what can be undone in a chapter that is left, with its text and without anything of its editor. */
export function keepState(bookId: string, chapterId: string, state: EditorState): void {
  kept.set(keyOf(bookId, chapterId), state.reconfigure({ plugins: [history()] }));
  if (kept.size > CHAPTERS) kept.delete(kept.keys().next().value!);
}

/**
 * With what the chapter's next editor begins: the cursor is where it was, also when another text is there by now. It is given
 * out once. What no file keeps is in it, too, such as the new paragraph that the writer was in: what can be undone and redone
 * fits no other text.
 */
export function takeKeptState(bookId: string, chapterId: string, text: PmNode): EditorState | undefined {
  const key = keyOf(bookId, chapterId);
  const state = kept.get(key);
  kept.delete(key);
  if (!state) return undefined;
  const { doc, selection } = state;
  const isSame = doc.eq(text) || docToMarkdown(doc) === docToMarkdown(text);
  if (isSame) return state.apply(closeHistory(state.tr).setSelection(Selection.near(selection.$head, -1)));
  return EditorState.create({
    doc: text,
    selection: Selection.near(text.resolve(placeIn(text, doc, selection.head)), -1),
  });
}
