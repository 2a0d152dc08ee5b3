import { Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state';
import { type Decoration, DecorationSet } from '@tiptap/pm/view';
import type { Range } from './anchors.ts';

/**
 * The stretch of a chapter in which highlights are drawn: what is on the screen, and some more. With each key the browser
 * goes through every element before the cursor, and a chapter can hold thousands of highlights.
 */
const sight = new PluginKey<Range>('sight');

/** So many blocks at the beginning of a chapter that is just opened. */
const FIRST_BLOCKS = 60;

/** Draws highlights in these blocks from now on, counted from the beginning and from the end. */
export const changeSight = (tr: Transaction, above: number, below: number): Transaction =>
  tr.setMeta(sight, blockRange(tr.doc, above, tr.doc.childCount - below)).setMeta('addToHistory', false);

function blockRange(doc: PmNode, first: number, end: number): Range {
  const range = { from: 0, to: 0 };
  for (let at = 0; at < Math.min(end, doc.childCount); at++) {
    const { nodeSize } = doc.child(at);
    if (at < first) range.from += nodeSize;
    range.to += nodeSize;
  }
  return range;
}

export const sightLine = Extension.create({
  name: 'sight',
  addProseMirrorPlugins: () => [
    new Plugin<Range>({
      key: sight,
      state: {
        init: (_, { doc }) => blockRange(doc, 0, FIRST_BLOCKS),
        apply: (tr, { from, to }) => tr.getMeta(sight) ?? { from: tr.mapping.map(from, -1), to: tr.mapping.map(to) },
      },
    }),
  ],
});

/** How the editor library keeps a layer: what crosses blocks, and for each block its beginning, its end and its own layer. */
interface LayerParts {
  local: readonly Decoration[];
  children: readonly (number | DecorationSet)[];
}
const Layer = DecorationSet as unknown as new (
  local: LayerParts['local'],
  children: LayerParts['children'],
) => DecorationSet;

/** What of a layer is drawn. */
export function inSight(state: EditorState, layer: DecorationSet | undefined): DecorationSet | undefined {
  const range = sight.getState(state);
  if (!layer || !range) return layer;
  const { local, children } = layer as unknown as LayerParts;
  let [first, end] = [0, children.length];
  while (first < end && (children[first + 1] as number) <= range.from) first += 3;
  while (end > first && (children[end - 3] as number) >= range.to) end -= 3;
  return end - first === children.length ? layer : new Layer(local, children.slice(first, end));
}
