import type { AiUploadRequest, CastList, SavedUpload } from '../../../shared/characters/answers.ts';
import type { SetScope } from '../../../shared/characters/types.ts';
import type { ipcInvoke } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';

interface ReadableChapter {
  id: string;
  heading: string;
  words: number;
}

interface UploadChoice {
  job: NonNullable<AiUploadRequest['job']>;
  /** Empty when none of the set's books is on this computer. */
  bookId: string;
  /** The first and the last chapter; empty for the book's own. */
  from: string;
  to: string;
}

interface ChatRouteView extends UploadChoice {
  /** Of the chosen book, once they are known. */
  chapters: readonly ReadableChapter[] | undefined;
  saved: SavedUpload | undefined;
  isSaving: boolean;
  isCopied: boolean;
  /** What the writer has pasted. */
  reply: string;
}

interface ChatRouteTools {
  request: typeof ipcInvoke;
  copyText: (text: string) => Promise<void>;
  showError: (error: unknown) => void;
}

/** How many words a chat AI is given; none when the last chapter comes before the first. */
export function wordsIn({ chapters = [], from, to }: Pick<ChatRouteView, 'chapters' | 'from' | 'to'>): number {
  const first = from ? chapters.findIndex(({ id }) => id === from) : 0;
  const last = to ? chapters.findIndex(({ id }) => id === to) : chapters.length - 1;
  return chapters.slice(first, last + 1).reduce((sum, { words }) => sum + words, 0);
}

/** The way through a chat AI: a file to attach, the prompt that belongs to it, and the reply. */
export class ChatRoute extends Viewed<ChatRouteView> {
  readonly #scope: SetScope;
  readonly #tools: ChatRouteTools;

  constructor({ scope, books, characters }: CastList, tools: ChatRouteTools) {
    super({
      job: characters.length ? 'update' : 'generate',
      bookId: books.find(({ present }) => present)?.id ?? '',
      ...{ from: '', to: '', chapters: undefined, saved: undefined, isSaving: false, isCopied: false, reply: '' },
    });
    this.#scope = scope;
    this.#tools = tools;
  }

  /** Reads what the chosen book has to send. */
  async load(): Promise<void> {
    const { bookId } = this.getView();
    let chapters: readonly ReadableChapter[] = [];
    try {
      if (bookId) chapters = await this.#tools.request('characters:aiChapters', this.#scope, bookId);
    } catch (error) {
      this.#tools.showError(error); // and nothing can be sent
    }
    if (bookId === this.getView().bookId) this.show({ chapters });
  }

  /** The prompt names its file: another choice needs both anew. */
  choose(changes: Partial<UploadChoice>): void {
    const isOtherBook = 'bookId' in changes;
    this.show({
      ...(isOtherBook && { chapters: undefined, from: '', to: '' }),
      ...changes,
      saved: undefined,
      isCopied: false,
    });
    if (isOtherBook) void this.load();
  }

  readonly save = async (): Promise<void> => {
    const { job, bookId, from, to } = this.getView();
    const isStillChosen = () => {
      const now = this.getView();
      return job === now.job && bookId === now.bookId && from === now.from && to === now.to;
    };
    this.show({ isSaving: true });
    try {
      const wanted = { job, bookId, ...(from && { from }), ...(to && { to }) };
      const saved = await this.#tools.request('characters:aiSaveUpload', this.#scope, wanted);
      if (saved && isStillChosen()) this.show({ saved, isCopied: false });
    } catch (error) {
      this.#tools.showError(error);
    }
    this.show({ isSaving: false });
  };

  readonly copyPrompt = async (): Promise<void> => {
    const { saved } = this.getView();
    if (!saved) return;
    try {
      await this.#tools.copyText(saved.prompt);
      if (saved === this.getView().saved) this.show({ isCopied: true });
    } catch (error) {
      this.#tools.showError(error);
    }
  };

  readonly paste = (reply: string): void => this.show({ reply });
}
