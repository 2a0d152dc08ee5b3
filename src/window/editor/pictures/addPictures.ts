import type { Editor } from '@tiptap/core';
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model';
import { NodeSelection, type Transaction } from '@tiptap/pm/state';
import { dropPoint } from '@tiptap/pm/transform';
import { figureDefaults } from '../../../shared/book/images/index.ts';
import { trackSave } from '../../app/flush.ts';
import { type ipcInvoke, messageOf } from '../../app/request.ts';
import type { Toast } from '../../kit/toast.ts';
import { goOnBehind } from '../text/goOnBehind.ts';
import { goBehindSelected } from '../text/writeBehind.ts';
import { imageFileBytes } from './pictureFiles.ts';

interface Tools {
  editor: Editor;
  bookId: string;
  /** The chapter's name in messages; empty for none. */
  chapterLabel: () => string;
  request: typeof ipcInvoke;
  toast: Toast;
  /** Ends when the writer closes the window and does not wait for the rest. */
  waiting: AbortSignal;
}

/**
 * Stores pictures in the book and puts them into the chapter one behind the other: at a position, or at the cursor.
 * The writer can go on typing meanwhile.
 */
export async function addPictures(
  { editor, bookId, chapterLabel, request, toast, waiting }: Tools,
  files: readonly File[],
  position?: number,
): Promise<void> {
  let place = position;
  // Who types or selects on is somewhere else by the time a picture comes: it would tear their word, or take it away.
  const { selection } = editor.state;
  let cursor = selection instanceof NodeSelection ? selection.to : selection.from;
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
  const failures: Failure[] = [];
  for (const [at, file] of files.entries()) {
    try {
      const { bytes, name } = await imageFileBytes(file);
      const { src } = await trackSave(request('book:addImage', bookId, bytes, name));
      if (editor.isDestroyed || waiting.aborted) {
        const late = files.length - at;
        const [what, they, them] =
          late === 1 ? ['A picture was', 'it was', 'it'] : [`${late} pictures were`, 'they were', 'them'];
        toast(`${what} not added, because ${chapter} was closed before ${they} ready. Add ${them} again.`, {
          kind: 'error',
        });
        break;
      }
      const before = editor.state.doc;
      const figure = editor.schema.nodes.figure!.create({ ...figureDefaults(), src });
      if (place === undefined && !hasGoneOn) insertAtCursor(editor, figure);
      else insertAt(editor, figure, place ?? besideCursor(editor.state.doc, cursor));
      place = behindNewFigure(editor.state.doc, before);
    } catch (error) {
      failures.push({ name: file.name || 'the picture', message: messageOf(error) });
    }
  }
  editor.off('transaction', follow);
  tellFailures(toast, failures);
}

interface Failure {
  name: string;
  message: string;
}

/** So many have a notice each: the window has room for no more. */
const MOST_ALONE = 3;

function tellFailures(toast: Toast, failures: readonly Failure[]): void {
  const tell = (names: string, message: string) => `Could not add ${names}: ${message}`;
  if (failures.length <= MOST_ALONE) {
    for (const { name, message } of failures) toast(tell(name, message), { kind: 'error' });
    return;
  }
  const alike = [...Map.groupBy(failures, ({ message }) => message)];
  const sentences = alike.map(([message, files]) => tell(files.map(({ name }) => name).join(', '), message));
  toast(sentences.join('\n'), { kind: 'error', timeout: 0 }); // whoever adds a whole album may not be looking
}

interface Appended {
  appendedTransactions: readonly Transaction[];
}

function insertAtCursor(editor: Editor, figure: PmNode): void {
  const tr = goBehindSelected(editor.state) ?? editor.state.tr;
  const { $from, empty } = tr.selection;
  const isEmptyLine = empty && $from.depth === 1 && $from.parent.type.name === 'paragraph' && !$from.parent.childCount;
  goOnBehind(
    isEmptyLine ? tr.replaceWith($from.before(), $from.after(), figure) : tr.replaceSelectionWith(figure, false),
  );
  editor.view.dispatch(tr.scrollIntoView());
}

/** Behind the paragraph that the writer was in, however much they have written on in it; above it from its very start. */
function besideCursor(doc: PmNode, cursor: number): number {
  const $cursor = doc.resolve(cursor);
  if (!$cursor.depth) return cursor;
  return doc.textBetween($cursor.start(1), cursor, '', 'a note') ? $cursor.after(1) : $cursor.before(1);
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
