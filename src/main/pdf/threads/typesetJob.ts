import type { Manifest, PictureResolution } from '../../../shared/book/types.ts';
import type { CustomFont, IndexPreviewRow, IndexTerm } from '../../../shared/pdf/types.ts';
import { type ReferenceData, referenceData } from '../../../shared/references/bookReferences.ts';
import { type JobControl, JobThreads } from '../../threads/jobThreads.ts';
import { customFonts } from '../fonts/fonts.ts';
import type { BuildStage, LaidOutPages, LayoutContext } from '../layoutRun.ts';
import type { PdfBuildResult } from '../render/index.ts';
import type { IndexChoices } from '../sections/indexRefs.ts';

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

/** Terms to find in pages that are laid out already. */
export interface TermSearch extends Pick<LaidOutPages, 'pages' | 'labels'> {
  terms: IndexTerm[];
  choices: IndexChoices;
}

export type TypesetControl = JobControl<[fraction: number, stage: BuildStage]>;

/** What goes to the thread. */
export type ToWorker = TypesetOrder | { kind: 'terms'; search: TermSearch };

interface TypesetOrder {
  kind: keyof TypesetResults;
  job: TypesetJob;
  refs: ReferenceData | null;
  fonts: { fonts: CustomFont[]; dir: string };
}

/**
 * Most of what a layout makes stays until its pages are drawn. A larger young generation would be more memory to ask
 * the system for, which takes longer than it saves; the old one holds the largest books with pictures.
 */
const LIMITS = { maxYoungGenerationSizeMb: 24, maxOldGenerationSizeMb: 2048 };

const threads = new JobThreads({
  module: new URL('./typesetWorker.ts', import.meta.url),
  limits: LIMITS,
  // It is twice as fast by then, so a preview follows its settings at once.
  idleMs: 60_000,
  broken: { code: 'TYPESET_FAILED', message: 'The PDF could not be finished. Close other programs and try again.' },
});

/** Typesets in a thread of its own, which starts while the job's texts are still being read. */
export const typeset = <Kind extends keyof TypesetResults>(
  kind: Kind,
  job: TypesetJob | Promise<TypesetJob>,
  control: TypesetControl = {},
): Promise<TypesetResults[Kind]> => threads.run(Promise.resolve(job).then(toWorker(kind)), control);

/** The index that terms make, as the writer looks through it. Thousands of them take seconds. */
export const findTerms = (search: TermSearch, control: JobControl = {}): Promise<IndexPreviewRow[]> =>
  threads.run({ kind: 'terms', search } satisfies ToWorker, control);

const toWorker =
  (kind: keyof TypesetResults) =>
  ({ context: { refs, ...context } = {}, ...job }: TypesetJob): TypesetOrder => ({
    kind,
    job: { ...job, context },
    refs: refs ? referenceData(refs) : null,
    fonts: customFonts(),
  });
