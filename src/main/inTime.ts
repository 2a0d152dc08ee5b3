import { basename } from 'node:path';
import { LibraryError } from './libraryError.ts';

/** Milliseconds after which a disk that says nothing is given up. One that was asleep takes most of them to wake up. */
const PATIENCE = 10_000;

/** Files and folders that owe an answer. Each keeps one of the few threads that the program has for its files. */
const silent = new Set<string>();

const noAnswer = (path: string) =>
  new LibraryError(
    'NO_ANSWER',
    `"${basename(path)}" does not answer. Connect its drive, or go online if a cloud drive keeps it.`,
  );

/**
 * Asks the disk for something at a path, and fails when no answer comes: a dead network drive lets its callers wait for
 * ever. Until it answers after all, it is not asked again. `more` is the time that a long answer takes.
 */
export function inTime<Answer>(path: string, ask: () => Promise<Answer>, more = 0): Promise<Answer> {
  if (silent.has(path)) return Promise.reject(noAnswer(path));
  return new Promise((resolve, reject) => {
    let isOpen = true;
    const giveUp = () => {
      if (!isOpen) return;
      silent.add(path);
      reject(noAnswer(path));
    };
    // An answer that came while the program was busy itself is heard first.
    const timer = setTimeout(() => setImmediate(giveUp), PATIENCE + more);
    const settle = () => {
      isOpen = false;
      clearTimeout(timer);
      silent.delete(path);
    };
    ask().finally(settle).then(resolve, reject);
  });
}
