import type { ShellWindow } from '../../shell/index.ts';
import { EXIT_SYNC_MS, isActive } from '../cloud/cloudSync.ts';
import { type Program, send } from './program.ts';
import { settingOf } from './window.ts';

/** A page that has not answered by then, with nothing of it being written, will not answer any more. */
const FLUSH_LIMIT = 4000;
/** Not even a disk that hardly works keeps the window longer. */
const SLOW_DISK_LIMIT = 60_000;
/** Cloud sync may take this long to upload what changed. */
const EXIT_LIMIT = 32_000;
/** An install that has not ended the program by then has failed. */
const INSTALL_LIMIT = 10_000;

/**
 * Holds the main window's close until its page has saved everything and cloud sync has uploaded what changed here.
 */
export class Closing {
  #program: Program;
  #window: ShellWindow;
  #mayClose = false;
  #hasSynced = false;
  #fallback: NodeJS.Timeout | undefined;

  constructor(program: Program, window: ShellWindow) {
    this.#program = program;
    this.#window = window;
    window.on('closing', () => this.#ask());
    window.on('flushed', () => void this.#finish());
    window.once('closed', () => clearTimeout(this.#fallback));
  }

  /** The page has saved already: for the updater, which ends the program to install. Holds again if that fails. */
  letGo(): void {
    this.#mayClose = true;
    setTimeout(() => {
      this.#mayClose = false;
    }, INSTALL_LIMIT).unref();
  }

  #ask(): void {
    this.#program.settings.window = settingOf(this.#window.place);
    if (this.#mayClose) this.#close();
    else {
      send(this.#program, 'app:flush');
      this.#awaitFlush(performance.now() + SLOW_DISK_LIMIT);
    }
  }

  /** While a change is being written the page waits for it, and may have more to save behind it. */
  #awaitFlush(last: number): void {
    clearTimeout(this.#fallback);
    this.#fallback = setTimeout(() => {
      if (this.#program.writing.size && performance.now() < last) this.#awaitFlush(last);
      else this.#close();
    }, FLUSH_LIMIT);
  }

  async #finish(): Promise<void> {
    clearTimeout(this.#fallback);
    const { cloud } = this.#program;
    if (isActive(cloud) && !this.#hasSynced) {
      this.#hasSynced = true;
      send(this.#program, 'cloud:exiting', true);
      this.#fallback = setTimeout(() => this.#close(), EXIT_LIMIT);
      await cloud.exitSync(EXIT_SYNC_MS).catch(() => {});
    }
    this.#close();
  }

  #close(): void {
    clearTimeout(this.#fallback);
    void this.#window.close();
  }
}
