declare const turn: unique symbol;

/**
 * Proof that the code holding it runs in its own turn of the library's queue; only the queue gives one out. Whatever
 * reads, changes and writes a book's files takes it as an argument, so it cannot be called outside a turn.
 */
export interface QueueToken {
  readonly [turn]: true;
}

const TOKEN = Object.freeze({}) as QueueToken;

/** Runs one operation after the other. A failure goes to the caller of that operation and leaves the queue running. */
export class SerialQueue {
  #last: Promise<unknown> = Promise.resolve();

  run<Result>(body: (token: QueueToken) => Result | Promise<Result>): Promise<Result> {
    const result = this.#last.then(() => body(TOKEN));
    this.#last = result.catch(() => {});
    return result;
  }
}
