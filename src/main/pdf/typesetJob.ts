import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { Manifest, PictureResolution } from '../../shared/book/types.ts';
import type { CustomFont } from '../../shared/pdf/types.ts';
import { LibraryError } from '../libraryError.ts';
import { userData } from '../settings/paths.ts';
import { customFonts } from './fonts.ts';
import type { BuildStage, LaidOutPages, LayoutContext } from './layoutRun.ts';
import type { PdfBuildResult } from './render/index.ts';

/** What a typesetting job is given: plain data, since it goes to another thread. */
export interface TypesetJob {
  manifest: Manifest;
  /** Chapter id to Markdown. */
  texts: Record<string, string>;
  /** The book's saved PDF options. */
  options: unknown;
  context?: Omit<LayoutContext, 'onProgress' | 'refs'>;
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

export interface WorkerData {
  kind: keyof TypesetResults;
  job: TypesetJob;
  fonts: { fonts: CustomFont[]; dir: string };
}

export type FromWorker =
  | { progress: [fraction: number, stage: BuildStage] }
  | { result: unknown }
  | { failure: { code: string; message: string; details?: unknown } };

/**
 * Room for what a layout makes and keeps: without it, the garbage collector copies every page several times. The old
 * generation holds the largest books with pictures.
 */
const LIMITS = { maxYoungGenerationSizeMb: 64, maxOldGenerationSizeMb: 2048 };

/**
 * Typesets in a thread of its own, so that the program stays free to save and to close meanwhile. A job that is stopped
 * ends at once, wherever it is.
 */
export function typeset<Kind extends keyof TypesetResults>(
  kind: Kind,
  job: TypesetJob,
  { onProgress, signal }: TypesetControl = {},
): Promise<TypesetResults[Kind]> {
  signal?.throwIfAborted();
  const workerData: WorkerData = { kind, job, fonts: customFonts() };
  const worker = new Worker(new URL('./typesetWorker.ts', import.meta.url), {
    workerData,
    resourceLimits: LIMITS,
    // The thread's modules are compiled once, not for every job: it starts twice as fast.
    env: { NODE_COMPILE_CACHE: join(userData(), 'compiled'), ...process.env },
  });
  return new Promise<TypesetResults[Kind]>((resolve, reject) => {
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true });
    worker.on('error', reject);
    worker.on('exit', () =>
      reject(new LibraryError('TYPESET_FAILED', 'The PDF could not be typeset. Please try again.')),
    );
    worker.on('message', (message: FromWorker) => {
      if ('result' in message) return resolve(message.result as TypesetResults[Kind]);
      if ('failure' in message) return reject(failureOf(message.failure));
      try {
        onProgress?.(...message.progress);
      } catch (error) {
        reject(error);
      }
    });
  }).finally(() => worker.terminate());
}

const failureOf = ({ code, message, details }: { code: string; message: string; details?: unknown }): Error =>
  code ? new LibraryError(code, message, { details }) : new Error(message);
