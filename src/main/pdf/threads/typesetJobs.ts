import { bookReferences } from '../../../shared/references/bookReferences.ts';
import { decodePicture, encodeJpeg } from '../../library/pictures/pictureCodec.ts';
import { answerJobs, reportProgress } from '../../threads/answerJobs.ts';
import { setCustomFonts } from '../fonts/fonts.ts';
import { type BuildStage, type LayoutContext, layoutPages } from '../layoutRun.ts';
import { pictureResolution } from '../pictures/pictureResolution.ts';
import { buildPdf } from '../render/index.ts';
import type { ToWorker, TypesetJob, TypesetResults } from './typesetJob.ts';

const jobs: { [Kind in keyof TypesetResults]: (job: TypesetJob) => Promise<TypesetResults[Kind]> } = {
  pdf: (job) => buildPdf(job.manifest, job.texts, job.options, { ...context(job), decodePicture, encodeJpeg }),
  pages: async (job) => {
    const { pages, ...rest } = await layoutPages(job.manifest, job.texts, job.options, context(job));
    // What the pages look like stays here: only their texts are searched.
    return { ...rest, pages: pages.map((page) => ({ ...page, ops: [], foot: [] })) };
  },
  resolution: (job) => pictureResolution(job.manifest, job.texts, job.options, context(job)),
};

const context = ({ context: given }: TypesetJob): LayoutContext => ({
  ...given,
  onProgress: (fraction: number, stage: BuildStage) => reportProgress(fraction, stage),
});

answerJobs(
  ({ kind, job, refs, fonts }: ToWorker): Promise<TypesetResults[keyof TypesetResults]> => {
    setCustomFonts(fonts.fonts, fonts.dir);
    return jobs[kind]({ ...job, context: { ...job.context, refs: refs && bookReferences(refs) } });
  },
  (result) => ('buffer' in result ? [result.buffer] : []),
);
