/** Maps a list with no more than `width` pieces of work under way at once; the results keep the list's order. */
export async function mapParallel<Item, Result>(
  items: readonly Item[],
  width: number,
  work: (item: Item, place: number) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const left = items.entries();
  const worker = async () => {
    for (const [place, item] of left) results[place] = await work(item, place);
  };
  await Promise.all(Array.from({ length: width }, worker));
  return results;
}

/** Lets work run side by side as long as what it costs together stays below a limit. The others wait their turn. */
export class Gate {
  readonly #most: number;
  #limit: number;
  #used = 0;
  readonly #waiting: { cost: number; start(): void }[] = [];

  constructor(limit: number) {
    this.#most = limit;
    this.#limit = limit;
  }

  /** Work that costs more than the limit runs alone. */
  async run<Result>(cost: number, work: () => Promise<Result>): Promise<Result> {
    await new Promise<void>((start) => {
      this.#waiting.push({ cost, start });
      this.#next();
    });
    try {
      return await work();
    } finally {
      this.#used -= cost;
      this.#next();
    }
  }

  #next(): void {
    for (let first = this.#waiting[0]; first && this.#hasRoom(first.cost); first = this.#waiting[0]) {
      this.#waiting.shift();
      this.#used += first.cost;
      first.start();
    }
  }

  #hasRoom = (cost: number) => this.#used <= 0 || this.#used + cost <= this.#limit;

  halve(): void {
    this.#limit = Math.max(1, this.#limit >> 1);
  }

  /** Lifts the limit to what it was at first. */
  recover(): void {
    this.#limit = this.#most;
  }
}

/** Makes a gate that lets no more than `width` pieces of work run at once; the others wait for their turn. */
export function gate(width: number): <Result>(work: () => Promise<Result>) => Promise<Result> {
  const all = new Gate(width);
  return (work) => all.run(1, work);
}
