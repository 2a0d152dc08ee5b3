import { mkdir, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { exists, retry } from './disk.ts';

/** Moves of files and folders that can be taken back. */
export class Moves {
  readonly #done: [from: string, to: string][] = [];

  async move(from: string, to: string): Promise<void> {
    await mkdir(dirname(to), { recursive: true });
    await retry(() => rename(from, to));
    this.#done.push([from, to]);
  }

  /** Moves everything back, last first. False when something could not go back to its place. */
  async undo(): Promise<boolean> {
    let areBack = true;
    for (const [from, to] of this.#done.reverse()) {
      try {
        if (await exists(from)) areBack = false;
        else await retry(() => rename(to, from));
      } catch {
        areBack = false;
      }
    }
    return areBack;
  }
}
