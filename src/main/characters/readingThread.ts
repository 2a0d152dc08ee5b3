import { answerJobs } from '../threads/answerJobs.ts';
import { readPlan } from './aiImport/readPlan.ts';
import type { ReadingJob } from './foreignCasts.ts';
import { readSheetIn } from './sheetFile.ts';

// The thread that reads what an AI gave back, and character sheets.

answerJobs<ReadingJob, unknown>(
  (job) => ('source' in job ? readPlan(job.source, job.cast) : readSheetIn(job.file, job.options)),
  () => [],
);
