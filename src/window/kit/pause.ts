/**
 * Has something done once nobody has asked for it for so long. It is for what every key asks for: to begin a timer anew
 * each time would be felt, so the one that runs looks at its end whether it was asked for since.
 */
export class Pause {
  readonly #work: () => void;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** When the timer ends, and when it is time. */
  #end = 0;
  #due = 0;

  constructor(work: () => void) {
    this.#work = work;
  }

  /** It is time so many milliseconds from now. */
  begin(ms: number): void {
    this.#due = performance.now() + ms;
    if (this.#timer === undefined || this.#due < this.#end) this.#start(ms);
  }

  #start(ms: number): void {
    clearTimeout(this.#timer);
    this.#end = performance.now() + ms;
    this.#timer = setTimeout(this.#look, ms);
  }

  readonly #look = (): void => {
    const left = this.#due - performance.now();
    if (left > 0) this.#start(left);
    else {
      this.#timer = undefined;
      this.#work();
    }
  };

  cancel(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
