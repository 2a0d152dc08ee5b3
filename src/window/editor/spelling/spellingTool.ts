import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import { placeOf, type SpellingChange } from '../../../shared/book/spelling/index.ts';
import { textOf } from '../../../shared/book/values.ts';
import { messageOf } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';
import { whenIdle } from '../../kit/whenIdle.ts';
import type { ChapterTool, ToolChapter, WorkingTool } from '../chapterTools.ts';
import { highlightsOf } from '../marks/decorationLayer.ts';
import { textblockText } from '../text/textMap.ts';
import type { BookChecker } from './bookSpelling.ts';
import { ChapterMisspellings } from './misspellings.ts';
import { replaceWord, standsThere } from './replaceWord.ts';
import { SpellingCheck } from './spellingCheck.ts';
import { type MarkedWord, misspellingAt, spellErrors, spellingLayers } from './spellingLayers.ts';
import { suggestionsFor } from './suggestions.ts';
import { Underlines } from './underlines.ts';

/** An open spelling menu. */
export interface OpenedSpellingMenu extends MarkedWord {
  x: number;
  y: number;
  isByKey: boolean;
  /** Undefined while they are looked for. */
  suggestions: readonly string[] | undefined;
}

interface OpenSpellingView {
  /** How many words are underlined. */
  count: number;
  menu?: OpenedSpellingMenu | undefined;
  /** The writer came to the tab with the keyboard; a new object each time. */
  called?: object;
}

/** The spell check of the open chapter. */
export class OpenSpelling extends Viewed<OpenSpellingView> implements WorkingTool {
  readonly check: SpellingCheck;
  readonly underlines: Underlines;
  readonly #chapter: ToolChapter;
  readonly #stopListening: (() => void)[];
  #misspellings: ChapterMisspellings | undefined;
  #isCalled = false;

  constructor(chapter: ToolChapter) {
    super({ count: 0 });
    const { editor, session } = chapter;
    this.#chapter = chapter;
    this.#followLanguage({ tryAgain: true });
    this.check = new SpellingCheck(chapter, this.#known);
    this.underlines = new Underlines(editor, this.#known);
    this.#stopListening = [
      session.subscribe(() => this.#followLanguage()),
      session.spelling.subscribe(() => this.#followChoices()),
    ];
    const countSoon = whenIdle(() => this.#count());
    editor.on('transaction', ({ transaction }) => {
      if (transaction.docChanged || transaction.getMeta(spellErrors)) countSoon();
      const { menu } = this.getView();
      if (menu && transaction.docChanged && !standsThere(editor, menu)) this.closeMenu(); // its word is elsewhere now
    });
  }

  /** What is known of the chapter, under the choices that hold now. */
  readonly #known = (): ChapterMisspellings | undefined => {
    const { checker } = this.#chapter.session.spelling.getView();
    if (checker !== this.#misspellings?.checker)
      this.#misspellings = checker && new ChapterMisspellings(checker, this.#chapter.chapterId);
    return this.#misspellings;
  };

  #followLanguage(options?: { tryAgain: boolean }): void {
    const { session } = this.#chapter;
    const { book } = session.getView();
    if (book) session.spelling.useLanguage(textOf(book.manifest.language), options);
  }

  #followChoices(): void {
    this.underlines.recheck();
    this.check.lookAgain();
  }

  #count(): void {
    const { editor } = this.#chapter;
    if (editor.isDestroyed) return;
    const count = highlightsOf(editor.state, spellErrors).length;
    if (count !== this.getView().count) this.show({ count });
  }

  // The tab

  /** From the keyboard: the panel shows the spelling, and the next keys are for it. */
  readonly call = (): void => {
    this.#isCalled = true;
    this.#chapter.panel.open('spell');
    this.show({ called: {} });
  };

  /** Whether the tab takes the focus now that it is shown: once for each call. */
  takesFocus(): boolean {
    const isCalled = this.#isCalled;
    this.#isCalled = false;
    return isCalled;
  }

  readonly toggleTab = (): void => {
    const { panel } = this.#chapter;
    const { open, tab } = panel.getView();
    if (open && tab === 'spell') panel.close();
    else panel.open('spell');
  };

  readonly goToText = (): void => this.#chapter.editor.view.focus();

  // The menu

  /** A right click, or the key for it; answers whether it was for an underlined word. */
  openSpellingMenu(event: MouseEvent): boolean {
    const { state, view } = this.#chapter.editor;
    const { checker } = this.#chapter.session.spelling.getView();
    const underlined = event.target instanceof Element && event.target.closest('[data-spell]');
    const isByKey = event.button !== 2;
    const pos = underlined ? view.posAtDOM(underlined, 0) : isByKey ? state.selection.head : undefined;
    const word = pos === undefined ? null : (misspellingAt(state, pos) ?? misspellingAt(state, pos + 1));
    if (!word || !checker) return false;
    event.preventDefault();
    const at = isByKey ? view.coordsAtPos(word.from) : undefined;
    void this.#openMenu(checker, { ...word, x: at?.left ?? event.clientX, y: at?.bottom ?? event.clientY, isByKey });
    return true;
  }

  async #openMenu(checker: BookChecker, menu: Omit<OpenedSpellingMenu, 'suggestions'>): Promise<void> {
    const { soon, all } = await suggestionsFor(checker, menu.word);
    if (!standsThere(this.#chapter.editor, menu)) return;
    this.show({ menu: { ...menu, suggestions: soon } });
    const suggestions = await all;
    const { menu: open } = this.getView();
    if (!soon && open?.from === menu.from) this.show({ menu: { ...open, suggestions } });
  }

  readonly closeMenu = (): void => this.show({ menu: undefined });

  /** Carries out what the writer chose for a word, unless that is another one by now. */
  spellMenuAction(word: MarkedWord, action: { replaceWith: string } | 'ignore' | 'ignoreAll' | 'add'): void {
    const { editor, chapterId } = this.#chapter;
    if (!standsThere(editor, word)) return;
    if (typeof action === 'object') {
      replaceWord(editor, word, action.replaceWith);
      return;
    }
    const start = editor.state.doc.resolve(word.from);
    const end = start.parentOffset + word.word.length;
    const changes: Record<typeof action, SpellingChange> = {
      ignore: { ignore: placeOf(chapterId, textblockText(start.parent), start.parentOffset, end) },
      ignoreAll: { ignoreWord: word.word },
      add: { add: word.word },
    };
    this.update(changes[action]);
  }

  /** Changes the book's choices; the writer is told when that fails. */
  readonly update = (change: SpellingChange): void => {
    const { session, toast } = this.#chapter;
    session.spelling.update(change).catch((error) => toast(messageOf(error), { kind: 'error' }));
  };

  close(): void {
    for (const stop of this.#stopListening) stop();
    this.check.close();
    this.underlines.close();
  }
}

/** The spell check in the text of the open chapter. */
export const spellingTool: ChapterTool<OpenSpelling> = {
  extensions: (spelling) => [
    Extension.create({
      name: 'spellCheck',
      addProseMirrorPlugins: () => [
        ...spellingLayers(),
        new Plugin({
          props: { handleDOMEvents: { contextmenu: (_view, event) => spelling().openSpellingMenu(event) } },
        }),
      ],
    }),
  ],
  open: (chapter) => new OpenSpelling(chapter),
};
