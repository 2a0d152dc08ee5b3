import { Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { Plugin, type Selection, type Transaction } from '@tiptap/pm/state';
import { findWrapping, liftTarget } from '@tiptap/pm/transform';
import { changedRanges } from '../marks/changedRanges.ts';
import { isBlank } from './toMarkdown.ts';

/**
 * A quote ends at an empty line and begins again behind it, as when Enter is pressed twice: in the chapter's text only an
 * empty line between quotes is one. So a poem keeps its stanzas, whether it is made a quote or pasted into one.
 */
export const quotes = Extension.create({
  name: 'quotes',

  addCommands: () => ({
    // In the place of the editor's own, for the button and the key.
    toggleBlockquote:
      () =>
      ({ tr }) => {
        if (isQuoted(tr.doc, tr.selection)) unquote(tr);
        else quote(tr);
        return tr.docChanged;
      },
  }),

  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, state) {
        const isPaste = (change: Transaction) => change.docChanged && PASTES.has(change.getMeta('uiEvent'));
        if (!transactions.some(isPaste)) return null;
        const { tr } = state;
        for (const [at, pasted] of transactions.entries()) {
          if (!isPaste(pasted)) continue;
          const place = (position: number) =>
            transactions.slice(at + 1).reduce((now, { mapping }) => mapping.map(now), position);
          for (const { from, to } of changedRanges(pasted).toReversed())
            partAtBlankLines(tr, tr.mapping.map(place(from)), tr.mapping.map(place(to)));
        }
        return tr.docChanged ? tr : null;
      },
    }),
  ],
});

const PASTES = new Set(['paste', 'drop']);

/** Whether all that is selected stands in quotes, but for the empty lines between them. */
export function isQuoted(doc: PmNode, { from, to }: Pick<Selection, 'from' | 'to'>): boolean {
  let hasQuote = false;
  let hasOther = false;
  doc.nodesBetween(from, to, (node) => {
    const isQuote = node.type.name === 'blockquote';
    hasQuote ||= isQuote;
    hasOther ||= node.isTextblock ? !isBlank(node) : node.isAtom;
    return !isQuote && !hasOther && !node.isTextblock;
  });
  return hasQuote && !hasOther;
}

/** Makes what is selected a quote. Of a list it takes whole items, which stay what they are. */
function quote(tr: Transaction): void {
  const { $from, $to } = tr.selection;
  const range = $from.blockRange($to, ({ type }) => !type.name.endsWith('List'));
  const wrapping = range && findWrapping(range, tr.doc.type.schema.nodes.blockquote!);
  if (!range || !wrapping) return;
  tr.wrap(range, wrapping);
  partAtBlankLines(tr, tr.selection.from, tr.selection.to);
}

/** Takes what is selected out of its quotes. */
function unquote(tr: Transaction): void {
  const { from, to } = tr.selection;
  const found: { quote: PmNode; start: number }[] = [];
  tr.doc.nodesBetween(from, to, (quote, pos) => {
    if (quote.type.name !== 'blockquote') return true;
    found.push({ quote, start: pos + 1 });
    return false;
  });
  for (const { quote, start } of found.toReversed()) {
    const $start = tr.doc.resolve(Math.max(from, start));
    const $end = tr.doc.resolve(Math.min(to, start + quote.content.size));
    const range = $start.blockRange($end, (node) => node === quote);
    const target = range && liftTarget(range);
    if (range && target !== null) tr.lift(range, target);
  }
}

/** Moves the empty lines of a range out of their quotes. The one that the writer is in stays, and so does an empty quote. */
function partAtBlankLines(tr: Transaction, from: number, to: number): void {
  const { $from, empty } = tr.selection;
  const blank: number[] = [];
  tr.doc.nodesBetween(from, to, (node, pos, parent) => {
    const isCursorThere = empty && $from.parent === node;
    if (parent?.type.name === 'blockquote' && isBlank(node) && node.isTextblock && !isCursorThere) blank.push(pos);
    return !node.isTextblock;
  });
  for (const pos of blank.toReversed()) {
    const $line = tr.doc.resolve(pos + 1);
    const range = $line.blockRange();
    const target = range && range.parent.childCount > 1 ? liftTarget(range) : null;
    if (range && target !== null) tr.lift(range, target);
  }
}
