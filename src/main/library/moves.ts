import { lstat, mkdir, readdir, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { exists, move } from '../disk.ts';

/** Moves of files and folders that can be taken back. */
export class Moves {
  readonly #done: [from: string, to: string][] = [];

  async move(from: string, to: string): Promise<void> {
    await mkdir(dirname(to), { recursive: true });
    await move(from, to);
    this.#done.push([from, to]);
  }

  /** Moves everything back, last first. False when something could not go back to its place. */
  async undo(): Promise<boolean> {
    let areBack = true;
    for (const [from, to] of this.#done.reverse()) {
      try {
        if (!(await putBack(to, from))) areBack = false;
      } catch {
        areBack = false;
      }
    }
    return areBack;
  }
}

/**
 * Moves a file or folder to the place it had. Into a folder that was made anew there go the entries one by one. What
 * finds its place taken stays, and the answer is false.
 */
export async function putBack(from: string, to: string): Promise<boolean> {
  if (!(await exists(to))) {
    await move(from, to);
    return true;
  }
  if (!(await lstat(from)).isDirectory()) return false;
  let isBack = true;
  for (const name of await readdir(from)) if (!(await putBack(join(from, name), join(to, name)))) isBack = false;
  if (isBack) await rmdir(from);
  return isBack;
}
