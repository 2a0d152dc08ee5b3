import { Extension } from '@tiptap/core';
import { type EditorState, PluginKey } from '@tiptap/pm/state';
import type { Decoration, DecorationSet } from '@tiptap/pm/view';
import type { EditorIssue } from '../../../shared/ai/types.ts';
import type { Range } from './anchors.ts';
import { decorationLayerPlugin, highlight, highlightOf, highlightsOf } from './decorationLayer.ts';

/** The findings of an AI Editor review, as highlights over the text. */

export const editorNotes = new PluginKey<DecorationSet>('editorNotes');

export const editorNotesLayer = Extension.create({
  name: 'editorNotes',
  addProseMirrorPlugins: () => [decorationLayerPlugin(editorNotes)],
});

export const CORRECTNESS_CHECKS = ['spelling', 'punctuation', 'grammar', 'word_use'] as const;
export const AI_PROSE_CHECKS = [
  'not_x_but_y',
  'tricolon',
  'ai_modifiers',
  'stock_phrases',
  'hedging',
  'modifier_verbs',
  'stacked_metaphors',
] as const;

export const findingDecoration = (
  from: number,
  to: number,
  { id, category, problem }: Pick<EditorIssue, 'id' | 'category' | 'problem'>,
  isActive = false,
): Decoration =>
  highlight(
    { from, to },
    {
      id,
      attributes: {
        class: `ed-note cat-${category}${isActive ? ' active' : ''}`,
        title: problem || category,
        'data-note': id,
      },
    },
  );

const idOf = (decoration: Decoration) => highlightOf(decoration).id ?? '';

/** The findings whose words still stand as they were. */
export const liveFindingIds = (state: EditorState): Set<string> =>
  new Set(highlightsOf(state, editorNotes).map((decoration) => idOf(decoration)));

export function findingRange(state: EditorState, id: string): Range | null {
  const found = highlightsOf(state, editorNotes).find((decoration) => idOf(decoration) === id);
  return found ? { from: found.from, to: found.to } : null;
}
