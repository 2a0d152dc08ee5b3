import type { Editor } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import type { Node as PmNode } from '@tiptap/pm/model';
import { NodeSelection, TextSelection, type Transaction } from '@tiptap/pm/state';
import { same } from '../../../shared/book/json.ts';
import type { CitationItem } from '../../../shared/book/types.ts';
import type { EditedReference, OpenReferences, ShownReference } from './referencesTool.ts';

/** One step to undo, whatever was typed right before or after it. */
function dispatchAlone({ view }: Editor, tr: Transaction): void {
  view.dispatch(closeHistory(tr));
  view.dispatch(closeHistory(view.state.tr));
}

/** Whether a note or citation still stands where it was opened. Where another one stands now, it counts as gone. */
const isThere = (doc: PmNode, { pos, node }: { pos: number; node: PmNode }): boolean => {
  const found = pos < doc.content.size ? doc.nodeAt(pos) : null;
  return found !== null && found.type.name === node.type.name && same(found.attrs, node.attrs);
};

/** It has the formatting that the text on both its sides has. */
function insert(editor: Editor, pos: number, node: PmNode): void {
  const { doc, tr } = editor.state;
  const { nodeBefore, nodeAfter } = doc.resolve(pos);
  const marks = nodeBefore?.marks.filter((mark) => nodeAfter && mark.isInSet(nodeAfter.marks)) ?? [];
  tr.insert(pos, node.mark(marks));
  dispatchAlone(editor, tr.setSelection(TextSelection.create(tr.doc, pos + node.nodeSize)).scrollIntoView());
}

/**
 * Puts what a dialog holds into the text; answers whether it could. `messages` say why not: the passage around it has changed,
 * or what was opened is gone.
 */
function save(
  references: OpenReferences,
  edited: EditedReference,
  attributes: Record<string, unknown>,
  messages: { changed: string; gone: string },
): boolean {
  const { editor, toast } = references.chapter;
  const { state } = editor;
  const { type, node } = edited;
  const pos = references.placeOf(edited);
  if (!node) {
    if (pos === undefined) {
      toast(messages.changed, { kind: 'error' });
      return false;
    }
    insert(editor, pos, state.schema.node(type, attributes));
    return true;
  }
  if (pos === undefined || !isThere(state.doc, { pos, node })) {
    toast(messages.gone, { kind: 'error' });
    return false;
  }
  const next = { ...node.attrs, ...attributes };
  if (JSON.stringify(next) === JSON.stringify(node.attrs)) return true;
  const tr = state.tr.setNodeMarkup(pos, undefined, next);
  // The writer goes on behind it, as after a new one.
  if (state.selection instanceof NodeSelection) tr.setSelection(TextSelection.create(tr.doc, pos + node.nodeSize));
  dispatchAlone(editor, tr);
  return true;
}

/** Closes the dialog when the note is in the text. */
export function saveNote(references: OpenReferences, request: EditedReference, text: string): void {
  const isSaved = save(
    references,
    request,
    { text },
    {
      changed:
        'The chapter changed while you wrote the note, so it was not added. Copy your note, put the cursor where it goes and choose Note again.',
      gone: 'The note could not be found: the chapter changed meanwhile. Open the note again.',
    },
  );
  if (isSaved) references.closeDialog();
}

/** The same for a citation, whose sources are saved already. */
export function saveCitation(references: OpenReferences, request: EditedReference, items: CitationItem[]): void {
  const isSaved = save(
    references,
    request,
    { items },
    {
      changed:
        'The chapter changed while the Cite dialog was open, so the citation was not added. Put the cursor where it goes and choose Cite again.',
      gone: 'The citation could not be found: the chapter changed meanwhile. Open it again.',
    },
  );
  if (isSaved) references.closeDialog();
}

const DELETED = {
  noteRef: 'Note deleted. Undo (Ctrl+Z) brings it back.',
  citeRef: 'Citation deleted. Undo (Ctrl+Z) brings it back.',
};

/** Closes the dialog of a note or citation and takes that out of the text. */
export function deleteEdited(references: OpenReferences, edited: EditedReference): void {
  const pos = references.placeOf(edited);
  references.closeDialog();
  if (edited.node && pos !== undefined) deleteReference(references, { pos, node: edited.node });
}

export function deleteReference(
  { chapter, goOn }: OpenReferences,
  { pos, node }: Pick<ShownReference, 'pos' | 'node'>,
) {
  const { editor, toast } = chapter;
  if (!isThere(editor.state.doc, { pos, node })) return;
  dispatchAlone(editor, editor.state.tr.delete(pos, pos + node.nodeSize));
  goOn();
  toast(DELETED[node.type.name as keyof typeof DELETED], { kind: 'info' });
}
