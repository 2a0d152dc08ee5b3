import { Extension } from '@tiptap/core';
import type { Node as PmNode } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import type { NameMatch, NameMatcher } from '../../../shared/characters/names.ts';
import { Pause } from '../../kit/pause.ts';
import type { Range } from '../marks/anchors.ts';
import { inSight } from '../marks/sight.ts';
import { noticeCursor } from '../text/noticeCursor.ts';
import { placedBlocks, textblockText } from '../text/textMap.ts';

/** The names of the cast in the chapter. They are marked over the text and are no part of it. */

/** A place where somebody is named; two people who share the name are both meant. */
export interface NameHit extends Range {
  ids: readonly string[];
}

interface NamesState {
  decos: DecorationSet;
  readonly found: readonly NameHit[];
  /** Grows with each wish to look for the names anew. */
  version: number;
}

type NamesChange = { type: 'set'; found: readonly NameHit[] } | { type: 'recheck' };

export const characterNames = new PluginKey<NamesState>('characterNames');

interface CharacterNamesOptions {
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
  return placedBlocks(doc).flatMap(({ node, pos }) =>
    matchesIn(node, matcher).map(({ from, to, ids }) => ({ from: pos + 1 + from, to: pos + 1 + to, ids })),
  );
}

const isSameHits = (a: readonly NameHit[], b: readonly NameHit[]): boolean =>
  a.length === b.length &&
  a.every(({ from, to, ids }, at) => {
    const other = b[at]!;
    return from === other.from && to === other.to && ids.join(' ') === other.ids.join(' ');
  });

function nameDecoration({ from, to, ids }: NameHit): Decoration {
  const who = ids.join(' ');
  return Decoration.inline(from, to, { class: 'char-name', 'data-char': who }, { who }); // equal ones are not drawn anew
}

/** The marks move with each key; the hits are read off them when somebody asks. */
const namesState = (decos: DecorationSet, version: number): NamesState => ({
  decos,
  version,
  get found() {
    const hits = decos.find().map(({ from, to, spec }) => ({ from, to, ids: spec.who.split(' ') }));
    return hits.sort((a, b) => a.from - b.from);
  },
});

function applied(tr: Transaction, state: NamesState): NamesState {
  const change: NamesChange | undefined = tr.getMeta(characterNames);
  if (change?.type === 'recheck') return namesState(state.decos, state.version + 1);
  if (change) return namesState(DecorationSet.create(tr.doc, change.found.map(nameDecoration)), state.version);
  if (!tr.docChanged || state.decos === DecorationSet.empty) return state;
  // The marks go along with the text until names are looked for again.
  return namesState(state.decos.map(tr.mapping, tr.doc), state.version);
}

export const namesPlugin = ({ matcher, delay }: CharacterNamesOptions): Plugin<NamesState> =>
  new Plugin<NamesState>({
    key: characterNames,
    state: { init: () => namesState(DecorationSet.empty, 0), apply: applied },
    props: { decorations: (state) => inSight(state, characterNames.getState(state)?.decos) },
    view(view) {
      const pause = new Pause(() => {
        noticeCursor();
        const found = findNames(view.state.doc, matcher());
        if (isSameHits(found, namesIn(view.state))) return;
        view.dispatch(changeNames(view.state.tr, { type: 'set', found }));
      });
      pause.begin(0);
      return {
        update({ state }, before) {
          if (characterNames.getState(state)?.version !== characterNames.getState(before)?.version) pause.begin(0);
          else if (state.doc !== before.doc) pause.begin(delay);
        },
        destroy: () => pause.cancel(),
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
