import type { Editor } from '@tiptap/core';
import type { Transaction } from '@tiptap/pm/state';
import { placeOf, type SpellingChange } from '../../../shared/book/spelling/index.ts';
import { messageOf } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';
import type { ToolChapter } from '../chapterTools.ts';
import { StepsBeside } from '../stepsBeside.ts';
import { bookMisspellingCounts } from './bookMisspellings.ts';
import type { ChapterMisspellings, Misspelling } from './misspellings.ts';
import { replaceWord } from './replaceWord.ts';
import { currentMisspelling, isSameWord, markCurrentMisspelling } from './spellingLayers.ts';
import { suggestionsFor } from './suggestions.ts';

type Scope = 'chapter' | 'book';

interface SpellingCheckView {
  status: 'idle' | 'running' | 'done';
  scope: Scope;
  /** The misspellings of the open chapter; undefined until its text was looked through. */
  found: readonly Misspelling[] | undefined;
  /** The one that the writer is asked about. */
  current: Misspelling | undefined;
  /** What could stand in its place; undefined while that is looked for. */
  suggestions: readonly string[] | undefined;
  chosen: number;
  /** The writer's own correction. */
  typed: string;
  /** The writer has gone on writing, and is asked before the check leads them elsewhere. */
  isResting: boolean;
  isBusy: boolean;
  /** How many chapters are still to be checked. */
  chaptersLeft: number;
  /** The names of chapters that could not be read. */
  unread: readonly string[];
}

/** A check of a whole book on its way from chapter to chapter. */
interface WaitingCheck {
  /** Where it goes on. */
  chapterId: string;
  /** The chapters after that one. */
  queue: readonly string[];
  unread: readonly string[];
}

/** One look through the chapter, and what it found. */
interface Look {
  found: readonly Misspelling[] | undefined;
  known: ChapterMisspellings;
  look: number;
  isWriting: boolean;
}

/** By book, for as long as the window is open. */
const spellCheckQueue = new Map<string, WaitingCheck>();

/** After the last key; what the writer does here is looked at without delay. */
const LOOK_MS = 150;

const UNTOUCHED = { current: undefined, suggestions: undefined, chosen: 0, typed: '', isResting: false } as const;

