import { Extension } from '@tiptap/core';
import { Plugin, type Transaction } from '@tiptap/pm/state';
import { Viewed } from '../../kit/viewed.ts';
import { whenIdle } from '../../kit/whenIdle.ts';
import type { ChapterTool, ToolChapter, WorkingTool } from '../chapterTools.ts';
import { goToPassage } from '../marks/goToPassage.ts';
import type { BookCast } from './bookCast.ts';
import { characterNames, characterNamesLayer, type NameHit, namesIn, recheckNames } from './characterNames.ts';
import { NameCards } from './nameCards.ts';

/** Whether an edit took text away. One that only adds some leaves every mark where it is. */
const takesAway = ({ mapping }: Transaction): boolean =>
  mapping.maps.some((map) => {
    let isShorter = false;
    map.forEach((from, to) => {
      isShorter ||= to > from;
    });
    return isShorter;
  });

/** The people whom the open chapter names. */
class ChapterCast extends Viewed<{ found: readonly NameHit[] }> implements WorkingTool {
  readonly cards = new NameCards();
  readonly #chapter: ToolChapter;
  readonly #stopListening: () => void;

  constructor(chapter: ToolChapter) {
    super({ found: [] });
    this.#chapter = chapter;
    const { editor } = chapter;
    let isAnew = false;
    const follow = whenIdle(() => {
      if (editor.isDestroyed) return;
      const found = namesIn(editor.state);
      // A name that is deleted goes with its mark, and nobody looks for it again.
      const isFewer = found.length !== this.getView().found.length;
      if (isFewer || isAnew) this.show({ found });
      isAnew = false;
    });
    editor.on('transaction', ({ transaction }) => {
      if (transaction.docChanged) this.cards.hide();
      isAnew ||= transaction.getMeta(characterNames)?.type === 'set';
      if (isAnew || takesAway(transaction)) follow();
    });
    let { cast } = this.#cast.getView();
    this.#stopListening = this.#cast.subscribe(() => {
      const before = cast;
      ({ cast } = this.#cast.getView());
      if (cast !== before) recheckNames(editor.view);
    });
  }

  get #cast(): BookCast {
    return this.#chapter.session.cast;
  }

  readonly matcher = () => this.#cast.getView().cast?.matcher ?? null;

  /** Goes to the next place that names somebody, from the last one to the first. */
  selectNextMention(id: string): void {
    const { state, view } = this.#chapter.editor;
    const mentions = namesIn(state).filter(({ ids }) => ids.includes(id));
    const next = mentions.find(({ from }) => from >= state.selection.to) ?? mentions[0];
    if (next) goToPassage(view, next);
  }

  close(): void {
    this.cards.hide();
    this.#stopListening();
  }
}

const nameAt = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('.char-name') : null;

/** The cast beside the open chapter. */
export const castTool: ChapterTool<ChapterCast> = {
  extensions: (cast) => [
    characterNamesLayer.configure({ matcher: () => cast()?.matcher() ?? null }),
    Extension.create({
      name: 'characterCards',
      addProseMirrorPlugins: () => [
        new Plugin({
          props: {
            handleDOMEvents: {
              // Not "mouseover": that also comes when the text moves under a pointer that rests.
              mousemove(_view, { target, buttons }) {
                const name = nameAt(target);
                if (name && !buttons) cast().cards.point(name);
              },
              mouseout(_view, { target, relatedTarget }) {
                const name = nameAt(target);
                const isOnCard = relatedTarget instanceof Element && relatedTarget.closest('.card');
                if (name && !isOnCard && nameAt(relatedTarget) !== name) cast().cards.leave();
              },
            },
          },
        }),
      ],
    }),
  ],
  open: (chapter) => new ChapterCast(chapter),
};
