import { execFileSync } from 'node:child_process';
import { appendFile, mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

const MEGABYTES = 12;

/** A small disk for books and program alike that can be filled. Only this process and its children see it. */
export class SmallDisk {
  readonly #folder: string;
  readonly #ballast: string;

  constructor(folder: string) {
    this.#folder = folder;
    this.#ballast = join(folder, 'ballast');
  }

  /** The browser's profile gets a disk of its own: what a browser does without room is not asked here. */
  async mount(): Promise<void> {
    const browser = join(this.#folder, '.userdata/browser');
    execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${MEGABYTES}m`, 'tmpfs', this.#folder]);
    await mkdir(browser, { recursive: true });
    execFileSync('mount', ['-t', 'tmpfs', 'tmpfs', browser]);
  }

  unmount(): void {
    execFileSync('umount', ['--recursive', '--lazy', this.#folder]);
  }

  isFull = false;

  async fill(): Promise<void> {
    this.isFull = true;
    for (let size = 1 << 20; size >= 1; size = size >> 2)
      try {
        for (;;) await appendFile(this.#ballast, Buffer.alloc(size));
      } catch {
        // no room for so much
      }
  }

  async empty(): Promise<void> {
    await rm(this.#ballast, { force: true });
    this.isFull = false;
  }
}
