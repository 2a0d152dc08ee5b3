import type { Source } from '../../shared/book/types.ts';
import { takingTurns } from '../../shared/inTurn.ts';
import { sourcesIn } from '../../shared/references/sourceLanguage.ts';
import type { CslStyle } from '../../shared/references/types.ts';
import { JobThread } from '../kit/jobThread.ts';
import type { Jobs } from './jobs.ts';

/** A thread, with what it has been given. */
interface Thread {
  jobs: JobThread<Jobs>;
  engines: Set<string>;
  sources?: readonly Source[];
  /** The language of their book. */
  lang?: string;
}

let thread: Thread | undefined;

function newThread(): Thread {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
  const onEnd = () => {
    thread = undefined;
  };
  const fault = 'The thread that formats citations has ended.';
  return { jobs: new JobThread(worker, { onEnd, fault }), engines: new Set() };
}

/** An engine as the window knows it: the processor itself is on the thread. */
export interface CitationEngine {
  /** What the thread knows the processor by. */
  name: string;
  /** The language of the book. */
  lang: string;
  /** Its citations are notes. */
  note: boolean;
  style: CslStyle;
}

const inTurn = takingTurns();

/**
 * Has the thread do some work with an engine, once it has done what it was asked before. What is aborted by then is not
 * begun. `sources` are the book's.
 */
export function onThread<Answer>(
  { name, lang, style }: CitationEngine,
  work: (jobs: JobThread<Jobs>) => Promise<Answer>,
  { sources, signal }: { sources?: readonly Source[]; signal?: AbortSignal | undefined } = {},
): Promise<Answer> {
  return inTurn(async () => {
    signal?.throwIfAborted();
    const here = await withEngine(name, style);
    if (sources && (here.sources !== sources || here.lang !== lang)) {
      await here.jobs.ask('sources', sourcesIn(lang, sources));
      Object.assign(here, { sources, lang });
    }
    return work(here.jobs);
  });
}

async function withEngine(name: string, style: CslStyle): Promise<Thread> {
  thread ??= newThread();
  const here = thread;
  if (!here.engines.has(name)) await here.jobs.ask('make', name, style);
  here.engines.add(name);
  return here;
}

/** Has the thread make an engine. */
export const make = ({ name, style }: CitationEngine): Promise<unknown> => inTurn(() => withEngine(name, style));
