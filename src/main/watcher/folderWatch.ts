import { Worker } from 'node:worker_threads';
import { answerOf } from '../inTime.ts';
import { logFailure } from '../log.ts';

/** Milliseconds for the thread to end. */
const END_LIMIT = 2000;

/** What happened, and the path that it happened to; for an error its message. */
export type FolderNews = [event: string, subject: string];

export interface FolderWatch {
  /** From here on changes are told. */
  readonly ready: Promise<void>;
  /** Complete when the folder can be moved again. */
  close(): Promise<unknown>;
}

/**
 * Tells of changes in a folder and three levels of folders below it, once a changed file has settled. It works on a
 * thread of its own: looking through a large bookshelf keeps a processor busy for a second.
 */
export function watchFolder(root: string, onChange: (event: string, path: string) => void): FolderWatch {
  const worker = new Worker(new URL('./folderWorker.ts', import.meta.url), { workerData: root });
  const ready = new Promise<void>((resolve) => {
    worker.on('message', ([event, subject]: FolderNews) => {
      if (event === 'ready') resolve();
      else if (event === 'error') logFailure('watcher', subject);
      else onChange(event, subject);
    });
  });
  worker.on('error', (error) => logFailure('watcher', error));
  // It ends with its last call to the disk, which a dead drive never answers.
  const close = () => {
    const ended = worker.terminate();
    return answerOf('the watcher', () => ended, END_LIMIT).catch(() => {});
  };
  return { ready, close };
}
