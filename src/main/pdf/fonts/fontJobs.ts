import type { FontStyleKey } from '../../../shared/pdf/types.ts';
import { JobThreads } from '../../threads/jobThreads.ts';
import type { FaceFiles, FaceInfo, FontFaces } from './describe.ts';

/** What is asked of the thread that opens font files: some are tens of megabytes, and there can be hundreds. */
export type FontJob =
  | { kind: 'installed'; folders: readonly string[] }
  | { kind: 'describe'; files: readonly string[] }
  | { kind: 'embeddable'; faces: FaceFiles };

interface FontAnswers {
  /** The families in the folders, by name. */
  installed: FontFaces[];
  /** The faces of each file. */
  describe: FaceInfo[][];
  /** The styles that the PDF writer can embed. */
  embeddable: FontStyleKey[];
}

const threads = new JobThreads({
  module: new URL('./fontThread.ts', import.meta.url),
  idleMs: 10_000,
  broken: { code: 'BAD_FONT', message: 'The fonts could not be read. Close other programs and try again.' },
});

export const askFontThread = <Kind extends FontJob['kind']>(
  job: Extract<FontJob, { kind: Kind }>,
): Promise<FontAnswers[Kind]> => threads.run(job);
