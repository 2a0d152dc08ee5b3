import { stat } from 'node:fs';
import { basename, dirname, sep } from 'node:path';
import { promisify } from 'node:util';
import { LibraryError } from './libraryError.ts';

/** Milliseconds after which a disk that says nothing is given up. One that was asleep takes most of them to wake up. */
export const PATIENCE = 10_000;
/** For so many milliseconds a folder that has answered is taken to go on answering. */
const TRUST = 2000;

/** What owes an answer. Each holds one of the few threads that the program has for its files. */
const silent = new Set<string>();

const noAnswer = (name: string) =>
  new LibraryError(
    'NO_ANSWER',
    `"${basename(name)}" does not answer. Connect its drive, or go online if a cloud drive keeps it.`,
  );

/** Fails where something is silent, or lies in a folder that is. */
function checkAnswers(path: string): void {
  for (const name of silent) if (path === name || path.startsWith(name + sep)) throw noAnswer(name);
}

/**
 * The answer of whatever `name` stands for, or a failure when none comes. Until it comes, nothing is asked there again.
 * Where the patience can grow meanwhile, `patience` tells the milliseconds that are left of it.
 */
export async function answerOf<Answer>(
  name: string,
  ask: () => Promise<Answer>,
  patience: number | (() => number) = PATIENCE,
): Promise<Answer> {
  checkAnswers(name);
  return new Promise((resolve, reject) => {
    let isOpen = true;
    let timer: NodeJS.Timeout;
    // An answer that came while the program was busy itself is heard first.
    const wait = (left: number) => {
      timer = setTimeout(() => setImmediate(giveUp), left);
    };
    const giveUp = () => {
      if (!isOpen) return;
      const left = typeof patience === 'number' ? 0 : patience();
      if (left > 0) return wait(left);
      silent.add(name);
      reject(noAnswer(name));
    };
    wait(typeof patience === 'number' ? patience : patience());
    const settle = () => {
      isOpen = false;
      clearTimeout(timer);
      silent.delete(name);
    };
    ask().finally(settle).then(resolve, reject);
  });
}

const lookAt = promisify(stat);
const trusted = new Map<string, number>();
const looks = new Map<string, Promise<void>>();

/**
 * Fails unless the disk of a folder answers, whatever it says. A dead network drive lets its callers wait for ever: one
 * call finds that out, and all that would follow wait for it without a thread of their own.
 */
export async function reach(folder: string): Promise<void> {
  checkAnswers(folder);
  if ((trusted.get(folder) ?? 0) > performance.now()) return;
  const look =
    looks.get(folder) ??
    answerOf(folder, () => lookAt(folder).catch(() => {}))
      .then(() => void trusted.set(folder, performance.now() + TRUST))
      .finally(() => looks.delete(folder));
  looks.set(folder, look);
  await look;
}

/** Asks the disk for something at a path, and fails when no answer comes. */
export async function inTime<Answer>(path: string, ask: () => Promise<Answer>, patience?: number): Promise<Answer> {
  await reach(dirname(path));
  return answerOf(path, ask, patience);
}
