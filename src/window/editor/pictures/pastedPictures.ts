import type { Editor } from '@tiptap/core';
import type { Node as PmNode, Slice } from '@tiptap/pm/model';
import { trackSave } from '../../app/flush.ts';
import type { ipcInvoke } from '../../app/request.ts';
import type { Toast } from '../../kit/toast.ts';
import { copiedFrom } from '../text/copiedFrom.ts';
import { changedPictures } from './pictureFiles.ts';

interface Tools {
  editor: Editor;
  bookId: string;
  request: typeof ipcInvoke;
  toast: Toast;
}

/** Behind a picture's name, from its content: the same one is stored under the same name in each book. */
const DIGEST = /-?[\da-f]{12}(?=\.\w+$)/;

/**
 * Brings the pictures of a pasted passage along from the book that it was copied from, and tells the writer which this book
 * does not have after all.
 */
export async function bringPictures(tools: Tools, { content }: Slice): Promise<void> {
  const { bookId, request, toast } = tools;
  const figures: PmNode[] = [];
  content.descendants((node) => void (node.type.name === 'figure' && figures.push(node)));
  const from = copiedFrom()?.bookId;
  const isMissing = async (src: string) => (await request('book:imageInfo', bookId, src).catch(() => true)) === null;
  const missing: string[] = [];
  for (const [src, pasted] of Map.groupBy(figures, ({ attrs }) => attrs.src as string)) {
    const wasMissing = await isMissing(src);
    const name = src.replace(/^.*\//, '').replace(DIGEST, '');
    const copy = () => trackSave(request('book:addImage', bookId, { bookId: from!, src }, name)).catch(() => null);
    const stored = from && from !== bookId ? await copy() : null;
    const isShown = !stored || stored.src === src || showAs(tools, new Set(pasted), stored.src);
    if (!isShown || (!stored && wasMissing)) missing.push(src);
    else if (wasMissing) changedPictures.note(bookId, src);
  }
  if (!missing.length) return;
  const [are, them] = missing.length === 1 ? ['picture is', 'it'] : ['pictures are', 'them'];
  toast(`The pasted ${are} not in this book: ${missing.join(', ')}. Add ${them} again from the other book’s folder.`, {
    kind: 'error',
  });
}

/** Gives pasted pictures the name that this book has for them. Undone and done again, they keep it. */
function showAs({ editor }: Tools, pasted: ReadonlySet<PmNode>, src: string): boolean {
  if (editor.isDestroyed) return false;
  const { tr } = editor.state;
  tr.doc.descendants((node, pos) => void (pasted.has(node) && tr.setNodeMarkup(pos, null, { ...node.attrs, src })));
  editor.view.dispatch(tr.setMeta('addToHistory', false));
  return true;
}
