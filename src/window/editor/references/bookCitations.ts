import { same } from '../../../shared/book/json.ts';
import { type ChapterRef, chapterRefs } from '../../../shared/book/markdown/index.ts';
import type { Source } from '../../../shared/book/types.ts';
import type { ipcInvoke } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';

interface BookTools {
  bookId: string;
  request: typeof ipcInvoke;
}

/** The notes and citations of chapters, by chapter id. */
export type RefsByChapter = Readonly<Record<string, readonly ChapterRef[]>>;

interface CitationsView {
  sources: readonly Source[];
  /** The sources are those on disk. Until then, none are known. */
  isRead?: boolean;
  refs: RefsByChapter;
}

/** What a book cites, and where. It is read from disk when the first chapter needs it. */
export class BookCitations extends Viewed<CitationsView> {
  readonly #tools: BookTools;
  #isWanted = false;

  constructor(tools: BookTools) {
    super({ sources: [], refs: {} });
    this.#tools = tools;
  }

  /** Reads all of it, once. What cannot be read stays as it is known. */
  want(): void {
    if (this.#isWanted) return;
    this.#isWanted = true;
    void this.loadSources();
    const { request, bookId } = this.#tools;
    request('book:references:citations', bookId).then(
      (refs) => this.show({ refs: { ...refs, ...this.getView().refs } }), // what was heard of since is newer
      () => {},
    );
  }

  /** The sources may have changed on disk. */
  async loadSources(): Promise<void> {
    if (!this.#isWanted) return;
    const { request, bookId } = this.#tools;
    await request('book:sources:get', bookId).then(
      ({ sources }) => this.takeSources(sources),
      () => {},
    );
  }

  takeSources(sources: readonly Source[]): void {
    const { sources: known, isRead } = this.getView();
    if (!isRead || !same(sources, known)) this.show({ sources, isRead: true });
  }

  /** A chapter that is not open has another text. */
  noteText(chapterId: string, md: string): void {
    if (this.#isWanted) this.noteRefs(chapterId, chapterRefs(md));
  }

  /** An equal list changes nothing, so that no number is counted anew. */
  noteRefs(chapterId: string, refs: readonly ChapterRef[]): void {
    const known = this.getView().refs;
    if (!same(refs, known[chapterId])) this.show({ refs: { ...known, [chapterId]: refs } });
  }
}
