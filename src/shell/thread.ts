import { Worker } from 'node:worker_threads';

/** Has a file of this folder answer on a thread of its own: much of the Windows shell holds up the one that asks. */
export const onThread = <Answer>(file: string, workerData: unknown): Promise<Answer> =>
  new Promise((resolve, reject) => {
    new Worker(new URL(file, import.meta.url), { workerData }).once('message', resolve).once('error', reject);
  });
