import { type EditorState, PluginKey } from '@tiptap/pm/state';
import { Decoration, type DecorationSet } from '@tiptap/pm/view';
import { COMMENT_COLORS } from '../../../shared/book/comments.ts';
import type { StickyNote } from '../../../shared/book/types.ts';
import type { Range } from '../marks/anchors.ts';
import { highlightsOf, layerPlugin } from '../marks/decorationLayer.ts';

/**
 * The passages that have comments, as highlights over the text. A comment stays with its passage while the writer edits
 * that, and loses it only when nothing of it is left.
 */
export const stickyNotes = new PluginKey<DecorationSet>('stickyNotes');

export const stickyNotesLayer = () => layerPlugin(stickyNotes, (layer, tr) => layer.map(tr.mapping, tr.doc));

export function commentDecoration(
  from: number,
  to: number,
  { id, color, resolved }: Pick<StickyNote, 'id' | 'color' | 'resolved'>,
  isActive: boolean,
): Decoration {
  const drawn = COMMENT_COLORS.includes(color) ? color : COMMENT_COLORS[0];
  const attributes = {
    class: `sn-hl sn-${drawn}${resolved ? ' resolved' : ''}${isActive ? ' active' : ''}`,
    'data-sticky': id,
    // Highlights on the same words become one element with the classes of all: a resolved one must not hide the others.
    ...(!resolved && { style: `--fill: var(--${drawn}); --mark: var(--${drawn}-line)` }),
  };
  return Decoration.inline(from, to, attributes, { id }); // equal ones are not drawn anew
}

/** Where the passages of the comments stand now, by the comment's id. */
export const commentRanges = (state: EditorState): Map<string, Range> =>
  new Map(
    highlightsOf(state, stickyNotes)
      .filter(({ from, to }) => to > from)
      .map(({ from, to, spec }) => [spec.id, { from, to }]),
  );
