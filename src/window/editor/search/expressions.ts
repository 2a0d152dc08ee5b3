import type { ExpressionAnswer, ExpressionRequest } from './expressionWorker.ts';
import { type BlockMatch, matchesIn, type SearchOptions, searchPattern } from './pattern.ts';

/** One chapter may take an expression so long. */
const LIMIT_MS = 2000;

/** The expression took too long. */
export class EndlessExpression extends Error {
  constructor() {
    super('That regular expression takes too long on this text. Make it simpler, then search again.');
  }
}

/** Finds matches in the text of blocks: plain words at once, expressions in a worker that can be ended. */
export class Expressions {
  #worker: Worker | undefined;
  #id = 0;
  readonly #waiting = new Map<number, { take: (matches: BlockMatch[][]) => void; fail: (error: Error) => void }>();

  /** The matches of each block; the caller sends a chapter at a time. */
  async find(blocks: readonly string[], query: string, options: SearchOptions): Promise<BlockMatch[][]> {
    const pattern = searchPattern(query, options);
    if (!pattern) return blocks.map(() => []);
    if (!options.regex) return blocks.map((text) => matchesIn(text, pattern));
    return this.#run({ id: ++this.#id, query, options, blocks });
  }

  #run(request: ExpressionRequest): Promise<BlockMatch[][]> {
    const worker = this.#started();
    let timer: ReturnType<typeof setTimeout> | undefined;
    return new Promise<BlockMatch[][]>((take, fail) => {
      this.#waiting.set(request.id, { take, fail });
      timer = setTimeout(() => this.#end(new EndlessExpression()), LIMIT_MS);
      worker.postMessage(request);
    }).finally(() => clearTimeout(timer));
  }

  #started(): Worker {
    if (this.#worker) return this.#worker;
    const worker = new Worker(new URL('./expressionWorker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<ExpressionAnswer>) => {
      this.#waiting.get(data.id)?.take(data.matches);
      this.#waiting.delete(data.id);
    };
    worker.onerror = ({ message }) => this.#end(new Error(message));
    this.#worker = worker;
    return worker;
  }

  /** Whatever waits for the worker has waited in vain; the next search starts another one. */
  #end(reason: Error): void {
    this.#worker?.terminate();
    this.#worker = undefined;
    for (const { fail } of this.#waiting.values()) fail(reason);
    this.#waiting.clear();
  }

  close(): void {
    this.#end(new Error('The search was closed.'));
  }
}

/** One worker for the whole window: it costs a few megabytes, and a search is rarely alone. */
export const expressions = new Expressions();
