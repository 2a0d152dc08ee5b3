import type { SpellVariant } from '../../../shared/book/spelling/index.ts';
import type { ipcInvoke } from '../../app/request.ts';
import type { SpellingJobs } from './jobs.ts';
import type { FromThread, ToThread } from './worker.ts';

type Port = Pick<Worker, 'postMessage' | 'onmessage' | 'onerror'>;

const newWorker = (): Port => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });

/** The thread that has the dictionaries, as the window knows it. */
export class SpellingThread {
  readonly #start: () => Port;
  #port: Port | undefined;
  #engines = new Map<SpellVariant, Promise<void>>();
  #waiting = new Map<number, PromiseWithResolvers<unknown>>();
  #id = 0;

  constructor(start = newWorker) {
    this.#start = start;
  }

  /** Has the engine of a variant built, once. After a failure the next call tries again. */
  loadSpellEngine(variant: SpellVariant, request: typeof ipcInvoke): Promise<void> {
    const engines = this.#engines;
    const known = engines.get(variant);
    if (known) return known;
    const loading = request('spell:dictionary', variant).then(({ aff, dic }) => this.ask('make', variant, aff, dic));
    engines.set(variant, loading);
    loading.catch(() => engines.delete(variant));
    return loading;
  }

  /** The thread does what it is asked one after the other. */
  ask<Kind extends keyof SpellingJobs>(
    kind: Kind,
    ...args: Parameters<SpellingJobs[Kind]>
  ): Promise<ReturnType<SpellingJobs[Kind]>> {
    this.#port ??= this.#begin();
    const id = ++this.#id;
    const answer = Promise.withResolvers<unknown>();
    this.#waiting.set(id, answer);
    this.#port.postMessage({ id, kind, args } satisfies ToThread);
    return answer.promise as Promise<ReturnType<SpellingJobs[Kind]>>;
  }

  #begin(): Port {
    const port = this.#start();
    port.onmessage = ({ data }: MessageEvent<FromThread>) => {
      const answer = this.#waiting.get(data.id);
      this.#waiting.delete(data.id);
      if ('failure' in data) answer?.reject(new Error(data.failure));
      else answer?.resolve(data.result);
    };
    port.onerror = ({ message }) => {
      // The next one begins with nothing.
      const waiting = [...this.#waiting.values()];
      this.#port = undefined;
      this.#engines = new Map();
      this.#waiting.clear();
      for (const answer of waiting) answer.reject(new Error(message || 'The spell check has ended.'));
    };
    return port;
  }
}

/** One for the whole window: an engine takes some forty megabytes. */
export const spellingThread = new SpellingThread();
