import { Worker } from 'node:worker_threads';
import type { Manifest, Source } from '../../shared/book/types.ts';
import type { ReferenceData } from '../../shared/references/bookReferences.ts';
import type { CslStyle } from '../../shared/references/types.ts';
import { LibraryError } from '../libraryError.ts';

/** A book whose references are to be prepared; plain data, since it goes to another thread. */
export interface ReferenceJob {
  manifest: Manifest;
  texts: Readonly<Record<string, string>>;
  sources: readonly Source[];
  /** Without a style, citations print as written. */
  style: CslStyle | null;
}

export interface ReferenceAnswer {
  refs: ReferenceData | null;
  /** Why there is no engine for the style. */
  noEngine?: string;
}

export interface ToThread {
  id: number;
  job: ReferenceJob;
}

export type FromThread = { id: number; answer: ReferenceAnswer } | { id: number; failure: string };

/** How long the thread waits for another book. Its engine is made by then, which takes longer than most books. */
const IDLE_MS = 300_000;
/** What formatting leaves behind is gone in an instant. Small rooms for it would be cleared over and over. */
const LIMITS = { maxYoungGenerationSizeMb: 64 };

type Waiting = PromiseWithResolvers<ReferenceAnswer>;

let thread: { worker: Worker; waiting: Map<number, Waiting> } | undefined;
let end: NodeJS.Timeout | undefined;
let count = 0;

const failed = (reason: unknown): LibraryError =>
  new LibraryError(
    'REFERENCES_FAILED',
    'The book’s notes and citations could not be made ready for print. Close other programs and try again.',
    { details: reason instanceof Error ? reason.message : reason },
  );

function newThread(): NonNullable<typeof thread> {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { resourceLimits: LIMITS });
  const waiting = new Map<number, Waiting>();
  const made = { worker, waiting };
  const broken = (reason: unknown) => {
    if (thread === made) thread = undefined;
    for (const { reject } of waiting.values()) reject(failed(reason));
    waiting.clear();
  };
  worker.on('error', broken).on('exit', broken);
  worker.on('message', (message: FromThread) => {
    const asked = waiting.get(message.id);
    waiting.delete(message.id);
    if ('answer' in message) asked?.resolve(message.answer);
    else asked?.reject(failed(message.failure));
    if (waiting.size === 0) rest(made);
  });
  return made;
}

/** Lets a thread without work wait for some time. It does not keep the program from ending. */
function rest({ worker }: NonNullable<typeof thread>): void {
  worker.unref();
  end = setTimeout(() => {
    thread = undefined;
    void worker.terminate();
  }, IDLE_MS).unref();
}

/** Has a book's references prepared on a thread of their own, which does one book after the other. */
export function prepareOnThread(job: ReferenceJob): Promise<ReferenceAnswer> {
  clearTimeout(end);
  thread ??= newThread();
  const { worker, waiting } = thread;
  const id = count++;
  const asked = Promise.withResolvers<ReferenceAnswer>();
  waiting.set(id, asked);
  worker.ref();
  worker.postMessage({ id, job } satisfies ToThread);
  return asked.promise;
}
