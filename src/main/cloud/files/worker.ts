import { parentPort } from 'node:worker_threads';
import { codeOf, messageOf } from '../../libraryError.ts';
import { hashAll, list, openTo, sealFiles } from './jobs.ts';
import type { JobKind, JobOf } from './threads.ts';

const jobs = { list, hashAll, sealFiles, openTo };

parentPort!.on('message', ({ kind, job }: { kind: JobKind; job: JobOf<JobKind> }) => {
  try {
    const result = (jobs[kind] as (job: unknown) => unknown)(job);
    const { bytes } = Object(result) as { bytes?: Uint8Array<ArrayBuffer> };
    parentPort!.postMessage({ result }, bytes ? [bytes.buffer] : []);
  } catch (error) {
    const { syscall, path } = Object(error) as NodeJS.ErrnoException;
    parentPort!.postMessage({ failure: { code: codeOf(error), message: messageOf(error), syscall, path } });
  }
});
