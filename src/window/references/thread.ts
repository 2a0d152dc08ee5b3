import type { Source } from '../../shared/book/types.ts';
import type { CslStyle } from '../../shared/references/types.ts';
import type { Jobs } from './jobs.ts';
import type { FromThread, ToThread } from './worker.ts';

/** A thread, with what it has been given. */
interface Thread {
  worker: Worker;
  engines: Set<string>;
  sources?: readonly Source[];
}

let thread: Thread | undefined;

function newThread(): Thread {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
  return { worker, engines: new Set() };
}

function send({ worker }: Thread, kind: keyof Jobs, args: unknown[]): Promise<unknown> {
  const { promise, resolve, reject } = Promise.withResolvers<unknown>();
  worker.onmessage = ({ data }: MessageEvent<FromThread>) =>
    'failure' in data ? reject(new Error(data.failure)) : resolve(data.result);
  worker.onerror = ({ message }) => {
    // The next one begins with nothing.
    thread = undefined;
    reject(new Error(message || 'The thread that formats citations has ended.'));
  };
  worker.postMessage({ kind, args } satisfies ToThread);
  return promise;
}

/** An engine as the window knows it: the processor itself is on the thread. */
export interface CitationEngine {
  name: string;
  /** Its citations are notes. */
  note: boolean;
  style: CslStyle;
}

type Last = Promise<unknown>;
let last: Last = Promise.resolve();

/**
 * Has the thread do something with an engine, once it has done what it was asked before. What is aborted by then is not
 * begun. `sources` are the book's.
 */
export function ask<Kind extends 'chapter' | 'entries' | 'one'>(
  { name, style }: CitationEngine,
  job: { kind: Kind; args: Parameters<Jobs[Kind]> extends [string, ...infer Rest] ? Rest : never },
  { sources, signal }: { sources?: readonly Source[]; signal?: AbortSignal | undefined } = {},
): Promise<ReturnType<Jobs[Kind]>> {
  const answer = last.then(async () => {
    signal?.throwIfAborted();
    const here = await withEngine(name, style);
    if (sources && here.sources !== sources) {
      await send(here, 'sources', [sources]);
      here.sources = sources;
    }
    return send(here, job.kind, [name, ...job.args]) as Promise<ReturnType<Jobs[Kind]>>;
  });
  last = answer.catch(() => {});
  return answer;
}

async function withEngine(name: string, style: CslStyle): Promise<Thread> {
  thread ??= newThread();
  const here = thread;
  if (!here.engines.has(name)) await send(here, 'make', [name, style]);
  here.engines.add(name);
  return here;
}

/** Has the thread make an engine. */
export function make({ name, style }: CitationEngine): Promise<unknown> {
  const made = last.then(() => withEngine(name, style));
  last = made.catch(() => {});
  return made;
}
