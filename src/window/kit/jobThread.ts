/** What a thread can be asked to do, each job by its name. */
type JobsOf<Jobs> = { [Job in keyof Jobs]: (...args: never[]) => unknown };

interface Asked {
  id: number;
  job: PropertyKey;
  args: unknown[];
}

type Answered = { id: number } & ({ result: unknown } | { failure: string });

/** Makes this thread the other end of a `JobThread`. */
export function answerJobs<Jobs extends JobsOf<Jobs>>(jobs: Jobs): void {
  self.onmessage = ({ data: { id, job, args } }: MessageEvent<Asked>) => {
    let answer: Answered;
    try {
      answer = { id, result: jobs[job as keyof Jobs](...(args as never[])) };
    } catch (error) {
      answer = { id, failure: error instanceof Error ? error.message : String(error) };
    }
    self.postMessage(answer);
  };
}

interface JobThreadOptions {
  /** Told when the thread has ended by a fault or by `end`: who asks again needs another one, which knows nothing yet. */
  onEnd: () => void;
  /** What its faults are called where the browser has no words for them. */
  fault: string;
}

/** A thread that does what it is asked, one after the other. */
export class JobThread<Jobs extends JobsOf<Jobs>> {
  readonly #worker: Worker;
  readonly #onEnd: () => void;
  readonly #waiting = new Map<number, PromiseWithResolvers<unknown>>();
  #id = 0;

  constructor(worker: Worker, { onEnd, fault }: JobThreadOptions) {
    this.#worker = worker;
    this.#onEnd = onEnd;
    worker.onmessage = ({ data }: MessageEvent<Answered>) => {
      const answer = this.#waiting.get(data.id);
      this.#waiting.delete(data.id);
      if ('failure' in data) answer?.reject(new Error(data.failure));
      else answer?.resolve(data.result);
    };
    worker.onerror = ({ message }) => this.end(new Error(message || fault));
  }

  ask<Job extends keyof Jobs>(job: Job, ...args: Parameters<Jobs[Job]>): Promise<ReturnType<Jobs[Job]>> {
    const id = ++this.#id;
    const answer = Promise.withResolvers<unknown>();
    this.#waiting.set(id, answer);
    this.#worker.postMessage({ id, job, args } satisfies Asked);
    return answer.promise as Promise<ReturnType<Jobs[Job]>>;
  }

  /** Stops it, whatever it is doing; those who wait for an answer get `reason`. */
  end(reason: Error): void {
    this.#worker.terminate();
    this.#onEnd();
    for (const { reject } of this.#waiting.values()) reject(reason);
    this.#waiting.clear();
  }
}
