import { type InTurn, takingTurns } from '../../../shared/inTurn.ts';
import { registerFlush, type Unsaved } from '../../app/flush.ts';
import type { ipcInvoke } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';
import { ChapterComments } from './chapterComments.ts';
import type { ChapterComment } from './comment.ts';

interface BookTools {
  bookId: string;
  request: typeof ipcInvoke;
}

/** Books with comments that are not on disk yet, closed ones too. */
const unsavedBooks = new Map<string, BookComments>();

/** The comments of a book that opens: it goes on with those that could not be saved when it was left. */
export const commentsOf = (tools: BookTools): BookComments => unsavedBooks.get(tools.bookId) ?? new BookComments(tools);

/** The writer's comments on all chapters of a book. */
export class BookComments extends Viewed<{
  /** How many are open, by chapter. */
  open: ReadonlyMap<string, number>;
}> {
  readonly #tools: BookTools;
  readonly #chapters = new Map<string, ChapterComments>();
  /** Requests wait for each other: an old answer would bring back what was deleted since. */
  readonly #turns = takingTurns();
  #stopFlushing: (() => void) | undefined;

  constructor(tools: BookTools) {
    super({ open: new Map() });
    this.#tools = tools;
  }

  readonly #inTurn: InTurn = (ask) => {
    const answer = this.#turns(ask);
    const hold = () => this.#holdUnsaved();
    answer.then(hold, hold);
    return answer;
  };

  of(chapterId: string): ChapterComments {
    const known = this.#chapters.get(chapterId);
    if (known) return known;
    const comments = new ChapterComments({ ...this.#tools, chapterId, inTurn: this.#inTurn });
    comments.subscribe(() => {
      this.#count(chapterId, comments.openCount());
      this.#holdUnsaved();
    });
    this.#chapters.set(chapterId, comments);
    return comments;
  }

  /** A comment of another chapter, when its passage was taken out there. */
  takenOut(id: string): ChapterComment | undefined {
    for (const { passages, getView } of this.#chapters.values())
      if (passages.isTakenOut(id)) {
        const comment = getView().list.find((one) => one.id === id);
        if (comment) return comment;
      }
    return undefined;
  }

  /** Comments go along with their passages into another chapter: they are saved there before they are taken away here. */
  move(comments: readonly ChapterComment[], chapterId: string): void {
    const ids = new Set(comments.map(({ id }) => id));
    const target = this.of(chapterId);
    target.takeOver(comments, () => {
      for (const chapter of this.#chapters.values()) if (chapter !== target) chapter.handOver(ids);
    });
  }

  #count(chapterId: string, count: number): void {
    const { open } = this.getView();
    if (count !== (open.get(chapterId) ?? 0)) this.show({ open: new Map(open).set(chapterId, count) });
  }

  isUnsaved(): boolean {
    return [...this.#chapters.values()].some((comments) => comments.isUnsaved());
  }

  /** As long as something is not saved, it is tried again with all that is saved before the window closes. */
  #holdUnsaved(): void {
    const isUnsaved = this.isUnsaved();
    if (isUnsaved === !!this.#stopFlushing) return;
    if (isUnsaved) {
      unsavedBooks.set(this.#tools.bookId, this);
      this.#stopFlushing = registerFlush(() => this.flush());
    } else {
      unsavedBooks.delete(this.#tools.bookId);
      this.#stopFlushing?.();
      this.#stopFlushing = undefined;
    }
  }

  /** Reads the comments anew. That they cannot be read is worth no message: what is known of them stays. */
  async load(): Promise<void> {
    const { request, bookId } = this.#tools;
    await this.#inTurn(async () => {
      const onDisk = new Map(Object.entries(await request('book:notes:get', bookId)));
      for (const id of new Set([...onDisk.keys(), ...this.#chapters.keys()]))
        this.of(id).takeFromDisk(onDisk.get(id) ?? []);
    }).catch(() => {});
  }

  /** Saves what is not saved, or keeps it elsewhere; answers what is not where it belongs. */
  async flush(): Promise<Unsaved[]> {
    const unsaved = () => [...this.#chapters.values()].filter((comments) => comments.isUnsaved());
    const flushEach = async (chapters: readonly ChapterComments[]) =>
      (await Promise.all(chapters.map((comments) => comments.flush()))).flat();
    const first = unsaved();
    const left = await flushEach(first);
    // Those that went into another chapter have left theirs only now.
    return [...left, ...(await flushEach(unsaved().filter((comments) => !first.includes(comments))))];
  }
}
