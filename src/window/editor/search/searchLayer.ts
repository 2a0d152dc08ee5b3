import { Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { changedRanges } from '../marks/changedRanges.ts';
import { inSight } from '../marks/sight.ts';
import { blockTextOf, type PlacedBlock, placedBlocks } from '../text/textMap.ts';
import { type BlockMatch, matchesIn, type SearchOptions, searchPattern } from './pattern.ts';

/** More matches of plain words than this are not shown in one chapter, and not replaced in one go. */
export const MOST_MATCHES = 5001;

/** Whether there may be more than the layer shows. */
export const isFull = ({ count, options }: Pick<SearchState, 'count' | 'options'>): boolean =>
  count >= MOST_MATCHES && !options.regex;

/** A match in the chapter's document. */
export interface SearchMatch {
  from: number;
  to: number;
  match: BlockMatch;
}

interface SearchState {
  query: string;
  options: SearchOptions;
  matches: DecorationSet;
  count: number;
  /** The current match in the order of the text; -1 for none. */
  index: number;
  drawn: DecorationSet;
  /** Blocks in which an expression has yet to be looked for. */
  open: readonly PlacedBlock[];
}

type SearchChange =
  | { query: string; options: SearchOptions }
  | { index: number }
  /** What an expression found in blocks that are still the same. */
  | { found: readonly { block: PlacedBlock; matches: readonly BlockMatch[] }[] };

const NOTHING: SearchState = {
  query: '',
  options: {},
  matches: DecorationSet.empty,
  count: 0,
  index: -1,
  drawn: DecorationSet.empty,
  open: [],
};

export const searchKey = new PluginKey<SearchState>('search');

export const changeSearch = (tr: Transaction, change: SearchChange): Transaction =>
  tr.setMeta(searchKey, change).setMeta('addToHistory', false);

export function placeMatch({ node, pos }: PlacedBlock, match: BlockMatch): SearchMatch {
  const { map } = blockTextOf(node);
  return { from: pos + map[match.at]!, to: pos + map[match.at + match.length - 1]! + 1, match };
}

export const searchHighlights = Extension.create({
  name: 'searchHighlights',
  addProseMirrorPlugins: () => [
    new Plugin<SearchState>({
      key: searchKey,
      state: { init: () => NOTHING, apply },
      props: { decorations: (state) => inSight(state, searchKey.getState(state)?.drawn) },
    }),
  ],
});

function apply(tr: Transaction, state: SearchState): SearchState {
  const change: SearchChange | undefined = tr.getMeta(searchKey);
  if (change && 'query' in change) return search(tr.doc, change.query, change.options);
  if (!state.query || (!change && !tr.docChanged)) return state;
  let { matches, index, open } = state;
  if (tr.docChanged) {
    matches = matches.map(tr.mapping, tr.doc);
    const changed = changedBlocks(tr);
    for (const { node, pos } of changed) matches = matches.remove(matches.find(pos, pos + node.nodeSize));
    if (state.options.regex) open = [...stillThere(open, tr), ...changed];
    else matches = matches.add(tr.doc, decorate(changed, state.query, state.options));
  }
  if (change && 'found' in change) {
    const isAnswered = new Set(change.found.map(({ block }) => block.node));
    open = open.filter(({ node }) => !isAnswered.has(node));
    const found = change.found.filter(({ block }) => tr.doc.nodeAt(block.pos) === block.node);
    matches = matches.add(
      tr.doc,
      found.flatMap(({ block, matches }) => matches.map((match) => decoration(placeMatch(block, match)))),
    );
  }
  if (change && 'index' in change) index = change.index;
  const next = draw(tr.doc, { ...state, matches, open, index });
  // What a full list left out has room in it now.
  return isFull(state) && !isFull(next) ? search(tr.doc, state.query, state.options, index) : next;
}

function search(doc: PmNode, query: string, options: SearchOptions, index = 0): SearchState {
  if (!query) return NOTHING;
  const blocks = placedBlocks(doc);
  const matches = options.regex ? [] : decorate(blocks, query, options);
  const state = { ...NOTHING, query, options, matches: DecorationSet.create(doc, matches) };
  return draw(doc, { ...state, open: options.regex ? blocks : [], index });
}

const decoration = (found: SearchMatch) =>
  Decoration.inline(found.from, found.to, { class: 'search-hit' }, found.match);

const decorate = (blocks: readonly PlacedBlock[], query: string, options: SearchOptions): Decoration[] =>
  placedMatches(blocks, query, options, MOST_MATCHES).map(decoration);

/** The matches of plain words in some blocks, in their order. */
export function placedMatches(
  blocks: readonly PlacedBlock[],
  query: string,
  options: SearchOptions,
  most = Number.POSITIVE_INFINITY,
): SearchMatch[] {
  const pattern = searchPattern(query, options);
  const found: SearchMatch[] = [];
  for (const block of pattern ? blocks : []) {
    const matches = matchesIn(blockTextOf(block.node).text, pattern!, most - found.length);
    for (const match of matches) found.push(placeMatch(block, match));
    if (found.length >= most) break;
  }
  return found;
}

/** Puts the frame around the current match. */
function draw(doc: PmNode, state: SearchState): SearchState {
  const all = inOrder(state.matches);
  const index = all.length ? (state.index in all ? state.index : 0) : -1;
  const current = all[index];
  const frame = current && Decoration.inline(current.from, current.to, { class: 'current' });
  return { ...state, count: all.length, index, drawn: frame ? state.matches.add(doc, [frame]) : state.matches };
}

const inOrder = (matches: DecorationSet): Decoration[] => matches.find().sort((a, b) => a.from - b.from);

/** The matches in the order of the text, as they stand now. */
export const searchMatches = (state: EditorState): SearchMatch[] =>
  inOrder(searchKey.getState(state)?.matches ?? DecorationSet.empty).map(({ from, to, spec }) => ({
    from,
    to,
    match: spec as BlockMatch,
  }));

/** The text blocks of the new document that a transaction touched. */
function changedBlocks(tr: Transaction): PlacedBlock[] {
  const blocks = new Map<number, PlacedBlock>();
  for (const { from, to } of changedRanges(tr))
    tr.doc.nodesBetween(Math.max(0, from - 1), Math.min(tr.doc.content.size, to + 1), (node, pos) => {
      if (node.isTextblock) blocks.set(pos, { node, pos });
      return !node.isTextblock;
    });
  return [...blocks.values()];
}

const stillThere = (blocks: readonly PlacedBlock[], tr: Transaction): PlacedBlock[] =>
  blocks
    .map(({ node, pos }) => ({ node, pos: tr.mapping.map(pos) }))
    .filter(({ node, pos }) => tr.doc.nodeAt(pos) === node);
