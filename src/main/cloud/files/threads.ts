import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import { inTime, PATIENCE } from '../../inTime.ts';
import { LibraryError } from '../../libraryError.ts';
import type { hashAll, list, openTo, sealFiles } from './jobs.ts';

interface Jobs {
  list: typeof list;
  hashAll: typeof hashAll;
  sealFiles: typeof sealFiles;
  openTo: typeof openTo;
}
export type JobKind = keyof Jobs;
export type JobOf<Kind extends JobKind> = Parameters<Jobs[Kind]>[0];
type ResultOf<Kind extends JobKind> = ReturnType<Jobs[Kind]>;

/** More would send nothing sooner, since the requests take longer, and would slow down the writer's own work. */
const WIDTH = Math.min(2, availableParallelism());
/** Milliseconds after which idle threads end and give their memory back. */
const REST = 30_000;
/** Bytes in a millisecond from the slowest drive that is waited for. */
const SLOWEST = 500;

/** What a disk refused is told with the call and the path, from which the writer's sentence is made. */
type Failure = Pick<NodeJS.ErrnoException, 'syscall' | 'path'> & { code: string; message: string };
type Reply = { result: unknown } | { failure: Failure };

/** A few threads that read, hash, seal and write files. Each does one job at a time. */
class FileThreads {
  readonly #idle: Worker[] = [];
  #count = 0;
  readonly #waiting: ((worker: Worker) => void)[] = [];
  #rest: NodeJS.Timeout | undefined;

  /** Has a job done. `size` is the number of bytes that it reads from the disk, for which it is given time. */
  async run<Kind extends JobKind>(
    kind: Kind,
    job: JobOf<Kind>,
    { path, size = 0, transfer = [] }: { path: string; size?: number; transfer?: ArrayBuffer[] },
  ): Promise<ResultOf<Kind>> {
    const worker = await this.#take();
    try {
      const done = await inTime(path, () => ask(worker, { kind, job }, transfer), PATIENCE + size / SLOWEST);
      this.#give(worker);
      return done as ResultOf<Kind>;
    } catch (error) {
      // Its drive may hold it for ever, or it has ended. Another takes its place.
      if (error instanceof FileFailure) this.#give(worker);
      else this.#replace(worker);
      throw error;
    }
  }

  #take(): Worker | Promise<Worker> {
    clearTimeout(this.#rest);
    const idle = this.#idle.pop();
    if (idle) return idle;
    if (this.#count === WIDTH) return new Promise((resolve) => this.#waiting.push(resolve));
    this.#count++;
    return newThread();
  }

  #give(worker: Worker): void {
    const next = this.#waiting.shift();
    if (next) {
      next(worker);
      return;
    }
    this.#idle.push(worker);
    clearTimeout(this.#rest);
    if (this.#idle.length === this.#count) this.#rest = setTimeout(() => this.end(), REST).unref();
  }

  #replace(worker: Worker): void {
    void worker.terminate();
    const next = this.#waiting.shift();
    if (next) next(newThread());
    else this.#count--;
  }

  /** Ends the threads that have nothing to do. New ones start when they are needed. */
  end(): void {
    clearTimeout(this.#rest);
    this.#count -= this.#idle.length;
    for (const worker of this.#idle.splice(0)) void worker.terminate();
  }
}

/** Those of the program. */
export const fileThreads = new FileThreads();

function newThread(): Worker {
  const worker = new Worker(new URL('./worker.ts', import.meta.url));
  worker.unref();
  return worker;
}

/** The job failed, and its thread is ready for the next one. */
class FileFailure extends LibraryError {}

function ask(worker: Worker, message: unknown, transfer: ArrayBuffer[]): Promise<unknown> {
  const { promise, resolve, reject } = Promise.withResolvers<unknown>();
  const hear = (reply: Reply) => {
    if ('result' in reply) resolve(reply.result);
    else {
      const { code, message, ...call } = reply.failure;
      reject(new FileFailure(code, message, call));
    }
  };
  const leave = () => reject(new Error('A thread for files ended.'));
  worker.on('message', hear).on('error', reject).on('exit', leave).ref();
  worker.postMessage(message, transfer);
  return promise.finally(() => worker.off('message', hear).off('error', reject).off('exit', leave).unref());
}
