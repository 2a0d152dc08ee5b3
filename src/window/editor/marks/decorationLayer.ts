import type { Node as PmNode } from '@tiptap/pm/model';
import { type EditorState, Plugin, type PluginKey, type Transaction } from '@tiptap/pm/state';
import { AddMarkStep, RemoveMarkStep, type Step } from '@tiptap/pm/transform';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import type { Range } from './anchors.ts';
import { inSight } from './sight.ts';

/**
 * Highlights that lie over the text and are no part of it. They move with it, and go where the writer edits what they
 * cover: what was said of those words no longer holds. No undo brings one back.
 */

/** What a highlight carries: how it is drawn, and what it stands for. */
export interface Highlight {
  attributes: Record<string, string>;
  /** Names it to whoever takes highlights out. */
  id?: string;
}

type LayerChange =
  { type: 'set'; decorations: readonly Decoration[] } | { type: 'clear' } | { type: 'remove'; ids: readonly string[] };

export const highlight = <Data extends Highlight>({ from, to }: Range, data: Data): Decoration =>
  Decoration.inline(from, to, data.attributes, data);

/** The highlight that a decoration was made from. */
export const highlightOf = <Data extends Highlight>(decoration: Decoration): Data => decoration.spec;

/** Changes what a layer holds. It is no edit of the text, and nothing to undo. */
export const changeLayer = (tr: Transaction, key: PluginKey<DecorationSet>, change: LayerChange): Transaction =>
  tr.setMeta(key, change).setMeta('addToHistory', false);

/** With `isGranular`, an edit takes only the words that it touches out of a highlight, else all of it. */
export const decorationLayerPlugin = (key: PluginKey<DecorationSet>, isGranular = false): Plugin<DecorationSet> =>
  layerPlugin(key, (layer, tr) => edited(layer, tr, isGranular));

/** A layer that decides itself what an edit of the text makes of its highlights, also when it has none at the time. */
export const layerPlugin = (
  key: PluginKey<DecorationSet>,
  whenEdited: (layer: DecorationSet, tr: Transaction, before: EditorState) => DecorationSet,
): Plugin<DecorationSet> =>
  new Plugin<DecorationSet>({
    key,
    state: {
      init: () => DecorationSet.empty,
      apply: (tr, layer, before) => {
        const change: LayerChange | undefined = tr.getMeta(key);
        if (change) return changed(layer, change, tr.doc);
        return tr.docChanged ? whenEdited(layer, tr, before) : layer;
      },
    },
    props: { decorations: (state) => inSight(state, key.getState(state)) },
  });

function changed(layer: DecorationSet, change: LayerChange, doc: PmNode): DecorationSet {
  switch (change.type) {
    case 'set':
      return DecorationSet.create(doc, [...change.decorations]);
    case 'clear':
      return DecorationSet.empty;
    case 'remove': {
      const ids = new Set(change.ids);
      return layer.remove(layer.find(undefined, undefined, (spec) => ids.has(spec.id)));
    }
  }
}

function edited(layer: DecorationSet, tr: Transaction, isGranular: boolean): DecorationSet {
  if (layer === DecorationSet.empty) return layer;
  return tr.steps.reduce((left, step, at) => {
    const before = tr.docs[at]!;
    const kept = touchedBy(step).reduce(
      (rest, { from, to }) => dropTouchedDecorations(rest, before, from, to, from === to, isGranular),
      left,
    );
    return kept.map(tr.mapping.slice(at, at + 1), tr.docs[at + 1] ?? tr.doc);
  }, layer);
}

/** What is left of highlights that take only words with them, after edits of the document that they were found in. */
export const highlightsAfter = (
  doc: PmNode,
  highlights: Decoration[],
  edits: readonly Transaction[],
): readonly Decoration[] =>
  edits.length
    ? edits.reduce((layer, tr) => edited(layer, tr, true), DecorationSet.create(doc, highlights)).find()
    : highlights;

function touchedBy(step: Step): Range[] {
  const ranges: Range[] = [];
  if ((step instanceof AddMarkStep || step instanceof RemoveMarkStep) && step.to > step.from) ranges.push(step);
  step.getMap().forEach((from, to) => {
    ranges.push({ from, to });
  });
  return ranges;
}

/** The layer after an edit of a range, in the document as it was before. What is inserted at an edge touches nothing. */
function dropTouchedDecorations(
  layer: DecorationSet,
  doc: PmNode,
  from: number,
  to: number,
  isInsertion: boolean,
  isGranular: boolean,
): DecorationSet {
  const touched = layer
    .find(from, to)
    .filter((decoration) =>
      isInsertion ? decoration.from < from && from < decoration.to : decoration.from < to && decoration.to > from,
    );
  if (!touched.length) return layer;
  const rest = layer.remove([...touched]); // which empties the list that it is given
  if (!isGranular) return rest;
  const gap = wordBounds(doc, from, to);
  return rest.add(
    doc,
    touched.flatMap((decoration) => piecesOutside(decoration, gap)),
  );
}

/** What is left of a highlight on both sides of a range. */
export const piecesOutside = (decoration: Decoration, { from, to }: Range): Decoration[] =>
  [
    { from: decoration.from, to: Math.min(decoration.to, from) },
    { from: Math.max(decoration.from, to), to: decoration.to },
  ]
    .filter((piece) => piece.to > piece.from)
    .map((piece) => highlight(piece, highlightOf(decoration)));

const WORD_CHARACTER = /[\p{L}\p{N}'’_-]/u;

/** A range widened to whole words. */
function wordBounds(doc: PmNode, from: number, to: number): Range {
  const wordEnd = (pos: number, direction: -1 | 1): number => {
    const place = doc.resolve(pos);
    const { parent, parentOffset } = place;
    if (!parent.isTextblock) return pos;
    const text = parent.textBetween(0, parent.content.size, undefined, '\uFFFC');
    let at = parentOffset;
    const next = () => text.charAt(direction < 0 ? at - 1 : at);
    while (WORD_CHARACTER.test(next())) at += direction;
    return pos + at - parentOffset;
  };
  return { from: wordEnd(from, -1), to: wordEnd(to, 1) };
}

/** Every highlight of a layer, in the layer's order. */
export const highlightsOf = (state: EditorState, key: PluginKey<DecorationSet>): Decoration[] =>
  key.getState(state)?.find() ?? [];
