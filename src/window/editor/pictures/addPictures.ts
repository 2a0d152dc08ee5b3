import type { Editor } from '@tiptap/core';
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import { dropPoint } from '@tiptap/pm/transform';
import { figureDefaults } from '../../../shared/book/images/index.ts';
import { type ipcInvoke, messageOf } from '../../app/request.ts';
import type { Toast } from '../../kit/toast.ts';
import { goOnBehind } from '../text/goOnBehind.ts';
import { imageFileBytes } from './pictureFiles.ts';

interface Tools {
  editor: Editor;
  bookId: string;
  /** The chapter's name in messages; empty for none. */
  chapterLabel: () => string;
  request: typeof ipcInvoke;
  toast: Toast;
}

/**
 * Stores pictures in the book and puts them into the chapter one behind the other: at a position, or at the cursor.
 * The writer can go on typing meanwhile.
 */
export async function addPictures(
  { editor, bookId, chapterLabel, request, toast }: Tools,
  files: readonly File[],
  position?: number,
): Promise<void> {
  let place = position;
  // Who types or selects on is somewhere else by the time a picture comes: it would tear their word, or take it away.
  let cursor = editor.state.selection.from;
  let hasGoneOn = false;
  const follow = ({ transaction, appendedTransactions }: { transaction: Transaction } & Appended) => {
    hasGoneOn ||= transaction.docChanged || transaction.selectionSet;
    for (const { mapping } of [transaction, ...appendedTransactions]) {
      if (place !== undefined) place = mapping.map(place);
      cursor = mapping.map(cursor, -1);
    }
  };
  editor.on('transaction', follow);
  const chapter = chapterLabel() || 'its chapter';
  for (const [at, file] of files.entries()) {
    try {
      const { bytes, name } = await imageFileBytes(file);
      const { src } = await request('book:addImage', bookId, bytes, name);
      if (editor.isDestroyed) {
        const late = files.length - at;
        const [what, they, them] =
          late === 1 ? ['A picture was', 'it was', 'it'] : [`${late} pictures were`, 'they were', 'them'];
        toast(`${what} not added, because ${chapter} was closed before ${they} ready. Add ${them} again.`, {
          kind: 'error',
        });
        return;
      }
      const before = editor.state.doc;
      const figure = editor.schema.nodes.figure!.create({ ...figureDefaults(), src });
      if (place === undefined && !hasGoneOn) insertAtCursor(editor, figure);
      else insertAt(editor, figure, place ?? besideCursor(editor.state.doc, cursor));
      place = behindNewFigure(editor.state.doc, before);
    } catch (error) {
      toast(`Could not add ${file.name || 'the picture'}: ${messageOf(error)}`, { kind: 'error' });
    }
  }
  editor.off('transaction', follow);
}

interface Appended {
  appendedTransactions: readonly Transaction[];
}

function insertAtCursor(editor: Editor, figure: PmNode): void {
  const { tr, selection } = editor.state;
  const { $from, empty } = selection;
  if (empty && $from.depth === 1 && $from.parent.type.name === 'paragraph' && !$from.parent.childCount) {
    goOnBehind(tr.replaceWith($from.before(), $from.after(), figure));
    editor.view.dispatch(tr.scrollIntoView());
  } else editor.commands.insertFigure(figure.attrs);
}

/** Behind the paragraph that the writer was in, however much they have written on in it; above it from its very start. */
function besideCursor(doc: PmNode, cursor: number): number {
  const $cursor = doc.resolve(cursor);
  if (!$cursor.depth) return cursor;
  return doc.textBetween($cursor.start(1), cursor) ? $cursor.after(1) : $cursor.before(1);
}

/** Between two paragraphs, never inside a sentence. */
function insertAt(editor: Editor, figure: PmNode, position: number): void {
  const { tr, doc } = editor.state;
  const at = dropPoint(doc, Math.min(position, doc.content.size), new Slice(Fragment.from(figure), 0, 0));
  editor.view.dispatch(tr.insert(at ?? doc.content.size, figure));
}

function behindNewFigure(doc: PmNode, before: PmNode): number | undefined {
  const known = new Set(before.children);
  let behind: number | undefined;
  doc.forEach((node, offset) => {
    if (node.type.name === 'figure' && !known.has(node)) behind = offset + node.nodeSize;
  });
  return behind;
}
