import { LibraryError } from '../libraryError.ts';
import type { JobThreads } from './jobThreads.ts';

/** Runs one job at a time for a dialog. The one asked for last counts: an older one ends at once, wherever it is. */
export class LatestJob {
  readonly #threads: JobThreads;
  #running: AbortController | undefined;

  constructor(threads: JobThreads) {
    this.#threads = threads;
  }

  run<Result>(job: unknown): Promise<Result> {
    this.stop();
    this.#running = new AbortController();
    return this.#threads.run<Result>(job, { signal: this.#running.signal });
  }

  /** Nobody waits for the result any more. */
  stop(): void {
    this.#running?.abort(new LibraryError('CANCELLED', 'This file is no longer being read.'));
  }
}
