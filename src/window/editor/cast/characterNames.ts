import { Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import type { NameMatch, NameMatcher } from '../../../shared/characters/names.ts';
import type { Range } from '../marks/anchors.ts';
import { noticeCursor } from '../text/noticeCursor.ts';

/** The names of the cast in the chapter. They are marked over the text and are no part of it. */

/** A place where somebody is named; two people who share the name are both meant. */
export interface NameHit extends Range {
  ids: readonly string[];
}

interface NamesState {
  decos: DecorationSet;
  found: readonly NameHit[];
  /** Grows with each wish to look for the names anew. */
  version: number;
}

type NamesChange = { type: 'set'; found: readonly NameHit[] } | { type: 'recheck' };

export const characterNames = new PluginKey<NamesState>('characterNames');

export interface CharacterNamesOptions {
  /** Finds the names of the present cast; none while there is no cast. */
  matcher: () => NameMatcher | null;
  /** Names are looked for so long after the last edit, in milliseconds. */
  delay: number;
}

/** It is no edit of the text, and nothing to undo. */
const changeNames = (tr: Transaction, change: NamesChange): Transaction =>
  tr.setMeta(characterNames, change).setMeta('addToHistory', false);

export const recheckNames = (view: EditorView): void => view.dispatch(changeNames(view.state.tr, { type: 'recheck' }));

export const namesIn = (state: EditorState): readonly NameHit[] => characterNames.getState(state)?.found ?? [];

/** The text of a block in which each place is the same as in the block: whatever is no text is one line break. */
export const textblockText = (block: PmNode): string => block.textBetween(0, block.content.size, undefined, '\n');

export function textblocksOf(doc: PmNode): { block: PmNode; start: number }[] {
  const blocks: { block: PmNode; start: number }[] = [];
  doc.descendants((block, pos) => {
    if (block.isTextblock) blocks.push({ block, start: pos + 1 });
    return !block.isTextblock;
  });
  return blocks;
}

/** What was found in a block holds as long as the block stays as it is. */
const known = new WeakMap<NameMatcher, WeakMap<PmNode, readonly NameMatch[]>>();

function matchesIn(block: PmNode, matcher: NameMatcher): readonly NameMatch[] {
  let blocks = known.get(matcher);
  if (!blocks) {
    blocks = new WeakMap();
    known.set(matcher, blocks);
  }
  let matches = blocks.get(block);
  if (!matches) {
    matches = matcher.find(textblockText(block));
    blocks.set(block, matches);
  }
  return matches;
}

export function findNames(doc: PmNode, matcher: NameMatcher | null): NameHit[] {
  if (!matcher?.size) return [];
  return textblocksOf(doc).flatMap(({ block, start }) =>
    matchesIn(block, matcher).map(({ from, to, ids }) => ({ from: start + from, to: start + to, ids })),
  );
}

const isSameHits = (a: readonly NameHit[], b: readonly NameHit[]): boolean =>
  a.length === b.length &&
  a.every(({ from, to, ids }, at) => {
    const other = b[at]!;
    return from === other.from && to === other.to && ids.join(' ') === other.ids.join(' ');
  });

const nameDecoration = ({ from, to, ids }: NameHit): Decoration =>
  Decoration.inline(from, to, { class: 'char-name', 'data-char': ids.join(' ') });

function applied(tr: Transaction, state: NamesState): NamesState {
  const change: NamesChange | undefined = tr.getMeta(characterNames);
  if (change?.type === 'recheck') return { ...state, version: state.version + 1 };
  if (change) {
    const { found } = change;
    return { ...state, found, decos: DecorationSet.create(tr.doc, found.map(nameDecoration)) };
  }
  if (!tr.docChanged || !state.found.length) return state;
  // The marks go along with the text until names are looked for again.
  const found = state.found
    .map(({ from, to, ids }) => ({ from: tr.mapping.map(from, 1), to: tr.mapping.map(to, -1), ids }))
    .filter(({ from, to }) => to > from);
  return { ...state, found, decos: state.decos.map(tr.mapping, tr.doc) };
}

export const namesPlugin = ({ matcher, delay }: CharacterNamesOptions): Plugin<NamesState> =>
  new Plugin<NamesState>({
    key: characterNames,
    state: { init: () => ({ decos: DecorationSet.empty, found: [], version: 0 }), apply: applied },
    props: { decorations: (state) => characterNames.getState(state)?.decos },
    view(view) {
      let timer: ReturnType<typeof setTimeout>;
      const find = () => {
        noticeCursor();
        const found = findNames(view.state.doc, matcher());
        if (isSameHits(found, namesIn(view.state))) return;
        view.dispatch(changeNames(view.state.tr, { type: 'set', found }));
      };
      const findIn = (delay: number) => {
        clearTimeout(timer);
        timer = setTimeout(find, delay);
      };
      findIn(0);
      return {
        update({ state }, before) {
          if (characterNames.getState(state)?.version !== characterNames.getState(before)?.version) findIn(0);
          else if (state.doc !== before.doc) findIn(delay);
        },
        destroy: () => clearTimeout(timer),
      };
    },
  });

export const characterNamesLayer = Extension.create<CharacterNamesOptions>({
  name: 'characterNames',
  addOptions: () => ({ matcher: () => null, delay: 800 }),
  addProseMirrorPlugins() {
    return [namesPlugin(this.options)];
  },
});
