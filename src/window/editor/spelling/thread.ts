import type { SpellVariant } from '../../../shared/book/spelling/index.ts';
import type { ipcInvoke } from '../../app/request.ts';
import { JobThread } from '../../kit/jobThread.ts';
import type { SpellingJobs } from './jobs.ts';

/** The thread that has the dictionaries, as the window knows it. It begins when it is first needed. */
export class SpellingThread {
  #thread: JobThread<SpellingJobs> | undefined;
  #engines = new Map<SpellVariant, Promise<void>>();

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

  readonly ask: JobThread<SpellingJobs>['ask'] = (job, ...args) => {
    this.#thread ??= this.#begin();
    return this.#thread.ask(job, ...args);
  };

  #begin(): JobThread<SpellingJobs> {
    const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
    const onEnd = () => {
      this.#thread = undefined;
      this.#engines = new Map();
    };
    return new JobThread(worker, { onEnd, fault: 'The spell check has ended.' });
  }
}

/** One for the whole window: an engine takes some forty megabytes. */
export const spellingThread = new SpellingThread();