/** The check that leads the writer from one misspelling to the next, through a chapter or the whole book. */
export class SpellingCheck extends Viewed<SpellingCheckView> {
  readonly #chapter: ToolChapter;
  readonly #known: () => ChapterMisspellings | undefined;
  /** The next misspelling is looked for from here. */
  #start = 0;
  #queue: readonly string[] = [];
  readonly #corrections: StepsBeside;
  #isShown = false;
  /** A later look makes an earlier one void. */
  #looks = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(chapter: ToolChapter, known: () => ChapterMisspellings | undefined) {
    const waiting = spellCheckQueue.get(chapter.bookId);
    const goesOn = waiting?.chapterId === chapter.chapterId ? waiting : undefined;
    super({
      ...UNTOUCHED,
      status: goesOn ? 'running' : 'idle',
      scope: goesOn ? 'book' : 'chapter',
      found: undefined,
      isBusy: false,
      chaptersLeft: goesOn?.queue.length ?? 0,
      unread: goesOn?.unread ?? [],
    });
    this.#chapter = chapter;
    this.#corrections = new StepsBeside(chapter.editor);
    this.#known = known;
    this.#queue = goesOn?.queue ?? [];
    this.#editor.on('transaction', this.#follow);
    if (goesOn) chapter.panel.open('spell');
  }

  get #editor(): Editor {
    return this.#chapter.editor;
  }

  readonly #follow = ({ transaction }: { transaction: Transaction }): void => {
    if (!transaction.docChanged) return;
    this.#start = transaction.mapping.map(this.#start);
    if (!this.#isShown) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.look({ isWriting: this.#editor.view.hasFocus() }), LOOK_MS);
  };

  /** The tab is shown, until the answer is called. */
  readonly attend = (): (() => void) => {
    this.#isShown = true;
    void this.look();
    return () => {
      this.#isShown = false;
      clearTimeout(this.#timer);
      markCurrentMisspelling(this.#editor, undefined);
    };
  };

  /**
   * Looks for the chapter's misspellings as the text is now, and goes to the next one if the check is running. Whoever
   * writes in the text stays where they are, and is not asked about the word that they are typing.
   */
  async look({ isWriting = false } = {}): Promise<void> {
    if (!this.#isShown || this.getView().isBusy) return;
    clearTimeout(this.#timer);
    const look = ++this.#looks;
    const known = this.#known();
    const found = await known?.documentMisspellings(() => this.#editor.state.doc).catch(() => undefined);
    if (look !== this.#looks || !this.#isShown) return;
    const isRunning = this.getView().status === 'running';
    const { head } = this.#editor.state.selection;
    const left = isRunning ? (found ?? []).filter(({ from }) => from >= this.#start) : [];
    const next = left.find(({ from, to }) => !isWriting || head < from || head > to);
    if (next && known) await this.#ask(next, { found, known, look, isWriting });
    else {
      const isResting = isRunning && isWriting && left.length + this.#queue.length > 0;
      markCurrentMisspelling(this.#editor, undefined);
      this.show({ ...UNTOUCHED, found, isResting });
      if (isRunning && found && !isResting) await this.#goOn();
    }
  }

  /** Other words are misspelled now, or it is known at last which are. */
  lookAgain(): void {
    void this.look({ isWriting: this.getView().found !== undefined && this.#editor.view.hasFocus() });
  }

  /** Asks the writer about a word. When it is the same as before, what they have typed for it stays. */
  async #ask(current: Misspelling, { found, known, look, isWriting }: Look): Promise<void> {
    const shown = this.getView().current && currentMisspelling(this.#editor.state);
    if (shown && isSameWord(current, shown)) return this.show({ found, current });
    const { soon, all } = await suggestionsFor(known.checker, current.word);
    if (look !== this.#looks || !this.#isShown) return;
    this.show({ ...UNTOUCHED, found, current, suggestions: soon });
    markCurrentMisspelling(this.#editor, current, { scrolls: !isWriting });
    const suggestions = await all;
    if (!soon && this.getView().current?.word === current.word) this.show({ suggestions });
  }

  /** The chapter has no more misspellings: on to the next one of the book, or the check is complete. */
  async #goOn(): Promise<void> {
    const { bookId, session, chapterId } = this.#chapter;
    const [next, ...queue] = this.#queue;
    if (!next) {
      spellCheckQueue.delete(bookId);
      this.show({ status: 'done' });
      return;
    }
    spellCheckQueue.set(bookId, { chapterId: next, queue, unread: this.getView().unread });
    await session.openChapter(next);
    if (session.getView().chapter?.id === chapterId) this.stop(); // it could not be opened, which the writer was told
  }

  // What the writer does

  /** What was said of the last check holds for what that looked through. */
  readonly choose = (scope: Scope): void => this.show({ scope, status: 'idle' });

  readonly begin = async (): Promise<void> => {
    const { session, chapterId, toast } = this.#chapter;
    const { scope, isBusy } = this.getView();
    const known = this.#known();
    if (!known || isBusy) return;
    this.#queue = [];
    this.show({ unread: [] });
    if (scope === 'book') {
      this.show({ isBusy: true });
      try {
        const { counts, unread } = await bookMisspellingCounts(session, known.checker);
        const at = counts.findIndex(({ id }) => id === chapterId);
        const others = [...counts.slice(at + 1), ...counts.slice(0, Math.max(at, 0))];
        this.#queue = others.filter(({ count }) => count > 0).map(({ id }) => id);
        this.show({ unread });
      } catch (error) {
        toast(messageOf(error), { kind: 'error' });
        return;
      } finally {
        this.show({ isBusy: false });
      }
    }
    this.#start = 0;
    this.show({ ...UNTOUCHED, status: 'running', chaptersLeft: this.#queue.length });
    await this.look();
  };

  readonly stop = (): void => {
    spellCheckQueue.delete(this.#chapter.bookId);
    this.#queue = [];
    markCurrentMisspelling(this.#editor, undefined);
    this.show({ ...UNTOUCHED, status: 'idle' });
  };

  readonly pick = (chosen: number): void => this.show({ chosen, typed: '' });

  readonly type = (typed: string): void => this.show({ typed });

  /** Puts another word in its place: this one, or else what was typed or chosen. */
  readonly change = (word?: string): void => {
    const { typed, suggestions, chosen } = this.getView();
    const text = word ?? (typed.trim() || suggestions?.[chosen]);
    const current = this.#inHand();
    if (!text || !current) return;
    this.#start = this.#corrections.make(() => replaceWord(this.#editor, current, text)) ?? this.#start;
    void this.look();
  };

  /** Answers whether there was a correction to take back, or to make again. */
  readonly takeBack = (step: 'undo' | 'redo'): boolean => this.#corrections.take(step);

  readonly skip = (): void => {
    const current = this.#inHand();
    if (!current) return;
    this.#start = current.to;
    void this.look();
  };

  readonly ignore = (): Promise<void> =>
    this.#decide(({ text, offset, end }) => ({ ignore: placeOf(this.#chapter.chapterId, text, offset, end) }));

  readonly ignoreAll = (): Promise<void> => this.#decide(({ word }) => ({ ignoreWord: word }));

  readonly add = (): Promise<void> => this.#decide(({ word }) => ({ add: word }));

  /** The word that the writer is asked about, where it stands now. */
  #inHand(): Misspelling | undefined {
    const { current, isBusy } = this.getView();
    const place = currentMisspelling(this.#editor.state);
    return current && place && !isBusy ? { ...current, from: place.from, to: place.to } : undefined;
  }

  async #decide(changeFor: (current: Misspelling) => SpellingChange): Promise<void> {
    const current = this.#inHand();
    if (!current) return;
    this.show({ isBusy: true });
    try {
      await this.#chapter.session.spelling.update(changeFor(current));
    } catch (error) {
      this.#chapter.toast(messageOf(error), { kind: 'error' });
    }
    this.#start = currentMisspelling(this.#editor.state)?.to ?? this.#start;
    this.show({ isBusy: false });
    await this.look();
  }

  close(): void {
    clearTimeout(this.#timer);
    this.#isShown = false;
    this.#looks++;
    this.#editor.off('transaction', this.#follow);
  }
}
