import { Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { type EditorState, PluginKey } from '@tiptap/pm/state';
import type { Decoration, DecorationSet } from '@tiptap/pm/view';
import type { AiCheck, AiCheckPassage } from '../../../shared/book/types.ts';
import { textOf } from '../../../shared/book/values.ts';
import { docTextMap } from '../text/textMap.ts';
import { anchorOf, findAnchors, type Range } from './anchors.ts';
import {
  decorationLayerPlugin,
  type Highlight,
  highlight,
  highlightOf,
  highlightsOf,
  piecesOutside,
} from './decorationLayer.ts';

/** The passages that an AI-text detector judged, as highlights over the text and as they are stored. */

export type Judgement = Partial<Pick<AiCheckPassage, 'label' | 'score' | 'detector' | 'confidence' | 'humanized'>>;
type JudgedHighlight = Highlight & Judgement;

export const pangramHighlights = new PluginKey<DecorationSet>('pangramHighlights');

export const pangramHighlightsLayer = Extension.create({
  name: 'pangramHighlights',
  addProseMirrorPlugins: () => [decorationLayerPlugin(pangramHighlights, true)],
});

/** Who wrote a passage, by a detector's own word for it. */
export function detectionLabel(label: string | undefined): 'human' | 'assisted' | 'ai' {
  const word = textOf(label).toLowerCase();
  return word.includes('human') ? 'human' : word.includes('assist') ? 'assisted' : 'ai';
}

export function detectionDecoration(from: number, to: number, judgement: Judgement): Decoration {
  const { label, score, detector, confidence, humanized } = judgement;
  const sureness = textOf(confidence).toLowerCase();
  const doubt = sureness.includes('low') ? ' pg-low' : /medium|moderate/.test(sureness) ? ' pg-medium' : '';
  const facts = [
    label || 'AI',
    typeof score === 'number' && `AI score ${Math.round(score * 100)}%`,
    confidence && `${confidence} confidence`,
    humanized === true && 'humanized',
  ];
  return highlight<JudgedHighlight>(
    { from, to },
    {
      ...judgement,
      attributes: {
        class: `pg-hl pg-${detectionLabel(label)}${doubt}`,
        title: `${detector || 'AI detector'}: ${facts.filter(Boolean).join(' · ')}`,
      },
    },
  );
}

export const detectionRanges = (state: EditorState): (Range & Judgement)[] =>
  highlightsOf(state, pangramHighlights).map((decoration) => {
    const { label, score, detector, confidence, humanized } = highlightOf<JudgedHighlight>(decoration);
    return { from: decoration.from, to: decoration.to, label, score, detector, confidence, humanized } as Range &
      Judgement;
  });

/** The anchor of a passage in the form in which it is looked for: with its markers and line breaks. */
const passageAnchorOf = (doc: PmNode, from: number, to: number) => ({
  ...anchorOf(doc, from, to),
  quote: docTextMap(doc, from, to).text,
});

const detectionPassage = (doc: PmNode, from: number, to: number, judgement: Judgement): AiCheckPassage => {
  const { label = '', score, confidence, humanized, detector } = judgement;
  return {
    ...passageAnchorOf(doc, from, to),
    label,
    ...(score !== undefined && { score }),
    ...(confidence !== undefined && { confidence }),
    ...(humanized && { humanized }),
    ...(detector !== undefined && { detector }),
  };
};

/** All highlights as they are stored. */
export const detectionPassages = (state: EditorState): AiCheckPassage[] =>
  detectionRanges(state).map((range) => detectionPassage(state.doc, range.from, range.to, range));

/** The highlights of a stored check; passages that are gone from the text have none. */
export function checkDecorations(doc: PmNode, check: Partial<AiCheck>): Decoration[] {
  const passages = Array.isArray(check.passages) ? check.passages : [];
  return findAnchors(doc, passages).flatMap((range, at) => {
    const passage = passages[at]!;
    const detector = passage.detector || check.detectorName || check.detector;
    return range ? detectionDecoration(range.from, range.to, { ...passage, ...(detector && { detector }) }) : [];
  });
}

/** The highlights without what lies in a range: a new check of that range brings its own. */
export const detectionsOutside = (state: EditorState, from: number, to: number): Decoration[] =>
  highlightsOf(state, pangramHighlights).flatMap((decoration) =>
    decoration.to <= from || decoration.from >= to ? decoration : piecesOutside(decoration, { from, to }),
  );
