import { parentPort } from 'node:worker_threads';
import { codeOf, messageOf } from '../../libraryError.ts';
import { hashAll, list, openTo, sealFile } from './jobs.ts';
import type { JobKind, JobOf } from './threads.ts';

const jobs = { list, hashAll, sealFile, openTo };

parentPort!.on('message', ({ kind, job }: { kind: JobKind; job: JobOf<JobKind> }) => {
  try {
    const result = (jobs[kind] as (job: unknown) => unknown)(job);
    const { sealed } = Object(result) as { sealed?: Uint8Array<ArrayBuffer> };
    parentPort!.postMessage({ result }, sealed ? [sealed.buffer] : []);
  } catch (error) {
    parentPort!.postMessage({ failure: { code: codeOf(error), message: messageOf(error) } });
  }
});
