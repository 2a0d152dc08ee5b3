import { refusalOf } from '../../fileRefusal.ts';
import { codeOf, LibraryError, messageOf } from '../../libraryError.ts';
import { answerJobs } from '../../threads/answerJobs.ts';
import { type PreparedReview, prepareReview } from './prepareReview.ts';
import type { ReadOptions } from './readManuscript.ts';

// The thread that reads manuscripts: what they unpack to can be anything.

export interface AnalysisJob {
  file: string;
  options: ReadOptions;
}

const DAMAGED = 'This file is damaged or in an unknown format, so it could not be read.';

/** A failure in the writer's words. One of the language itself means a file that no reader expected. */
function asSentence(error: unknown): LibraryError {
  const isUnexpected = error instanceof TypeError || error instanceof RangeError;
  const message = refusalOf(error) ?? (isUnexpected ? DAMAGED : messageOf(error));
  return new LibraryError(codeOf(error) || 'ERROR', message, { details: messageOf(Object(error).cause ?? error) });
}

answerJobs<AnalysisJob, PreparedReview>(
  ({ file, options }) => prepareReview(file, options).catch((error) => Promise.reject(asSentence(error))),
  ({ pictures }) => [...pictures.items.values()].map(({ data }) => data),
);
