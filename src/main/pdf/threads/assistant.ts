import { Worker } from 'node:worker_threads';
import type { ShapedWords } from '../fonts/shapedText.ts';
import type { Joined } from './joined.ts';

export type ToAssistant = { font: string; texts: readonly string[] } | { pages: Joined };
export type FromAssistant = { font: string; shaped: ShapedWords; isLast: boolean } | { compressed: Joined };

/**
 * A second thread for the work that can be done beside typesetting: it shapes the words of a book before the layout
 * comes to them, and compresses pages while the next ones are drawn.
 */
class Assistant {
  readonly #thread = new Worker(new URL('./assistantThread.ts', import.meta.url));
  /** Who is waiting for compressed pages, in the order in which they are sent back. */
  readonly #compressing: ((pages: Joined) => void)[] = [];
  readonly #shaping = new Map<string, (words: ShapedWords) => void>();

  constructor() {
    this.#thread.on('message', (message: FromAssistant) => {
      if ('shaped' in message) {
        this.#shaping.get(message.font)?.(message.shaped);
        if (message.isLast) this.#shaping.delete(message.font);
        return;
      }
      this.#compressing.shift()!(message.compressed);
      if (this.#compressing.length === 0) this.#thread.unref();
    });
    // Who waits for nothing from it is free to end. To listen after this would hold them again.
    this.#thread.unref();
  }

  /** Shapes the words of texts in the font of a file, and hands them over by and by. */
  shape(font: string, texts: readonly string[], take: (words: ShapedWords) => void): void {
    this.#shaping.set(font, take);
    this.#thread.postMessage({ font, texts } satisfies ToAssistant);
  }

  /** The memory of the pages is gone afterwards. */
  compress(pages: Joined): Promise<Joined> {
    return new Promise((resolve) => {
      this.#compressing.push(resolve);
      this.#thread.ref();
      this.#thread.postMessage({ pages } satisfies ToAssistant, [pages.bytes.buffer]);
    });
  }
}

let started: Assistant | undefined;

/** The assistant of this thread. It is started by the first who asks. */
export const assistant = (): Assistant => {
  started ??= new Assistant();
  return started;
};
