import { randomFrom } from '../../shared/book/markdown/roundTrip.ts';

/** Decisions that a seed repeats. */
export class Chance {
  readonly #random: () => number;

  constructor(seed: number) {
    this.#random = randomFrom(seed);
  }

  below(limit: number): number {
    return Math.floor(this.#random() * limit);
  }

  of(share: number): boolean {
    return this.#random() < share;
  }

  oneOf<Item>(items: readonly Item[]): Item {
    return items[this.below(items.length)]!;
  }

  /** Mostly short, at times as long as `longest` milliseconds. */
  wait(longest: number): number {
    return this.#random() ** 4 * longest;
  }
}
