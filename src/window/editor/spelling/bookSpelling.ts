import { same } from '../../../shared/book/json.ts';
import {
  type SpellingChange,
  type SpellVariant,
  spellVariant,
  type WordSpan,
} from '../../../shared/book/spelling/index.ts';
import type { SpellingData } from '../../../shared/book/types.ts';
import { takingTurns } from '../../../shared/inTurn.ts';
import { type ipcInvoke, messageOf } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';
import { type SpellingThread, spellingThread } from './thread.ts';

/** Knows the misspellings of a book, as long as its choices stay the same. */
export interface BookChecker {
  /** The misspelled words of each text of a chapter. */
  misspelled(texts: readonly string[], chapterId: string): Promise<WordSpan[][]>;
  /** Replacements for a word, best first. */
  suggest(word: string): Promise<string[]>;
}

interface BookSpellingView {
  /** The book's dictionary; null for a language without one, undefined before that is known. */
  variant: SpellVariant | null | undefined;
  /** Another one with every change of the choices. */
  checker?: BookChecker | undefined;
  data?: SpellingData | undefined;
  /** Why there is no checker. */
  error: string;
}

interface BookTools {
  bookId: string;
  request: typeof ipcInvoke;
  thread?: SpellingThread;
}

/** The spell check of a book: its dictionary, and the writer's choices. */
export class BookSpelling extends Viewed<BookSpellingView> {
  readonly #bookId: string;
  readonly #request: typeof ipcInvoke;
  readonly #thread: SpellingThread;
  /** Requests wait for each other: an old answer would bring back what was changed since. */
  readonly #inTurn = takingTurns();

  constructor({ bookId, request, thread = spellingThread }: BookTools) {
    super({ variant: undefined, error: '' });
    this.#bookId = bookId;
    this.#request = request;
    this.#thread = thread;
  }

  /** The book has this language now. A chapter that opens tries again what failed before. */
  useLanguage(language: string, { tryAgain = false } = {}): void {
    const variant = spellVariant(language);
    const { variant: known, error } = this.getView();
    if (variant === known && !(error && tryAgain)) return;
    this.show({ variant, checker: undefined, data: undefined, error: '' });
    if (variant) void this.#load(variant);
  }

  #load(variant: SpellVariant): Promise<void> {
    return this.#inTurn(async () => {
      if (variant !== this.getView().variant) return;
      const engine = this.#thread.loadSpellEngine(variant, this.#request); // which takes longest
      const [data] = await Promise.all([this.#request('spell:get', this.#bookId), engine]);
      await this.#take(variant, data);
    }).catch((error) => {
      if (variant === this.getView().variant) this.show({ error: messageOf(error) });
    });
  }

  /** The choices may have changed on disk. What cannot be read stays as it is known. */
  async reload(): Promise<void> {
    await this.#inTurn(async () => {
      const { variant, checker, data: known } = this.getView();
      if (!variant || !checker) return;
      const data = await this.#request('spell:get', this.#bookId);
      if (!same(data, known)) await this.#take(variant, data);
    }).catch(() => {});
  }

  /** Changes the writer's choices; fails when they cannot be stored. */
  readonly update = (change: SpellingChange): Promise<SpellingData> =>
    this.#inTurn(async () => {
      const data = await this.#request('spell:update', this.#bookId, change);
      const { variant } = this.getView();
      if (variant) await this.#take(variant, data);
      return data;
    });

  async #take(variant: SpellVariant, data: SpellingData): Promise<void> {
    const [thread, bookId] = [this.#thread, this.#bookId];
    await thread.loadSpellEngine(variant, this.#request);
    await thread.ask('use', bookId, variant, data);
    if (variant !== this.getView().variant) return;
    const checker: BookChecker = {
      misspelled: (texts, chapterId) =>
        thread.ask('misspelled', bookId, texts, chapterId).catch((error) => {
          if (checker === this.getView().checker) this.show({ checker: undefined, error: messageOf(error) });
          throw error;
        }),
      suggest: (word) => thread.ask('suggest', bookId, word),
    };
    this.show({ checker, data, error: '' });
  }
}
