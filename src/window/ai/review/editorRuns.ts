import type { EditorRun } from '../../../shared/ai/types.ts';
import { registerFlush } from '../../app/flush.ts';
import { ipcInvoke } from '../../app/request.ts';
import { Viewed } from '../../kit/viewed.ts';

/** A finding as the window shows it. */
export type Finding = EditorRun['issues'][number] & {
  /** Whether its words were found in the text, and at which position; never stored. */
  located?: boolean;
  at?: number | undefined;
};

/** Whether it still waits for the writer. */
export const isOpen = ({ applied, dismissed }: Finding): boolean => !applied && !dismissed;

export interface DoneRun extends Omit<EditorRun, 'issues'> {
  issues: Finding[];
}

/** A review that has not come yet. It is never stored. */
export interface LoadingRun
  extends Pick<EditorRun, 'providerName' | 'provider' | 'model' | 'scope' | 'checks' | 'from' | 'to'> {
  status: 'loading';
  /** Names the request, so that only the answer to the last one counts. */
  req: number;
  /** The review that it is to replace, which comes back when this one fails. */
  earlier: DoneRun | null;
}

export type ChapterRun = DoneRun | LoadingRun;

interface RunsView {
  runs: ReadonlyMap<string, ChapterRun>;
  /** How many checks of a detector are under way, by chapter. */
  checks: ReadonlyMap<string, number>;
}

const SAVE_DELAY_MS = 400;

const editorRunKey = (bookId: string, chapterId: string): string => `${bookId}:${chapterId}`;

const withMember = <Value>(map: ReadonlyMap<string, Value>, key: string, value: Value | null) => {
  const next = new Map(map);
  if (value === null) next.delete(key);
  else next.set(key, value);
  return next;
};

const stored = ({ issues, ...run }: DoneRun): EditorRun => ({
  ...run,
  issues: issues.map(({ located: _, at: __, ...issue }) => issue),
});

const isSame = (a: DoneRun, b: DoneRun): boolean => JSON.stringify(stored(a)) === JSON.stringify(stored(b));

/** The last review of each chapter, in all books. A review goes on and is kept whichever chapter is open. */
export class EditorRunsStore extends Viewed<RunsView> {
  readonly #request: typeof ipcInvoke;
  readonly #loads = new Map<string, Promise<unknown>>();
  /** What waits for its save, by chapter; until it is on disk, what is read there is older. */
  readonly #waiting = new Map<string, { timer: ReturnType<typeof setTimeout>; save: () => Promise<unknown> }>();

  constructor(request: typeof ipcInvoke) {
    super({ runs: new Map(), checks: new Map() });
    this.#request = request;
  }

  getEditorRun(bookId: string, chapterId: string): ChapterRun | null {
    return this.getView().runs.get(editorRunKey(bookId, chapterId)) ?? null;
  }

  /** How a chapter stands: also a detector's check of it is work under way. */
  editorRunStatus(bookId: string, chapterId: string): ChapterRun['status'] | undefined {
    return this.isChecked(bookId, chapterId) ? 'loading' : this.getEditorRun(bookId, chapterId)?.status;
  }

  /** Whether a detector's check of a chapter is under way, also one that began before the writer left the chapter. */
  isChecked(bookId: string, chapterId: string): boolean {
    return this.getView().checks.has(editorRunKey(bookId, chapterId));
  }

  /** Holds a chapter's run, or none. What is to be kept is stored a moment later. */
  setEditorRun(bookId: string, chapterId: string, run: ChapterRun | null): void {
    const key = editorRunKey(bookId, chapterId);
    const before = this.getView().runs.get(key);
    this.show({ runs: withMember(this.getView().runs, key, run) });
    if (run?.status === 'loading') return;
    if (run && before?.status === 'done' && isSame(run, before)) return; // what is stored, or waits for it, is the same
    clearTimeout(this.#waiting.get(key)?.timer);
    const save = async () => {
      try {
        await this.#request('book:editorRuns:set', bookId, chapterId, run && stored(run));
      } catch {
        return; // it waits on: it is paid for, and the disk may have room again when the window closes
      }
      if (this.#waiting.get(key)?.save === save) this.#waiting.delete(key);
    };
    this.#waiting.set(key, { timer: setTimeout(save, SAVE_DELAY_MS), save });
  }

  /** A review has failed: the chapter has its earlier one again, which was never taken from the disk. */
  takeBack(bookId: string, chapterId: string, { earlier }: LoadingRun): void {
    this.show({ runs: withMember(this.getView().runs, editorRunKey(bookId, chapterId), earlier) });
  }

  /** Reads a book's reviews, once. */
  loadEditorRuns(bookId: string): Promise<unknown> {
    return this.#loads.get(bookId) ?? this.#load(bookId);
  }

  /** Reads them again: another program or computer has changed them. */
  readonly reloadEditorRuns = (bookId: string): Promise<unknown> => this.#load(bookId);

  #load(bookId: string): Promise<unknown> {
    const { runs: before } = this.getView();
    const loading = this.#request('book:editorRuns:get', bookId).then(
      (answer) => {
        if (this.#loads.get(bookId) === loading) this.#take(bookId, answer, before);
      },
      () => {
        if (this.#loads.get(bookId) === loading) this.#loads.delete(bookId);
      },
    );
    this.#loads.set(bookId, loading);
    return loading;
  }

  /** Leaves alone what is on its way to the disk, and what has changed here since the disk was asked. */
  #take(bookId: string, answer: Record<string, EditorRun>, before: RunsView['runs']): void {
    const runs = new Map(this.getView().runs);
    const isOurs = (key: string) =>
      this.#waiting.has(key) || runs.get(key)?.status === 'loading' || runs.get(key) !== before.get(key);
    const answered = new Map(Object.entries(answer).map(([id, run]) => [editorRunKey(bookId, id), run]));
    for (const key of runs.keys())
      if (key.startsWith(editorRunKey(bookId, '')) && !answered.has(key) && !isOurs(key)) runs.delete(key);
    for (const [key, run] of answered) {
      const held = runs.get(key);
      if (isOurs(key) || (held?.status === 'done' && isSame(held, run))) continue;
      runs.set(key, run);
    }
    this.show({ runs });
  }

  /** A detector's check of a chapter has begun (1) or ended (-1). */
  countRunningCheck(bookId: string, chapterId: string, change: 1 | -1): void {
    const key = editorRunKey(bookId, chapterId);
    const { checks } = this.getView();
    this.show({ checks: withMember(checks, key, (checks.get(key) ?? 0) + change || null) });
  }

  /** Stores at once what waits for it. */
  readonly flush = async (): Promise<undefined> => {
    const waiting = [...this.#waiting.values()];
    for (const { timer } of waiting) clearTimeout(timer);
    await Promise.all(waiting.map(({ save }) => save()));
  };
}

export const editorRuns = new EditorRunsStore(ipcInvoke);
registerFlush(editorRuns.flush);
