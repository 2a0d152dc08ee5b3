import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { isMarkedAsUntransferable, parentPort } from 'node:worker_threads';
import { codeOf } from '../libraryError.ts';
import type { FromThread } from './jobThreads.ts';

const post = (message: FromThread, transfer: readonly ArrayBuffer[] = []): void =>
  parentPort?.postMessage(message, transfer);

/** Tells whoever asked for the job in hand how far it is. */
export const reportProgress = (...progress: unknown[]): void => post({ progress });

/** A finished book is a hundred megabytes that the thread, idle now, would keep until its next job. */
const collectGarbage = (): void => {
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  // Compiled code that is kept under other flags than those of the next start would be compiled again.
  setFlagsFromString('--no-expose-gc');
  collect();
};

/** Makes this thread one of `JobThreads`. The files that `finished` names are handed over with a result, not copied. */
export function answerJobs<Job, Result>(
  run: (job: Job) => Promise<Result>,
  finished: (result: Result) => Iterable<Uint8Array>,
): void {
  parentPort?.on('message', async (job: Job) => {
    try {
      const result = await run(job);
      const memory = new Set(Array.from(finished(result), ({ buffer }) => buffer as ArrayBuffer));
      // Small files share theirs with others.
      post(
        { result },
        [...memory].filter((buffer) => !isMarkedAsUntransferable(buffer)),
      );
    } catch (error) {
      const { message, details } = error as { message: string; details?: unknown };
      post({ failure: { code: codeOf(error), message, details } });
    }
    collectGarbage();
  });
}
