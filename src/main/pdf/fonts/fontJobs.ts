import { JobThreads } from '../../threads/jobThreads.ts';
import type { FaceInfo } from './describe.ts';

export interface FaceFile {
  file: string;
  postscript?: string | undefined;
}

/** What can be asked of a font, with its answer. */
export interface FontAnswers {
  /** The faces in the file; none when it cannot be read. */
  faces: FaceInfo[];
  /** Whether the PDF writer can embed the face. */
  canEmbed: boolean;
}

/** What the thread is asked that opens font files: some are tens of megabytes, and there can be hundreds. */
export interface FontJob {
  question: keyof FontAnswers;
  fonts: readonly FaceFile[];
}

const threads = new JobThreads({
  module: new URL('./fontThread.ts', import.meta.url),
  idleMs: 10_000,
  broken: { code: 'BAD_FONT', message: 'The fonts could not be read. Close other programs and try again.' },
});

/** A whole font comes from a slow network drive in less. */
const LONGEST_MS = 30_000;

/** Asks the same of each font. Some damaged ones are read without end: such a one answers `unread`, and the next has its turn. */
export async function askFonts<Question extends keyof FontAnswers>(
  question: Question,
  fonts: readonly FaceFile[],
  unread: FontAnswers[Question],
  longestMs = LONGEST_MS,
): Promise<FontAnswers[Question][]> {
  const answers: FontAnswers[Question][] = [];
  while (answers.length < fonts.length) {
    const end = new AbortController();
    const watch = setTimeout(() => end.abort(), longestMs);
    const onProgress = (answer: FontAnswers[Question]) => {
      answers.push(answer);
      watch.refresh();
    };
    try {
      const job: FontJob = { question, fonts: fonts.slice(answers.length) };
      await threads.run(job, { onProgress, signal: end.signal });
    } catch (error) {
      if (!end.signal.aborted) throw error;
      answers.push(unread);
    } finally {
      clearTimeout(watch);
    }
  }
  return answers;
}
