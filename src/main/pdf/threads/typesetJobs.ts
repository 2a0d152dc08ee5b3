import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { parentPort } from 'node:worker_threads';
import { bookReferences } from '../../../shared/references/bookReferences.ts';
import { decodePicture, encodeJpeg } from '../../library/pictures/pictureCodec.ts';
import { codeOf } from '../../libraryError.ts';
import { setCustomFonts } from '../fonts/fonts.ts';
import { type BuildStage, type LayoutContext, layoutPages } from '../layoutRun.ts';
import { pictureResolution } from '../pictures/pictureResolution.ts';
import { buildPdf } from '../render/index.ts';
import type { FromWorker, ToWorker, TypesetJob, TypesetResults } from './typesetJob.ts';

const jobs: { [Kind in keyof TypesetResults]: (job: TypesetJob) => Promise<TypesetResults[Kind]> } = {
  pdf: (job) => buildPdf(job.manifest, job.texts, job.options, { ...context(job), decodePicture, encodeJpeg }),
  pages: async (job) => {
    const { pages, ...rest } = await layoutPages(job.manifest, job.texts, job.options, context(job));
    // What the pages look like stays here: only their texts are searched.
    return { ...rest, pages: pages.map((page) => ({ ...page, ops: [], foot: [] })) };
  },
  resolution: (job) => pictureResolution(job.manifest, job.texts, job.options, context(job)),
};

const post = (message: FromWorker, transfer: ArrayBuffer[] = []): void => parentPort?.postMessage(message, transfer);

const context = ({ context: given }: TypesetJob): LayoutContext => ({
  ...given,
  onProgress: (fraction: number, stage: BuildStage) => post({ progress: [fraction, stage] }),
});

/** A finished book is a hundred megabytes that the thread, idle now, would keep until its next job. */
const collectGarbage = (): void => {
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  // Compiled code that is kept under other flags than those of the next start would be compiled again.
  setFlagsFromString('--no-expose-gc');
  collect();
};

parentPort?.on('message', async ({ kind, job, refs, fonts }: ToWorker) => {
  setCustomFonts(fonts.fonts, fonts.dir);
  try {
    const result = await jobs[kind]({ ...job, context: { ...job.context, refs: refs && bookReferences(refs) } });
    // A finished file is handed over, not copied.
    post({ result }, 'buffer' in result ? [result.buffer.buffer as ArrayBuffer] : []);
  } catch (error) {
    const { message, details } = error as { message: string; details?: unknown };
    post({ failure: { code: codeOf(error), message, details } });
  }
  collectGarbage();
});
