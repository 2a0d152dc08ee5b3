import { Selection, type Transaction } from '@tiptap/pm/state';

/** Puts the cursor into the text behind what came in last. A block that stayed selected would give way to the next key. */
export function goOnBehind(tr: Transaction): void {
  let end = 0;
  tr.mapping.maps.at(-1)?.forEach((_from, _to, _newFrom, newTo) => {
    end = newTo;
  });
  const { doc } = tr;
  const text = Selection.findFrom(doc.resolve(end), 1, true);
  if (text) tr.setSelection(text);
  else {
    tr.insert(doc.content.size, doc.type.schema.nodes.paragraph!.create());
    tr.setSelection(Selection.atEnd(tr.doc));
  }
}
