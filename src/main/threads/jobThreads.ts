import { join } from 'node:path';
import { type ResourceLimits, Worker } from 'node:worker_threads';
import { LibraryError } from '../libraryError.ts';
import { userData } from '../settings/paths.ts';

/** What a thread says of its job. */
export type FromThread =
  { progress: unknown[] } | { result: unknown } | { failure: { code: string; message: string; details?: unknown } };

export interface JobControl<Progress extends unknown[] = never[]> {
  /** Told how far the job is; what it throws stops the job and is passed on. */
  onProgress?: ((...progress: Progress) => void) | undefined;
  signal?: AbortSignal | undefined;
}

export interface JobThreadsOptions {
  /** What the thread runs: a module that calls `answerJobs`. */
  module: URL;
  limits?: ResourceLimits;
  /** How long a thread waits for another job, which then takes less time. */
  idleMs: number;
  /** What the writer reads when a thread ends in the middle of its work, most likely for want of memory. */
  broken: { code: string; message: string };
}

const release = (worker: Worker): void => {
  for (const event of ['message', 'error', 'exit']) worker.removeAllListeners(event);
};

/** Runs jobs of one kind in threads of their own, so that the program stays free to save and to close meanwhile. */
export class JobThreads {
  readonly #options: JobThreadsOptions;
  #idle: { worker: Worker; end: NodeJS.Timeout } | undefined;

  constructor(options: JobThreadsOptions) {
    this.#options = options;
  }

  /** The thread starts while the job is still being made. A job that is stopped ends at once, wherever it is. */
  async run<Result, Progress extends unknown[] = never[]>(
    job: unknown,
    { onProgress, signal }: JobControl<Progress> = {},
  ): Promise<Result> {
    if (signal?.aborted) {
      // Nobody waits for what it needs any more, nor for the failure of that.
      Promise.resolve(job).catch(() => {});
      throw signal.reason;
    }
    const worker = this.#take();
    const stop = new AbortController();
    try {
      const result = await new Promise<unknown>((resolve, reject) => {
        signal?.addEventListener('abort', () => reject(signal.reason), { signal: stop.signal });
        const end = (error: unknown) => reject(this.#broken(error));
        worker.on('error', end);
        worker.on('exit', end);
        worker.on('message', (message: FromThread) => {
          if ('result' in message) return resolve(message.result);
          if ('failure' in message) return reject(failureOf(message.failure));
          try {
            onProgress?.(...(message.progress as Progress));
          } catch (error) {
            reject(error);
          }
        });
        Promise.resolve(job)
          .then((made) => worker.postMessage(made))
          .catch(reject);
      });
      this.#keep(worker);
      return result as Result;
    } catch (error) {
      // What it reported and nobody has heard yet is out of date.
      worker.removeAllListeners('message');
      void worker.terminate();
      throw error;
    } finally {
      stop.abort();
    }
  }

  #take(): Worker {
    if (this.#idle) {
      const { worker, end } = this.#idle;
      clearTimeout(end);
      this.#idle = undefined;
      release(worker);
      worker.ref();
      return worker;
    }
    const { module, limits = {} } = this.#options;
    return new Worker(module, {
      resourceLimits: limits,
      // The thread's modules are compiled once, not for every start of it.
      env: { NODE_COMPILE_CACHE: join(userData(), 'compiled'), ...process.env },
    });
  }

  /** Keeps one thread for the next job. It does not keep the program from ending. */
  #keep(worker: Worker): void {
    release(worker);
    const forget = () => {
      if (this.#idle?.worker === worker) this.#idle = undefined;
      void worker.terminate();
    };
    worker.on('error', forget);
    if (this.#idle) {
      forget();
      return;
    }
    worker.on('exit', forget);
    worker.unref();
    this.#idle = { worker, end: setTimeout(forget, this.#options.idleMs).unref() };
  }

  #broken(reason: unknown): LibraryError {
    const { code, message } = this.#options.broken;
    return new LibraryError(code, message, { details: reason instanceof Error ? reason.message : reason });
  }
}

const failureOf = ({ code, message, details }: { code: string; message: string; details?: unknown }): Error =>
  code ? new LibraryError(code, message, { details }) : new Error(message);
