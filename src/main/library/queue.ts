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
  /** How many operations have begun. */
  #begun = 0;

  run<Result>(body: (token: QueueToken) => Result | Promise<Result>): Promise<Result> {
    const result = this.#last.then(() => {
      this.#begun++;
      return body(TOKEN);
    });
    this.#last = result.catch(() => {});
    return result;
  }

  /**
   * Looks at files between two operations, none of which waits for it: when one begins meanwhile, the look is taken again.
   * What it found is told before the next one can begin. Looks are no operations: several at a time would have each other
   * taken again for ever.
   */
  async observe(look: () => Promise<() => void>): Promise<void> {
    for (;;) {
      const turn = await this.#last.then(() => this.#begun);
      const tell = await look();
      if (turn === this.#begun) return tell();
    }
  }
}
