import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { Manifest, PictureResolution } from '../../../shared/book/types.ts';
import type { CustomFont } from '../../../shared/pdf/types.ts';
import { type ReferenceData, referenceData } from '../../../shared/references/bookReferences.ts';
import { LibraryError } from '../../libraryError.ts';
import { userData } from '../../settings/paths.ts';
import { customFonts } from '../fonts/fonts.ts';
import type { BuildStage, LaidOutPages, LayoutContext } from '../layoutRun.ts';
import type { PdfBuildResult } from '../render/index.ts';

/** What a typesetting job is given: plain data, since it goes to another thread. */
export interface TypesetJob {
  manifest: Manifest;
  /** Chapter id to Markdown. */
  texts: Record<string, string>;
  /** The book's saved PDF options. */
  options: unknown;
  /** With `refs` from `exportReferences`; without them notes and citations are left out. */
  context?: Omit<LayoutContext, 'onProgress'>;
}

/** The jobs by their name, with what they give. */
export interface TypesetResults {
  /** The print PDF. */
  pdf: PdfBuildResult;
  /** The book laid out without its index, as texts to find terms in. */
  pages: LaidOutPages;
  resolution: PictureResolution[];
}

export interface TypesetControl {
  /** Told how far the job is; what it throws stops the job and is passed on. */
  onProgress?: (fraction: number, stage: BuildStage) => void;
  signal?: AbortSignal;
}

/** What goes to the thread, and what comes back. */
export interface ToWorker {
  kind: keyof TypesetResults;
  job: TypesetJob;
  refs: ReferenceData | null;
  fonts: { fonts: CustomFont[]; dir: string };
}

export type FromWorker =
  | { progress: [fraction: number, stage: BuildStage] }
  | { result: unknown }
  | { failure: { code: string; message: string; details?: unknown } };

/**
 * Most of what a layout makes stays until its pages are drawn. A larger young generation would be more memory to ask
 * the system for, which takes longer than it saves; the old one holds the largest books with pictures.
 */
const LIMITS = { maxYoungGenerationSizeMb: 24, maxOldGenerationSizeMb: 2048 };
/** How long a thread waits for another job. It is twice as fast by then, so a preview follows its settings at once. */
const IDLE_MS = 60_000;

let idle: { worker: Worker; end: NodeJS.Timeout } | undefined;

const release = (worker: Worker): void => {
  for (const event of ['message', 'error', 'exit']) worker.removeAllListeners(event);
};

function takeWorker(): Worker {
  if (idle) {
    const { worker, end } = idle;
    clearTimeout(end);
    idle = undefined;
    release(worker);
    worker.ref();
    return worker;
  }
  return new Worker(new URL('./typesetWorker.ts', import.meta.url), {
    resourceLimits: LIMITS,
    // The thread's modules are compiled once, not for every start of it.
    env: { NODE_COMPILE_CACHE: join(userData(), 'compiled'), ...process.env },
  });
}

/** Keeps one thread for the next job. It does not keep the program from ending. */
function keepWorker(worker: Worker): void {
  release(worker);
  const forget = () => {
    if (idle?.worker === worker) idle = undefined;
    void worker.terminate();
  };
  worker.on('error', forget);
  if (idle) {
    forget();
    return;
  }
  worker.on('exit', forget);
  worker.unref();
  idle = { worker, end: setTimeout(forget, IDLE_MS).unref() };
}

/**
 * Typesets in a thread of its own, so that the program stays free to save and to close meanwhile. The thread starts while
 * the job's texts are still being read. A job that is stopped ends at once, wherever it is.
 */
export async function typeset<Kind extends keyof TypesetResults>(
  kind: Kind,
  job: TypesetJob | Promise<TypesetJob>,
  { onProgress, signal }: TypesetControl = {},
): Promise<TypesetResults[Kind]> {
  if (signal?.aborted) {
    // Nobody waits for its texts any more, nor for their failure.
    Promise.resolve(job).catch(() => {});
    throw signal.reason;
  }
  const worker = takeWorker();
  const stop = new AbortController();
  try {
    const result = await new Promise<unknown>((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason), { signal: stop.signal });
      const end = (error: unknown) => reject(broken(error));
      worker.on('error', end);
      worker.on('exit', end);
      worker.on('message', (message: FromWorker) => {
        if ('result' in message) return resolve(message.result);
        if ('failure' in message) return reject(failureOf(message.failure));
        try {
          onProgress?.(...message.progress);
        } catch (error) {
          reject(error);
        }
      });
      const start = ({ context: { refs, ...context } = {}, ...given }: TypesetJob) =>
        worker.postMessage({
          kind,
          job: { ...given, context },
          refs: refs ? referenceData(refs) : null,
          fonts: customFonts(),
        } satisfies ToWorker);
      Promise.resolve(job).then(start).catch(reject);
    });
    keepWorker(worker);
    return result as TypesetResults[Kind];
  } catch (error) {
    // What it reported and nobody has heard yet is out of date.
    worker.removeAllListeners('message');
    void worker.terminate();
    throw error;
  } finally {
    stop.abort();
  }
}

/** The thread ended in the middle of its work, most likely for want of memory. */
const broken = (reason: unknown): LibraryError =>
  new LibraryError('TYPESET_FAILED', 'The PDF could not be finished. Close other programs and try again.', {
    details: reason instanceof Error ? reason.message : reason,
  });

const failureOf = ({ code, message, details }: { code: string; message: string; details?: unknown }): Error =>
  code ? new LibraryError(code, message, { details }) : new Error(message);
