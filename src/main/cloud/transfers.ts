/** Transfers under way at once, and bytes that they may hold in memory together. */
const WIDTH = 8;
const MOST_BYTES = 64 * 2 ** 20;

/** Lets a few transfers run at once, and fewer after Google has asked for that. */
export class Transfers {
  #width = WIDTH;
  #running = 0;
  #bytes = 0;
  readonly #waiting: { bytes: number; start(): void }[] = [];

  /** A large file waits until there is room for it. */
  async run<Result>(bytes: number, transfer: () => Promise<Result>): Promise<Result> {
    await new Promise<void>((start) => {
      this.#waiting.push({ bytes, start });
      this.#next();
    });
    try {
      return await transfer();
    } finally {
      this.#running--;
      this.#bytes -= bytes;
      this.#next();
    }
  }

  #next(): void {
    for (;;) {
      const [first] = this.#waiting;
      const hasRoom =
        this.#running < this.#width && (!this.#running || this.#bytes + (first?.bytes ?? 0) <= MOST_BYTES);
      if (!first || !hasRoom) return;
      this.#waiting.shift();
      this.#running++;
      this.#bytes += first.bytes;
      first.start();
    }
  }

  /** Google wants fewer requests. */
  slowDown(): void {
    this.#width = Math.max(1, this.#width >> 1);
  }

  /** A new pass tries again. */
  recover(): void {
    this.#width = WIDTH;
  }
}
