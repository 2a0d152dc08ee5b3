import type { SheetOptions, SheetReading } from '../../shared/characters/sheet/index.ts';
import { JobThreads } from '../threads/jobThreads.ts';
import { LatestJob } from '../threads/latestJob.ts';
import type { PresentCast, ReadPlan } from './aiImport/readPlan.ts';
import type { AiImportSource } from './aiImport/readReply.ts';

const threads = new JobThreads({
  module: new URL('./readingThread.ts', import.meta.url),
  limits: { maxOldGenerationSizeMb: 1024, maxYoungGenerationSizeMb: 64 },
  idleMs: 60_000,
  broken: {
    code: 'IMPORT_FAILED',
    message: 'This text would need too much memory to read. Import it in several parts.',
  },
});

export type ReadingJob = { source: AiImportSource; cast: PresentCast } | { file: string; options: SheetOptions };

/** Reads casts that come from outside. They can have any size and shape, so that happens on a thread of its own. */
export class CastReading {
  readonly #latest = new LatestJob(threads);

  readonly reply = (source: AiImportSource, cast: PresentCast): Promise<ReadPlan> => this.#read({ source, cast });
  readonly sheet = (file: string, options: SheetOptions): Promise<SheetReading> => this.#read({ file, options });
  readonly stop = (): void => this.#latest.stop();

  #read<Result>(job: ReadingJob): Promise<Result> {
    return this.#latest.run<Result>(job);
  }
}
