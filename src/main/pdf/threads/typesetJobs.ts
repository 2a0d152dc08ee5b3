import type { Run } from '../../../shared/book/types.ts';
import type { IndexPreviewRow } from '../../../shared/pdf/types.ts';
import { bookReferences } from '../../../shared/references/bookReferences.ts';
import { decodePicture, encodeJpeg } from '../../pictureCodec.ts';
import { answerJobs, reportProgress } from '../../threads/answerJobs.ts';
import { setCustomFonts } from '../fonts/fonts.ts';
import { type BuildStage, type LayoutContext, layoutPages } from '../layoutRun.ts';
import { pictureResolution } from '../pictures/pictureResolution.ts';
import { buildPdf } from '../render/index.ts';
import { buildIndex } from '../sections/indexRefs.ts';
import type { TermSearch, ToWorker, TypesetJob, TypesetResults } from './typesetJob.ts';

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

function findTerms({ terms, pages, labels, choices }: TermSearch): IndexPreviewRow[] {
  const textOf = (runs: readonly Run[]) => runs.map((run) => run.text ?? '').join('');
  const { groups } = buildIndex(terms, pages, labels, choices);
  return groups
    .flatMap(({ entries }) => entries)
    .map(({ heading, runs, subs }) => ({ heading, text: textOf(runs), subs: subs.map((sub) => textOf(sub.runs)) }));
}

answerJobs(
  async (order: ToWorker): Promise<TypesetResults[keyof TypesetResults] | IndexPreviewRow[]> => {
    if (order.kind === 'terms') return findTerms(order.search);
    const { kind, job, refs, fonts } = order;
    setCustomFonts(fonts.fonts, fonts.dir);
    return jobs[kind]({ ...job, context: { ...job.context, refs: refs && bookReferences(refs) } });
  },
  (result) => ('buffer' in result ? [result.buffer] : []),
);
