import type { Editor } from '@tiptap/core';
import type { MarkedWord } from './spellingLayers.ts';

/** Puts a text in the place of a word, and answers where it ends; nothing happens when another word stands there by now. */
export function replaceWord(editor: Editor, { from, to, word }: MarkedWord, text: string): number | undefined {
  if (!standsThere(editor, { from, to, word })) return undefined;
  const { state, view } = editor;
  const written = state.doc.textContent.includes('’') ? text.replaceAll("'", '’') : text; // as in the rest of the chapter
  view.dispatch(state.tr.insertText(written, from, to));
  return from + written.length;
}

export function standsThere({ state: { doc } }: Editor, { from, to, word }: MarkedWord): boolean {
  return to <= doc.content.size && doc.textBetween(from, to, '\n', '\n') === word;
}
