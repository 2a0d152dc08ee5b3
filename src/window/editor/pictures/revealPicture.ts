import type { Editor } from '@tiptap/core';
import type { Toast } from '../../kit/toast.ts';
import type { RevealRequest } from '../chapterEditorProps.ts';

const FIRST_TRY_MS = 30;
const NEXT_TRY_MS = 50;
const TRIES = 40;
/** Pictures above that load meanwhile push it out of place. */
const SETTLED_MS = 400;

/** A chapter that is opened again later does not answer an old request again. */
const answered = new WeakSet<RevealRequest>();

/** Selects a picture of the chapter and brings it to the middle of the view. Answers how to give up on it. */
export function revealPicture(editor: Editor, request: RevealRequest, toast: Toast): () => void {
  const { src, nth } = request;
  let tries = 0;
  let timer = setTimeout(attempt, FIRST_TRY_MS);
  return () => clearTimeout(timer);

  function attempt(): void {
    if (editor.isDestroyed || answered.has(request)) return;
    if (!editor.view.dom.getClientRects().length) {
      if (++tries < TRIES) timer = setTimeout(attempt, NEXT_TRY_MS);
      return;
    }
    answered.add(request);
    const places: number[] = [];
    editor.state.doc.forEach((node, offset) => {
      if (node.type.name === 'figure' && node.attrs.src === src) places.push(offset);
    });
    const place = places[nth] ?? places.at(-1);
    if (place === undefined) {
      toast('That picture is no longer in this chapter.', { kind: 'info' });
      return;
    }
    editor.chain().setNodeSelection(place).focus(null, { scrollIntoView: false }).run();
    const { node } = Object(editor.state.selection);
    scrollToSelected(editor);
    timer = setTimeout(() => {
      if (!editor.isDestroyed && Object(editor.state.selection).node === node) scrollToSelected(editor);
    }, SETTLED_MS);
  }
}

function scrollToSelected(editor: Editor): void {
  const element = editor.view.nodeDOM(editor.state.selection.from);
  if (element instanceof Element) element.scrollIntoView({ block: 'center' });
}
